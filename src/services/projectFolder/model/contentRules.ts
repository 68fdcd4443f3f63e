import type { Layer } from '../../../layers/layer.ts'
import { isRecord } from './equality.ts'

export interface ContentField {
  key: string
  slot?: string
}
/**
 * What the heals ask of the content engine. Until it joins, roles are taken as written, layer keys are left alone and
 * no role has a schema, so nothing is repaired on a guess.
 */
export interface ContentRules {
  /** The schema of a content source's role. */
  roleSchemaFor: (role: string | undefined) => { fields: readonly ContentField[] } | undefined
  normalizeRoleId: (id: string) => string
  normalizeSlotId: (id: string) => string
  blockKindForSlot: (slot: string | undefined) => string
  layersOfRole: (layers: readonly Layer[], role: string) => Layer[]
  /** The keys brought in line with the role's layers. */
  reconcileFlowKeys: (keys: readonly string[], role: string, layers: readonly Layer[]) => string[]
  layerForSlot: (layers: readonly Layer[], slot: string) => Layer | undefined
  /** Rises whenever the projector lays out the same words differently. */
  projectorVersion: number
}

const roleOf = (layer: Layer) => layer.role ?? layer.inferredRole

export const contentRules: ContentRules = {
  roleSchemaFor: () => undefined,
  normalizeRoleId: (id) => id,
  normalizeSlotId: (id) => id,
  blockKindForSlot: () => 'line',
  layersOfRole: (layers, role) =>
    layers.filter((layer) => roleOf(layer) && contentRules.normalizeRoleId(roleOf(layer)!) === role),
  reconcileFlowKeys: (keys) => [...keys],
  layerForSlot: (layers, slot) => contentRules.layersOfRole(layers, slot)[0],
  projectorVersion: 1,
}
/** Called once by the content engine, before files are opened. */
export const setContentRules = (rules: Partial<ContentRules>): void => void Object.assign(contentRules, rules)

export const normalizeFlowRole = (role: unknown): string | undefined =>
  typeof role === 'string' && role ? contentRules.normalizeRoleId(role) || undefined : undefined

/** What the projector leaves on a slide's main text layer, so that the words can be found again. */
export interface SpineStamp {
  role?: string
  contentHash?: string
  streamId?: string
}
export function findSpineStamp(layers: readonly Layer[]): SpineStamp | undefined {
  const stamped = layers.find((layer) => isRecord((layer as Layer & { spineOrigin?: unknown }).spineOrigin))
  return (stamped as { spineOrigin?: SpineStamp } | undefined)?.spineOrigin
}
