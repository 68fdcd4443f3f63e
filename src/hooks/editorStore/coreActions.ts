import type { Layer } from '../../layers/layer.ts'
import type { TextValue, StructuredText } from '../../text/textValue.ts'

/**
 * The actions that everybody calls. Each is made by the slice that owns it; it stands here so that callers can be
 * written against it. An action of an optional slice is called as `getState().name?.()`.
 */
export interface CoreActions {
  // layers
  updateLayer(layerId: string, patch: Partial<Layer>): void
  updateLayers(changes: { id: string; changes: Partial<Layer> }[]): void
  updateLayerText(layerId: string, content: TextValue, structuredText?: StructuredText): void
  /** `id` and `zIndex` are replaced. Does not wait for anything: the layer is there when it returns. */
  addLayer(layer: Omit<Layer, 'id' | 'zIndex'> & Partial<Pick<Layer, 'id' | 'zIndex'>>): void
  deleteLayer(layerId: string): void
  deleteLayers(layerIds: string[]): void
  setSelectedLayerIds(layerIds: string[]): void

  triggerAutoSave(): void
}
