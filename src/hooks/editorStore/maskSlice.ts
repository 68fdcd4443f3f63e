import type { Layer } from '../../layers/layer.ts'
import {
  createInkBleedSource,
  createMask,
  inkTypeSizeOf,
  isPaintableMask,
  maskTextureSource,
  type NewMask,
} from '../../layers/layerMasks.ts'
import type { GradientMaskSource, LayerMask } from '../../layers/mask.ts'
import { randomBase36 } from '../../model/ids.ts'
import { endLayerStep } from './layerSlice.ts'
import {
  appendStroke,
  changeMask,
  changeMasks,
  contentSize,
  findLayer,
  masksPatch,
  type NewStroke,
} from './maskEdits.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'
import { writeLayers, type LayerChange } from './write.ts'

interface MaskOptions {
  /** False while several changes make one step, whose end records it. */
  history?: boolean
}
export interface MaskSlice {
  copiedMask: LayerMask | null
  addMaskV2(layerId: string, mask: NewMask, options?: MaskOptions): string
  updateMaskV2(layerId: string, maskId: string, changes: Partial<LayerMask>, options?: MaskOptions): void
  deleteMaskV2(layerId: string, maskId: string): void
  reorderMasksV2(layerId: string, fromIndex: number, toIndex: number): void
  duplicateMaskV2(layerId: string, maskId: string): string | null
  toggleMaskVisibleV2(layerId: string, maskId: string): void
  setAllMasksVisibleV2(layerId: string, visible: boolean): void
  copyMaskV2(layerId: string, maskId: string): void
  pasteMaskV2(layerId: string): string | null
  addBrushMaskV2(layerId: string, options?: MaskOptions): string
  addGradientMaskV2(layerId: string, source: GradientMaskSource): string | null
  addTextureMaskV2(layerId: string, src: string, assetHash?: string): string
  addInkBleedMaskV2(layerId: string, source?: Record<string, number | string>): string
  addShapeMaskV2(targetLayerId: string, sourceLayerId: string): string
  /** Answers the new group's id. */
  convertToMaskingGroupV2(shapeLayerId: string): string | null
  /** Records no step: whoever paints does, at the end. */
  addMaskBrushStrokeV2(layerId: string, maskId: string, stroke: NewStroke): void
  commitMaskStroke(layerId: string, maskId: string, stroke: NewStroke): void
  clearMaskBrushStrokesV2(layerId: string, maskId: string): void
  clearPaintMask(layerId: string, maskId: string): void
  /** The mask that a brush paints into, made where there is none. */
  ensurePaintMask(layerId: string): string | null
  /** Called on every move of a drag; its end records the step. */
  updateGradientMaskSource(layerId: string, maskId: string, changes: Partial<GradientMaskSource>): void
}

const newId = (kind: 'mask' | 'group') => `${kind}_${Date.now()}_${randomBase36(9)}`

/** A layer that is the outline of no other has no such list. */
const sourceForPatch = ({ id }: Layer, targets: readonly string[]): LayerChange => ({
  kind: 'patch',
  id,
  patch: { isMaskSourceFor: targets.length ? [...targets] : undefined },
})

function deleteMask(set: EditorSet, get: EditorGet, layerId: string, maskId: string): void {
  const layer = findLayer(get, layerId)
  const mask = layer?.masks?.find((one) => one.id === maskId)
  if (!layer || !mask) return
  const rest = layer.masks!.filter((one) => one !== mask)
  const changes = [masksPatch(layerId, rest)]
  const sourceId = mask.type === 'shape' ? mask.shapeSource?.layerId : undefined
  const source = sourceId && findLayer(get, sourceId)
  if (source && source.isMaskSourceFor)
    changes.push(
      sourceForPatch(
        source,
        source.isMaskSourceFor.filter((id) => id !== layerId),
      ),
    )
  writeLayers(set, get, changes)
}

/** A copy under its own name, or that of its kind. */
function copyOf(source: LayerMask, suffix: string): NewMask {
  const { id: _own, ...mask } = source
  return { ...mask, name: `${mask.name || mask.type} ${suffix}` }
}

