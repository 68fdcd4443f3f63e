import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import type { ContentBlock, ContentSource } from '../../model/records.ts'
import { createDefaultTextLayer } from '../layouts/defaultLayers.ts'
import { isLiveBound } from '../pour/pourItem.ts'
import { isContentField } from '../pour/pourItems.ts'
import { slotOfKey, type RoleSchema } from '../pour/roleSchemas.ts'
import { areRolesCompatible, normalizeRoleId, roleOfLayer } from '../pour/roles.ts'
import { boxesOfFlowKeys } from '../pour/textSlots.ts'
import type { DegradedFlag } from './prepareBlocks.ts'

/** Null for a block that mirrors a field which holds no words. */
export function slotOfBlock({ slot, fieldKey, kind }: ContentBlock, schema: RoleSchema): string | null {
  if (fieldKey && !isContentField(fieldKey)) return null
  const ofField = fieldKey && (schema.fields.find(({ key }) => key === fieldKey)?.slot ?? slotOfKey(fieldKey))
  return normalizeRoleId(slot || ofField || (kind === 'heading' || kind === 'reference' ? kind : schema.primarySlot))
}

/** For a template that offers nothing for the running words. */
export function defaultSlotLayer(
  templateSlideId: string,
  slot: string,
  content: string,
  { width, height }: Size,
): Layer {
  const rect = { x: width * 0.1, y: height * 0.25, width: width * 0.8, height: height * 0.5 }
  const layer = createDefaultTextLayer({
    ...rect,
    name: slot,
    roleId: slot,
    content,
    fontSize: height * 0.06,
    zIndex: 0,
  })
  const fills = [{ ...layer.text!.fills![0]!, id: 'spine-fill' }]
  return { ...layer, id: `spine-${templateSlideId}-${slot}`, text: { ...layer.text!, fills } }
}

/** The box of each slot, the primary slot first. A slot for which the template has none is absent. */
export function bindSlots(
  slots: readonly string[],
  layers: readonly Layer[],
  source: ContentSource,
  flags: Set<DegradedFlag>,
): Map<string, Layer> {
  const free = new Set(layers.filter((layer) => layer.type === 'text' && layer.text && !isLiveBound(layer)))
  const bound = new Map<string, Layer>()
  const bind = (slot: string, layer: Layer | undefined) => layer && free.delete(layer) && bound.set(slot, layer)
  for (const slot of slots) {
    const own = [...free].filter((layer) => roleOfLayer(layer) === slot)
    const flow = source.flow?.boxes?.find(({ role }) => normalizeRoleId(role) === slot)
    const wished = flow?.members.filter((key) => !flow.excluded?.includes(key)) ?? []
    bind(slot, boxesOfFlowKeys(wished, own)[0] ?? own[0])
  }
  for (const slot of slots.filter((one) => !bound.has(one))) {
    const largestFirst = [...free].sort((a, b) => b.width * b.height - a.width * a.height)
    const similar = largestFirst.find((layer) => !roleOfLayer(layer) || areRolesCompatible(roleOfLayer(layer), slot))
    if (bind(slot, similar ?? (slot === slots[0] ? largestFirst[0] : undefined))) flags.add('slot-degraded')
  }
  return bound
}
