import { getActiveCanvasSize } from '../../hooks/editorStore/canvasSize.ts'
import { getDefaultSaveTargetProject } from '../../hooks/projectFolder/importTarget.ts'
import { filesPlaced } from '../../hooks/saving/fileTurns.ts'
import { savingPorts } from '../../hooks/saving/savingPorts.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Size } from '../../layers/mask.ts'
import { storedAssetSource } from '../../services/projectFolder/assets/assetRecords.ts'
import { getAssetServiceForProjectPath } from '../../services/projectFolder/assets/assetServices.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { openNamedProject } from '../files/workspaceProjects.ts'
import { projectFolder } from '../projectFolder.ts'
import { addPouredSlides, lenderOf, pourSettingOf } from '../../hooks/themes/roleSlides.ts'
import { formatForCanvasSize } from '../../model/formatOfSize.ts'
import { withPresentationFormats } from '../../model/formatLists.ts'
import { pourSlide } from '../../services/content/pourSlide.ts'
import { writePresentationToProject, type MadePresentation } from './writePresentationToProject.ts'

/** Where new content goes, as the person chose. */
export type NewContentLocation = { kind: 'library' } | { kind: 'project'; projectId: string }
interface Wanted {
  medias: readonly PlaceableMedia[]
  name: string
  /** Without it: that of the format which is being edited. */
  size?: Size
  /** Without it: the open project, else the library. */
  saveLocation?: NewContentLocation | { kind: 'open' }
}

const { getState } = useEditorStore

/** Null: into the open project. */
async function resolveSaveTarget(location: NewContentLocation | undefined) {
  const open = openNamedProject()
  if (!location && open) return null
  if (location?.kind !== 'project') return getDefaultSaveTargetProject()
  if (location.projectId === open?.id) return null
  const project = getLibraryService().getProject(location.projectId)
  if (project) return project
  throw new Error('Could not find the selected project — it may have been moved or deleted.')
}

/** One slide for each picture or clip, in the active theme's template for media. */
async function pourMedia(medias: readonly PlaceableMedia[], size: Size) {
  const own = pourSettingOf(getState, getState().getActiveTheme())
  const primary = formatForCanvasSize(size)
  const formats = withPresentationFormats([primary], savingPorts.presenting.openPresentationFormats())
  const target = { canvasSize: size, formats, languageCode: 'en', primaryFormatId: primary.id }
  const setting = { ...own, theme: own.theme ?? ('program-default' as const), target }
  const poured = await Promise.all(
    medias.map((droppedMedia) => pourSlide({ ...setting, role: 'image', droppedMedia, clearUnfilled: true })),
  )
  const slides = poured.map(({ slides: [slide] }, at) => ({ ...slide!, name: medias[at]!.name || `Slide ${at + 1}` }))
  return { slides, lender: lenderOf(setting, poured[0]!) }
}

async function createInOpenProject(name: string, medias: readonly PlaceableMedia[], size: Size) {
  const { slides, lender } = await pourMedia(medias, size)
  const state = getState()
  const fileId = state.addFile(name, 'presentation', size, { targetMode: state.editorMode })
  const empty = getState().slides.filter((slide) => slide.fileId === fileId)
  if ((await addPouredSlides(getState, slides, { fileId, lender })).length)
    getState().deleteSlides(empty.map(({ id }) => id))
  await filesPlaced()
  return { projectId: projectFolder().project!.id, fileId }
}

/** A picture that lies only in the page gets a file of its own in the project. */
async function storeDataUrlMedia(media: PlaceableMedia, folder: string): Promise<PlaceableMedia> {
  const assets = getAssetServiceForProjectPath(folder)
  if (!assets || media.library || media.assetHash || !media.src.startsWith('data:')) return media
  const { hash } = await assets.importFromDataUrl(media.src, media.name)
  const entry = await assets.getAssetEntry(hash)
  return entry ? { ...media, assetHash: hash, src: storedAssetSource(entry) } : media
}

/** Null without media or a place. What goes wrong is a sentence for the person. */
export async function createPresentationFromMedia(wanted: Wanted): Promise<MadePresentation | null> {
  const { medias, saveLocation } = wanted
  if (!medias.length) return null
  const name = wanted.name.trim() || (medias.length === 1 && medias[0]!.name) || 'New Presentation'
  const size = wanted.size ?? getActiveCanvasSize(getState())
  if (saveLocation?.kind === 'open') return createInOpenProject(name, medias, size)
  const target = await resolveSaveTarget(saveLocation)
  if (!target) return openNamedProject() ? createInOpenProject(name, medias, size) : null
  const stored = await Promise.all(
    medias.map((media) => storeDataUrlMedia(media, target.folderPath).catch(() => media)),
  )
  return writePresentationToProject(target, { name, ...(await pourMedia(stored, size)) })
}
