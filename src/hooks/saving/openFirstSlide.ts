import type { Size } from '../../layers/mask.ts'
import type { Layer } from '../../layers/layer.ts'
import {
  collectTextLayerFontFamilies,
  registerFontReplacementScope,
  replaceFontFamilyInLayers,
} from '../../services/fonts/fontReplacement.ts'
import { DEFAULT_CANVAS_SIZE, type CanvasFormat } from '../../model/canvasFormats.ts'
import { normalizeCanvasFormat } from '../../model/formatLists.ts'
import { guessSlideFormat } from '../../model/formatOfSize.ts'
import { normalizeLegacyLayers } from '../../model/legacyLayers.ts'
import type { HeskFile, StoreSlide } from '../../model/records.ts'
import { createMainVariant } from '../../model/slides.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import { withVariantLayers } from '../../model/variantLayers.ts'
import type { EditorSet, EditorState } from '../editorStore/state.ts'
import { saveState } from './saveState.ts'

export interface FirstSlideOptions {
  projectFileService: { readFile(filename: string): Promise<unknown> }
  filename: string
  editorStore: {
    setState: EditorSet
    setBaseCanvasSize(size: Size): void
    setEditorMode(mode: string): void
    getState?(): EditorState
    pushHistory?(): void
  }
}

function formatsOf(file: HeskFile, size: Size, ownFormatId: string): CanvasFormat[] {
  if (file.availableFormats?.length) return file.availableFormats.map(normalizeCanvasFormat)
  const { width, height } = size
  return [normalizeCanvasFormat({ ...guessSlideFormat(size, ownFormatId), width, height, intent: 'presentation' })]
}

function readFirstSlide(file: HeskFile, filename: string) {
  const stored = file.slides![0]! as HeskFile['slides'][number] & { layers?: Layer[] }
  const { primaryLanguage = 'en', primaryFormatId = 'widescreen' } = stored as Partial<StoreSlide>
  const key = getVariantKey(primaryLanguage, primaryFormatId, 'main')
  const own = stored.variants?.[key]
  const size = file.defaultSize ?? { ...DEFAULT_CANVAS_SIZE }
  const layers = stored.layers?.length ? stored.layers : (own?.layers ?? [])
  normalizeLegacyLayers(layers)
  const variant = {
    ...createMainVariant(primaryLanguage, primaryFormatId, layers, own?.canvasSize ?? size),
    ...(own?.backgroundColor && { backgroundColor: own.backgroundColor }),
  }
  const slide: StoreSlide = {
    id: stored.id,
    name: stored.name,
    order: 0,
    fileId: filename,
    fileType: 'design',
    createdAt: Date.now(),
    layers: structuredClone(layers),
    primaryFormatId,
    primaryLanguage,
    variants: { [key]: variant },
  }
  return { slide, key, size, layers, formats: formatsOf(file, size, primaryFormatId) }
}

/** Opens a file's first slide on its own, in place of all slides that are open. They are saved before. */
export async function openFileFirstSlideForEditing(options: FirstSlideOptions): Promise<void> {
  const { projectFileService, filename, editorStore } = options
  const file = (await projectFileService.readFile(filename)) as HeskFile | null
  if (!file) throw new Error(`File ${filename} not found in this project.`)
  if (!file.slides?.length) throw new Error(`File ${filename} has no slides to open.`)
  await editorStore.getState?.().flushAutoSaveNow()
  const { slide, key, size, layers, formats } = readFirstSlide(file, filename)
  const guessed = guessSlideFormat(size, slide.primaryFormatId).id
  saveState.withoutMarks(() => {
    editorStore.setState({
      slidesEnabled: true,
      slides: [slide],
      activeSlideId: slide.id,
      activeLanguageCode: slide.primaryLanguage,
      activeFormatId: formats.some((format) => format.id === guessed) ? guessed : formats[0]!.id,
      activeSnapshotId_v2: 'main',
      availableFormats: formats,
      availableLanguages: [{ code: 'en', name: 'English', nativeName: 'English' }],
      layers,
    })
    editorStore.setBaseCanvasSize(size)
    editorStore.setEditorMode('design')
  })
  registerFontReplacementScope({
    key: `${filename}:${slide.id}`,
    census: () => collectTextLayerFontFamilies(editorStore.getState?.().layers ?? layers),
    applyReplace: (from, to) => {
      editorStore.setState((state) => ({
        layers: replaceFontFamilyInLayers(state.layers, from, to),
        slides: state.slides.map((one) =>
          one.id === slide.id
            ? withVariantLayers(one, key, replaceFontFamilyInLayers(one.variants[key]?.layers ?? [], from, to))
            : one,
        ),
        isDirty: true,
      }))
      editorStore.pushHistory?.()
    },
  })
}
