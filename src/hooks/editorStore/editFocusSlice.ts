import type { Layer } from '../../layers/layer.ts'
import type { SliceCreator } from './state.ts'

/** What one screen asks another to open. Both sides set these fields directly; null closes. */
export interface EditFocusFields {
  /** A fill that the list of fills shall open. */
  _autoExpandFillId: string | null
  _distortEditLayerId: string | null
  _featherEditLayerId: string | null
  /** Any new value brings the properties to the front. */
  _propertiesPanelFocusRequest: unknown
  /** "save" while a design is about to become a template, another text while a template is tried out. */
  templatePreviewMode: string | null
  templatePreviewApplyContext: {
    /** Shown in place of the slide's own. */
    layers?: Layer[]
    /** Behind them; absent for that of the slide. */
    backgroundColor?: string | undefined
    onAddAsNew(): void
    onApplyToCurrent(): void
    onCancel(): void
  } | null
}

export const createEditFocusSlice: SliceCreator<EditFocusFields> = () => ({
  _autoExpandFillId: null,
  _distortEditLayerId: null,
  _featherEditLayerId: null,
  _propertiesPanelFocusRequest: null,
  templatePreviewMode: null,
  templatePreviewApplyContext: null,
})
