import { getLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { loadImageElement, peekDecodedImage } from '../../renderer/canvas2d/pictures.ts'
import { mediaPictures, withVideo } from '../../services/projectFolder/assets/mediaPictures.ts'
import {
  appliedTransformPatch,
  centred,
  editedSize,
  fillTransform,
  idleFillMaskEditing,
  known,
  legacyFillPrefix,
  legacyFillTransform,
  maskTextureTransform,
  type FillMaskEditingState,
  type Medium,
} from './fillMaskEditing.ts'
import { findLayer } from './maskEdits.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'
import { writeLayers } from './write.ts'

export interface MaskBrushSettings {
  /** Pixels. */
  size: number
  hardness: number
  opacity: number
  mode: 'reveal' | 'hide'
}
const initialFields = {
  maskEditingStateV2: {
    isEditing: false,
    layerId: null as string | null,
    /** Takes the strokes. */
    activeMaskId: null as string | null,
    /** "overlay" tints what is hidden. */
    viewMode: 'normal' as 'normal' | 'overlay',
    brushSettings: {} as Partial<MaskBrushSettings>,
  },
  maskBrushSettings: { size: 50, hardness: 0.8, opacity: 1, mode: 'hide' } as MaskBrushSettings,
  gradientMaskEditing: null as { layerId: string; maskId: string } | null,
  fillMaskEditingState: idleFillMaskEditing,
}
type Fields = typeof initialFields

export interface EditModesSlice extends Fields {
  enterMaskEditModeV2(layerId: string, maskId?: string): void
  exitMaskEditModeV2(): void
  setMaskViewModeV2(viewMode: 'normal' | 'overlay'): void
  setMaskBrushSettingsV2(settings: Partial<MaskBrushSettings>): void
  setMaskBrushSettings(settings: Partial<MaskBrushSettings>): void
  enterGradientMaskEdit(layerId: string, maskId: string): void
  exitGradientMaskEdit(): void
  enterFillEditMode(layerId: string, fillIndex: number, fillId: string): void
  /** For the one picture that shapes of older files hold beside their fills. */
  enterFillEditModeLegacy(layerId: string): Promise<void>
  enterMaskTextureEditMode(layerId: string, maskId: string): Promise<void>
  /** Nothing is written before the mode ends. */
  updateFillMaskTransform(transform: Partial<FillMaskEditingState['transform']>): void
  exitFillMaskEditMode(apply?: boolean): void
}

type Target = Pick<FillMaskEditingState, 'layerId' | 'fillIndex' | 'fillId' | 'maskId' | 'editType'>
const loading = (box: Size): Medium => ({
  transform: centred(box),
  originalTransform: null,
  mediaDimensions: null,
  mediaImage: null,
})

/** Counts the entries: a medium that arrives late belongs to its own one only. */
let entries = 0
function enter(set: EditorSet, get: EditorGet, target: Target, medium: Medium): (late: Medium) => void {
  const entry = ++entries
  get().enterActiveMode('fill-mask-transform', target.layerId!)
  set({ fillMaskEditingState: { isEditing: true, ...target, ...medium } })
  return (late) => {
    if (entry === entries && get().fillMaskEditingState.isEditing)
      set((state) => ({ fillMaskEditingState: { ...state.fillMaskEditingState, ...late } }))
  }
}

const readVideoSize = (url: string, box: Size): Promise<Size | null> =>
  withVideo(url, mediaPictures.measureTimeoutMs, (video) => ({
    width: video.videoWidth || box.width,
    height: video.videoHeight || box.height,
  }))

const sizeOf = ({ naturalWidth: width, naturalHeight: height }: HTMLImageElement): Size => ({ width, height })

function enterFillEditMode(set: EditorSet, get: EditorGet, layerId: string, fillIndex: number, fillId: string): void {
  const layer = findLayer(get, layerId)
  const fill = layer && getLayerFills(layer)[fillIndex]
  if (!fill) return
  const media = fill.type === 'image' ? fill.image : fill.type === 'video' ? fill.video : null
  if (!media && !(fill.type === 'gradient' && fill.gradient)) return
  const box = editedSize(layer)
  const editType = media ? 'fill-image' : 'fill-gradient'
  const target: Target = { layerId, fillIndex, fillId, maskId: null, editType }
  const asBox = known(centred(box), box)
  const src = media?.src
  if (!src) return void enter(set, get, target, asBox)
  const place = (size: Size, picture: HTMLImageElement | null = null) =>
    known(fillTransform(size, box, media), size, picture)
  if (fill.type === 'video') {
    const arrive = enter(set, get, target, loading(box))
    void readVideoSize(src, box).then((size) => arrive(size ? place(size) : asBox))
    return
  }
  const cached = peekDecodedImage(src)
  const arrive = enter(set, get, target, cached ? place(sizeOf(cached), cached) : loading(box))
  if (!cached)
    loadImageElement(src).then(
      (picture) => arrive(place(sizeOf(picture), picture)),
      () => arrive(asBox),
    )
}

/** Only the last of several entries that are still loading may open. */
async function loadForEntry(src: string): Promise<{ picture: HTMLImageElement | null; isLatest: boolean }> {
  const entry = ++entries
  const picture = await loadImageElement(src).catch(() => null)
  return { picture: picture?.naturalWidth && picture.naturalHeight ? picture : null, isLatest: entry === entries }
}

async function enterFillEditModeLegacy(set: EditorSet, get: EditorGet, layerId: string): Promise<void> {
  const src = findLayer(get, layerId)?.shape?.imageFill?.src
  if (!src) return
  const { picture, isLatest } = await loadForEntry(src)
  const layer = findLayer(get, layerId)
  if (!picture || !isLatest || !layer?.shape?.imageFill) return
  const transform = legacyFillTransform(sizeOf(picture), editedSize(layer), layer.shape.imageFill)
  const fillId = `${legacyFillPrefix}${layerId}`
  const target: Target = { layerId, fillIndex: 0, fillId, maskId: null, editType: 'fill-image' }
  enter(set, get, target, known(transform, sizeOf(picture), picture))
}

async function enterMaskTextureEditMode(set: EditorSet, get: EditorGet, layerId: string, maskId: string) {
  const layer = findLayer(get, layerId)
  const mask = layer?.masks?.find((one) => one.id === maskId)
  if (!layer || mask?.type !== 'texture' || !mask.textureSource) return
  const { textureSource: source } = mask
  const box = editedSize(layer)
  const target: Target = { layerId, fillIndex: null, fillId: null, maskId, editType: 'mask-texture' }
  if (!source.src) return void enter(set, get, target, known(centred(box), box))
  const { picture, isLatest } = await loadForEntry(source.src)
  if (!isLatest) return
  const size = picture && sizeOf(picture)
  enter(set, get, target, known(maskTextureTransform(source, size, box), size ?? box, picture))
}

const placedMedia: Record<string, string> = { image: 'fill', video: 'VIDEO fill' }
function logPlacement(layer: Layer, { fillIndex, transform }: FillMaskEditingState): void {
  const medium = fillIndex === null ? null : placedMedia[getLayerFills(layer)[fillIndex]?.type ?? '']
  if (medium) console.debug(`[exitFillMaskEditMode] Applying unified ${medium} transform:`, transform)
}

function exitFillMaskEditMode(set: EditorSet, get: EditorGet, apply: boolean): void {
  const { fillMaskEditingState: editing } = get()
  if (!editing.isEditing) return
  if (apply && editing.layerId) {
    const layer = findLayer(get, editing.layerId)
    if (!layer) return
    logPlacement(layer, editing)
    writeLayers(set, get, { kind: 'patch', id: layer.id, patch: appliedTransformPatch(layer, editing) })
    get().pushHistory()
  }
  entries++
  set({ fillMaskEditingState: idleFillMaskEditing })
  get().exitActiveMode()
}

export const createEditModesSlice: SliceCreator<EditModesSlice> = (set, get) => {
  const changeMaskEditing = (change: Partial<Fields['maskEditingStateV2']>) =>
    set((state) => ({ maskEditingStateV2: { ...state.maskEditingStateV2, ...change } }))
  return {
    ...initialFields,
    enterMaskEditModeV2: (layerId, maskId) => {
      const activeMaskId = maskId ?? findLayer(get, layerId)?.masks?.[0]?.id ?? null
      changeMaskEditing({ isEditing: true, layerId, activeMaskId })
    },
    exitMaskEditModeV2: () => changeMaskEditing({ isEditing: false, layerId: null, activeMaskId: null }),
    setMaskViewModeV2: (viewMode) => changeMaskEditing({ viewMode }),
    setMaskBrushSettingsV2: (settings) =>
      changeMaskEditing({ brushSettings: { ...get().maskEditingStateV2.brushSettings, ...settings } }),
    setMaskBrushSettings: (settings) =>
      set((state) => ({ maskBrushSettings: { ...state.maskBrushSettings, ...settings } })),
    enterGradientMaskEdit: (layerId, maskId) => {
      set({ gradientMaskEditing: { layerId, maskId } })
      get().enterActiveMode('mask-gradient', layerId)
    },
    exitGradientMaskEdit: () => {
      set({ gradientMaskEditing: null })
      if (get().activeMode.kind === 'mask-gradient') get().exitActiveMode()
    },
    enterFillEditMode: (layerId, fillIndex, fillId) => enterFillEditMode(set, get, layerId, fillIndex, fillId),
    enterFillEditModeLegacy: (layerId) => enterFillEditModeLegacy(set, get, layerId),
    enterMaskTextureEditMode: (layerId, maskId) => enterMaskTextureEditMode(set, get, layerId, maskId),
    updateFillMaskTransform: (transform) =>
      set(({ fillMaskEditingState: editing }) => ({
        fillMaskEditingState: { ...editing, transform: { ...editing.transform, ...transform } },
      })),
    exitFillMaskEditMode: (apply = true) => exitFillMaskEditMode(set, get, apply),
  }
}
