import { brandRoleLabel, themeRoleLabel, themeRoleOfSwatch } from '../../fills/roleLabels.ts'
import type { SwatchRef } from '../../fills/swatchRef.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'

export interface VariableAddress {
  providerId: string
  variableId: string
}
/** Whatever may stand beside a colour. */
export type ColorRef =
  | SwatchRef
  | { literal: unknown }
  | { binding: VariableAddress }
  | { variable: VariableAddress & { name?: string } }
  | { library: unknown }

type Swatches = Pick<EditorState, 'swatches' | 'brandSnapshots' | 'activeBrandId'>

function swatchLabel(reference: Extract<SwatchRef, { swatchId: string }>, state: Swatches): string {
  const { swatchId, source, brandId = state.activeBrandId } = reference
  if (source === 'brand') {
    const lent = state.brandSnapshots.find((brand) => brand.brandId === brandId)?.swatches[swatchId]
    return lent ? `Brand · ${lent.name}` : 'Brand swatch'
  }
  const swatch = state.swatches[swatchId]
  if (!swatch) return 'Swatch'
  const role = themeRoleOfSwatch(swatch)
  return role ? `Theme · ${themeRoleLabel(role)}` : `Swatch · ${swatch.name}`
}

/** What a colour follows, in words; null for one that follows nothing. */
export function colorRefLabel(
  reference: ColorRef | undefined,
  state: Swatches,
  nameBinding: (binding: VariableAddress) => string,
): string | null {
  if (!reference) return null
  if ('brandRole' in reference) return `Brand · ${brandRoleLabel(reference.brandRole)}`
  if ('themeRole' in reference) return `Theme · ${themeRoleLabel(reference.themeRole)}`
  if ('binding' in reference) return nameBinding(reference.binding)
  if ('variable' in reference) return `Variable · ${reference.variable.name ?? reference.variable.variableId}`
  return 'swatchId' in reference ? swatchLabel(reference, state) : null
}
