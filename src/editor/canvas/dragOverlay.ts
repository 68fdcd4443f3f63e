import { orderByAnchorDependency } from '../../layers/anchors.ts'
import { scaleImageFillTransforms, scaleTextLayerFont } from '../../layers/scaleContent.ts'
import type { Layer, ShapeRecord, TextRecord } from '../../layers/layer.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'

/** What a running gesture changes of a layer: fields that replace the layer's own, and five that act on its records. */
export interface OverlayPatch extends Partial<Layer> {
  shapeParams?: Partial<ShapeRecord>
  textParams?: Partial<TextRecord>
  warpEnvelope?: unknown
  imageFillScale?: { sx: number; sy: number }
  textFontScale?: number
}
type Listener = (layerId: string | null) => void

function applyPatch(layer: Layer, patch: OverlayPatch): Layer {
  const { shapeParams, textParams, warpEnvelope, imageFillScale, textFontScale, ...fields } = patch
  let next: Layer = { ...layer, ...fields }
  if (shapeParams) next = { ...next, shape: { ...next.shape, ...shapeParams } as ShapeRecord }
  if (textParams) next = { ...next, text: { ...next.text, ...textParams } as TextRecord }
  const warp = next.text?.['warp']
  if (warpEnvelope !== undefined && warp)
    next = { ...next, text: { ...next.text!, warp: { ...warp, envelope: warpEnvelope } } }
  if (imageFillScale) next = scaleImageFillTransforms(next, imageFillScale.sx, imageFillScale.sy)
  return textFontScale === undefined ? next : scaleTextLayerFont(next, textFontScale)
}

/** Changes of a running gesture. They are drawn at once, and reach the store when it ends. */
export class DragOverlay {
  private entries = new Map<string, OverlayPatch>()
  private readonly listeners = new Set<Listener>()
  private revision = 0
  private shown: { layers: Layer[]; revision: number; result: Layer[] } | null = null

  private changed(layerId: string | null): void {
    this.revision++
    for (const listener of Array.from(this.listeners)) {
      try {
        listener(layerId)
      } catch (error) {
        console.error('[dragOverlay] listener threw:', error)
      }
    }
  }
  set(id: string, patch: OverlayPatch): void {
    this.entries.set(id, { ...this.entries.get(id), ...patch })
    this.changed(id)
  }
  replace(id: string, patch: OverlayPatch | null): void {
    if (!patch) return this.clear(id)
    this.entries.set(id, { ...patch })
    this.changed(id)
  }
  setEdgeFeather = (id: string, edgeFeather: unknown): void => this.set(id, { edgeFeather })
  setWarpEnvelope = (id: string, warpEnvelope: unknown): void => this.set(id, { warpEnvelope })
  setDistort = (id: string, distort: unknown): void => this.set(id, { distort })
  get = (id: string): OverlayPatch | undefined => this.entries.get(id)
  snapshot = (): Map<string, OverlayPatch> => new Map(this.entries)
  hasAny = (): boolean => this.entries.size > 0
  getRevision = (): number => this.revision

  applyTo(layer: Layer): Layer {
    const patch = this.entries.get(layer.id)
    return patch ? applyPatch(layer, patch) : layer
  }
  /** The same answer for the same list until something changes: what is worked out from it stays good. */
  applyToAll(layers: Layer[]): Layer[] {
    if (!this.hasAny()) return layers
    if (this.shown?.layers !== layers || this.shown.revision !== this.revision)
      this.shown = { layers, revision: this.revision, result: layers.map((layer) => this.applyTo(layer)) }
    return this.shown.result
  }
  clear(id: string): void {
    if (this.entries.delete(id)) this.changed(id)
  }
  clearAll(): void {
    if (!this.hasAny()) return
    this.entries.clear()
    this.shown = null
    this.changed(null)
  }
  subscribe(listener: Listener): () => void {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }
}
export const dragOverlay = new DragOverlay()

/** The layer as it was shown, as fields that the store can merge. */
const storedPatch = (layer: Layer, patch: OverlayPatch): Partial<Layer> =>
  Object.fromEntries(
    Object.entries(applyPatch(layer, patch)).filter(([key, value]) => value !== layer[key as keyof Layer]),
  )

const isPlaceOnly = (patch: OverlayPatch) => Object.keys(patch).every((key) => key === 'x' || key === 'y')

type StoreState = Pick<EditorState, 'layers' | 'updateLayer' | 'updateLayers'>

/** Writes the layers as they were shown. The undo step is the caller's. */
export function flushDragOverlay(state: StoreState): void {
  if (!dragOverlay.hasAny()) return
  const entries = dragOverlay.snapshot()
  const byId = new Map(state.layers.map((layer) => [layer.id, layer]))
  const ids = orderByAnchorDependency([...entries.keys()], state.layers).filter((id) => byId.has(id))
  const startMs = performance.now()
  // Many layers that only moved are one change: written one by one, each would redraw every panel.
  if ([...entries.values()].every(isPlaceOnly))
    state.updateLayers(ids.map((id) => ({ id, changes: entries.get(id)! as Partial<Layer> })))
  else for (const id of ids) state.updateLayer(id, storedPatch(byId.get(id)!, entries.get(id)!))
  dragOverlay.clearAll()
  performance.measure('flushDragOverlay TOTAL', { start: startMs, detail: { layers: entries.size } })
}
