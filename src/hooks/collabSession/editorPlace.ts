import type { EditorPlace, SelectionPresence } from '../../services/collab/followRules.ts'
import type { VariantKey } from '../../model/variantKeys.ts'
import { getActiveVariantAddress } from '../collabDocument/editorStoreBridge.ts'
import type { EditorState } from '../editorStore/state.ts'

export const placeOf = (state: EditorState): EditorPlace => ({
  fileId: state.activeFileId,
  slideId: state.activeSlideId,
  languageCode: state.activeLanguageCode,
  formatId: state.activeFormatId,
  snapshotId: state.activeSnapshotId_v2,
  editorMode: state.editorMode,
})
export function addressOf(state: EditorState): { slideId: string | null; variantKey: VariantKey | null } {
  const address = getActiveVariantAddress(state)
  return { slideId: address?.slideId ?? null, variantKey: address?.variantKey ?? null }
}
export const selectionOf = (state: EditorState): Pick<SelectionPresence, 'slideId' | 'variantKey' | 'layerIds'> => ({
  ...addressOf(state),
  layerIds: state.selectedLayerIds,
})