function convertToMaskingGroup(set: EditorSet, get: EditorGet, shapeLayerId: string): string | null {
  const shape = findLayer(get, shapeLayerId)
  if (shape?.type !== 'shape') {
    console.warn('Can only convert shape layers to masking groups')
    return null
  }
  const { x, y, width, height, zIndex, parentId, name } = shape
  const mask = createMask('shape', name, { shapeSource: { layerId: shape.id, useStroke: false } })
  const group: Layer = {
    id: newId('group'),
    type: 'group',
    name: `${name} Mask Group`,
    x,
    y,
    width,
    height,
    zIndex,
    rotation: 0,
    visible: true,
    locked: false,
    opacity: 1,
    ...(parentId && { parentId }),
    masks: [{ ...mask, id: newId('mask') }],
  }
  const patch = { parentId: group.id, isMaskSourceFor: [group.id], visible: false }
  const changes: LayerChange[] = [
    { kind: 'patch', id: shape.id, patch },
    { kind: 'insert', layer: group },
  ]
  writeLayers(set, get, changes, { selectedLayerIds: [group.id] })
  endLayerStep(get)
  return group.id
}

function ensurePaintMask(get: EditorGet, layerId: string): string | null {
  const masks = findLayer(get, layerId)?.masks ?? []
  if (!findLayer(get, layerId)) return null
  const { maskEditingStateV2: editing } = get()
  if (masks.length && !(editing.isEditing && editing.layerId === layerId)) get().enterMaskEditModeV2(layerId)
  const { activeMaskId } = get().maskEditingStateV2
  const takesPaint = (mask: LayerMask | undefined) => !!mask && mask.visible !== false && isPaintableMask(mask)
  if (takesPaint(masks.find((mask) => mask.id === activeMaskId))) return activeMaskId
  const paintId = masks.findLast(takesPaint)?.id ?? get().addBrushMaskV2(layerId, { history: false })
  get().enterMaskEditModeV2(layerId, paintId)
  return paintId
}

type Adding = Pick<
  MaskSlice,
  | 'duplicateMaskV2'
  | 'pasteMaskV2'
  | 'addBrushMaskV2'
  | 'addGradientMaskV2'
  | 'addTextureMaskV2'
  | 'addInkBleedMaskV2'
  | 'addShapeMaskV2'
>
const createAdding: SliceCreator<Adding> = (set, get) => ({
  duplicateMaskV2: (layerId, maskId) => {
    const mask = findLayer(get, layerId)?.masks?.find((one) => one.id === maskId)
    return mask ? get().addMaskV2(layerId, copyOf(mask, 'Copy')) : null
  },
  pasteMaskV2: (layerId) => {
    const { copiedMask } = get()
    return copiedMask && get().addMaskV2(layerId, copyOf(copiedMask, '(Pasted)'))
  },
  addBrushMaskV2: (layerId, options) => {
    const layer = findLayer(get, layerId)
    const originalBounds = layer && contentSize(get, layer)
    const brushSource = { strokes: [], base: 'reveal' as const, ...(originalBounds && { originalBounds }) }
    return get().addMaskV2(layerId, createMask('brush', 'Painted Mask', { brushSource }), options)
  },
  addGradientMaskV2: (layerId, source) => {
    const layer = findLayer(get, layerId)
    if (!layer) return null
    const gradientSource = { ...source, originalBounds: source.originalBounds ?? contentSize(get, layer) }
    return get().addMaskV2(layerId, createMask('gradient', 'Gradient Mask', { gradientSource }))
  },
  addTextureMaskV2: (layerId, src, assetHash) => {
    const textureSource = maskTextureSource({ src, ...(assetHash && { assetHash }) }, 'cover')
    return get().addMaskV2(layerId, createMask('texture', 'Luma Mask', { textureSource }))
  },
  addInkBleedMaskV2: (layerId, source) => {
    const preset = createInkBleedSource(inkTypeSizeOf(findLayer(get, layerId)))
    return get().addMaskV2(layerId, createMask('ink-bleed', 'Ink Bleed', { inkBleedSource: { ...preset, ...source } }))
  },
  addShapeMaskV2: (targetLayerId, sourceLayerId) => {
    const source = findLayer(get, sourceLayerId)
    if (source) writeLayers(set, get, sourceForPatch(source, [...(source.isMaskSourceFor ?? []), targetLayerId]))
    const shapeSource = { layerId: sourceLayerId, useStroke: false }
    return get().addMaskV2(targetLayerId, createMask('shape', 'Shape Mask', { shapeSource }))
  },
})

