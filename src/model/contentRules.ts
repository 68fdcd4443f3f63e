import { normalizeRoleId, roleOfLayer } from '../content/pour/roles.ts'
import { boxesOfFlowKeys, flowKeyOf } from '../content/pour/textSlots.ts'
import type { Layer } from '../layers/layer.ts'
import { isRecord } from './equality.ts'

/** Raise it whenever the projector lays out the same words differently. */
export const projectorVersion = 1
/** Sources of a higher version are never laid out anew. */
export const contentSourceVersion = 1

export const blockKindForSlot = (slot: string | undefined): string =>
  slot === 'heading' || slot === 'reference' ? slot : 'line'
export const normalizeFlowRole = (role: unknown): string | undefined =>
  typeof role === 'string' && role ? normalizeRoleId(role) : undefined
export const layersOfRole = (layers: readonly Layer[], role: string): Layer[] =>
  layers.filter((layer) => layer.type === 'text' && roleOfLayer(layer) === role)
/** The keys as the role's layers have them now; one of another form stays as it is. */
export function reconcileFlowKeys(keys: readonly string[], boxes: readonly Layer[]): string[] {
  const current = (key: string) => boxesOfFlowKeys([key], boxes).map((box) => flowKeyOf(box, boxes))
  return [...new Set(keys.flatMap((key) => (key.includes('#') ? current(key) : key)))]
}

/** What a change of a layer's style is filed under: "body", or "body#1" for the second such box. Empty without a role. */
export const styleSlotOf = (layer: Layer, layers: readonly Layer[]): string =>
  roleOfLayer(layer) && flowKeyOf(layer, layers).replace(/#0$/, '')
export const normalizeSlotId = (slot: string): string => slot.replace(/^[^#]*/, normalizeRoleId)
export const layerForSlot = (layers: readonly Layer[], slot: string): Layer | undefined =>
  layers.find((layer) => styleSlotOf(layer, layers) === normalizeSlotId(slot))

/** What the projector leaves on a slide's main text layer, so that the words can be found again. */
export const findSpineStamp = (layers: readonly Layer[]): Layer['spineOrigin'] =>
  layers.find((layer) => isRecord(layer.spineOrigin))?.spineOrigin
