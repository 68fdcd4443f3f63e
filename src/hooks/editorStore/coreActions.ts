import type { Layer } from '../../layers/layer.ts'
import type { StoreSlide, StoreVariant } from '../../services/projectFolder/model/records.ts'
import type { VariantKey } from '../../services/projectFolder/model/variantKeys.ts'
import type { EditOrigin } from '../../services/collabDocument/documentEdits.ts'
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

  // history
  /** Records the current layers as a finished step. `force` keeps it from being merged into the step before. */
  pushHistory(force?: boolean): void
  undo(): void
  redo(): void
  /** Wrap a change of whole slides: begin, change, commit in a finally step. */
  beginFileMutation(fileId: string, label: string): void
  commitFileMutation(): void

  // slides and variants
  updateVariant(
    slideId: string,
    variantKey: VariantKey,
    patch: Partial<StoreVariant>,
    options?: { clearStaleReformatStamp?: boolean; origin?: EditOrigin; regenThumbnail?: boolean },
  ): void
  saveCurrentLayersToVariant(): void
  loadVariantLayers(slideId: string, languageCode: string, formatId: string, snapshotId: string): void
  /** The one road to another format, language or snapshot: saves, sets the address, loads. */
  switchToVariant(address: { languageCode?: string; formatId?: string; snapshotId?: string }): void
  setActiveSlide(slideId: string): Promise<void>
  setActiveFormatId(formatId: string): Promise<void>
  createSlide(options?: Record<string, unknown>): string
  updateSlide(slideId: string, patch: Partial<StoreSlide>): void
  markCurrentThumbnailDirty(): void

  // editor and project
  setEditorMode(mode: string): void
  triggerAutoSave(): void
}
