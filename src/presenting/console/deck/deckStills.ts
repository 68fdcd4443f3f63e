import { playlistThemeContext } from '../../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { resolveLayersToLiteralRefs } from '../../../layers/resolvedState.ts'
import type { SlideSource } from '../../../previews/previewPorts.ts'
import { SlideStills } from '../../../previews/slideStills.ts'
import type { StillAddress } from '../../../previews/stillFiles.ts'
import { getCanvasFormat } from '../../../model/canvasFormats.ts'
import type { HeskSlide } from '../../../model/records.ts'
import { getVariantKey } from '../../../model/variantKeys.ts'
import { authoredVariant, resolveShownVariant, type ShownVariant, type VariantRequest } from '../air/shownVariant.ts'
import { onProjectSlidesChanged } from '../../../services/projectFolder/project/folderReaders.ts'
import { valuesOfProject } from '../../../hooks/deck/deckMedia.ts'
import { isOpenProject } from '../../../hooks/deck/openProjectFiles.ts'

const { getState } = useEditorStore

/** By slide, then by format and themes. Null while it is being made. */
let made = new WeakMap<HeskSlide, Map<string, ShownVariant | null>>()

function shownSoon(request: VariantRequest, address: StillAddress): ShownVariant | null {
  const { slide, themes } = request
  const key = [address.formatId, themes.playlistItemThemeId, themes.playlistThemeId].join()
  const known = made.get(slide) ?? new Map<string, ShownVariant | null>()
  made.set(slide, known)
  if (known.has(key)) return known.get(key)!
  known.set(key, null)
  void resolveShownVariant(request).then((shown) => {
    known.set(key, shown)
    deckStills.request(address.fileId, address.slideId, address.formatId)
  })
  return null
}

/** The slide as the program would show it now. */
function findSlide(address: StillAddress): SlideSource | null {
  const state = getState()
  const { ovcActivePresentationFile: file, ovcActivePresentationProjectPath: projectPath } = state
  const slide = file?.slides.find(({ id }) => id === address.slideId)
  if (!file || !slide || state.ovcActivePresentationFileId !== address.fileId) return null
  const { formatId } = address
  const format = getCanvasFormat(formatId, file.availableFormats) ?? null
  const target = { formatId, format, themeId: null, hasScreenTheme: false }
  const request = { slide, file, target, themes: playlistThemeContext(state) }
  const authored = authoredVariant(request)
  const { variant } = authored ?? shownSoon(request, address) ?? {}
  if (!variant) return null
  // The editor's swatches are those of another project.
  const layers = isOpenProject(projectPath)
    ? variant.layers
    : resolveLayersToLiteralRefs(variant.layers, {
        ...valuesOfProject(projectPath),
        activeLanguage: slide.primaryLanguage,
      })
  const isPassing = !authored || state.ovcAppliedTranspose !== 0 || layers.some((one, at) => one !== variant.layers[at])
  const variants = { [getVariantKey(slide.primaryLanguage, formatId, 'main')]: { ...variant, layers } }
  const isOn = file.presentationSettings?.['backgroundEnabled']
  return {
    projectPath: projectPath ?? '',
    slide: (isPassing ? { ...slide, variants } : slide) as unknown as SlideSource['slide'],
    isPassing,
    file,
    ...(file.themeId && { fileThemeId: file.themeId }),
    ...(typeof isOn === 'boolean' && { presentationBackgroundEnabled: isOn }),
  }
}

/** The pictures of the presentation that is loaded, of whichever project it is. */
export const deckStills = new SlideStills(findSlide)

// The screens show a theme as it is now, and so must the tiles of slides that it lays out.
onProjectSlidesChanged((folder) => {
  if (!getState().themes.some(({ projectPath }) => projectPath === folder)) return
  made = new WeakMap()
  deckStills.announceAll()
})