type Painting = Pick<
  MaskSlice,
  | 'addMaskBrushStrokeV2'
  | 'commitMaskStroke'
  | 'clearMaskBrushStrokesV2'
  | 'clearPaintMask'
  | 'ensurePaintMask'
  | 'updateGradientMaskSource'
>
const createPainting: SliceCreator<Painting> = (set, get) => {
  const clear = (layerId: string, maskId: string, kept: (mask: LayerMask) => LayerMask['brushSource']) => {
    changeMask(set, get, layerId, maskId, (mask) =>
      isPaintableMask(mask)
        ? { ...mask, brushSource: { ...kept(mask), strokes: [] } as LayerMask['brushSource'] }
        : mask,
    )
    endLayerStep(get)
  }
  return {
    addMaskBrushStrokeV2: (layerId, maskId, stroke) => {
      appendStroke(set, get, { layerId, maskId, action: 'addMaskBrushStrokeV2' }, stroke, () => ({}))
      get().markCurrentThumbnailDirty()
    },
    commitMaskStroke: (layerId, maskId, stroke) => {
      if (stroke.points.length < 2) return
      appendStroke(set, get, { layerId, maskId, action: 'commitMaskStroke' }, stroke, ({ brushSource }, layer) => ({
        ...brushSource,
        originalBounds: brushSource?.originalBounds ?? contentSize(get, layer),
      }))
      endLayerStep(get, true)
    },
    clearMaskBrushStrokesV2: (layerId, maskId) => clear(layerId, maskId, () => undefined),
    clearPaintMask: (layerId, maskId) => clear(layerId, maskId, (mask) => mask.brushSource),
    ensurePaintMask: (layerId) => ensurePaintMask(get, layerId),
    updateGradientMaskSource: (layerId, maskId, changes) =>
      changeMask(set, get, layerId, maskId, (mask) =>
        mask.type === 'gradient' && mask.gradientSource
          ? { ...mask, gradientSource: { ...mask.gradientSource, ...changes } }
          : mask,
      ),
  }
}

export const createMaskSlice: SliceCreator<MaskSlice> = (set, get) => ({
  copiedMask: null,
  addMaskV2: (layerId, mask, { history = true } = {}) => {
    const id = newId('mask')
    changeMasks(set, get, layerId, (masks) => [...masks, { ...mask, id }])
    if (history) get().pushHistory()
    get().markCurrentThumbnailDirty()
    return id
  },
  updateMaskV2: (layerId, maskId, changes, { history = true } = {}) => {
    changeMask(set, get, layerId, maskId, (mask) => ({ ...mask, ...changes }))
    if (history) get().pushHistory()
    get().markCurrentThumbnailDirty()
  },
  deleteMaskV2: (layerId, maskId) => {
    deleteMask(set, get, layerId, maskId)
    endLayerStep(get)
  },
  reorderMasksV2: (layerId, from, to) => {
    changeMasks(set, get, layerId, (masks) =>
      from === to || !masks[from] ? masks : masks.toSpliced(from, 1).toSpliced(to, 0, masks[from]),
    )
    endLayerStep(get)
  },
  toggleMaskVisibleV2: (layerId, maskId) => {
    const mask = findLayer(get, layerId)?.masks?.find((one) => one.id === maskId)
    if (mask) get().updateMaskV2(layerId, maskId, { visible: !mask.visible })
  },
  setAllMasksVisibleV2: (layerId, visible) => {
    changeMasks(set, get, layerId, (masks) => masks.map((mask) => ({ ...mask, visible })))
    endLayerStep(get)
  },
  copyMaskV2: (layerId, maskId) => {
    const mask = findLayer(get, layerId)?.masks?.find((one) => one.id === maskId)
    if (mask) set({ copiedMask: { ...mask } })
  },
  convertToMaskingGroupV2: (shapeLayerId) => convertToMaskingGroup(set, get, shapeLayerId),
  ...createAdding(set, get),
  ...createPainting(set, get),
})
