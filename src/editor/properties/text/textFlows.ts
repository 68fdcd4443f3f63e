import { roleOfLayer } from '../../../content/pour/roles.ts'
import { describeTextSlot, flowKeyOf, inReadingOrder } from '../../../content/pour/textSlots.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { TextFlow } from '../../../model/records.ts'

export interface FlowMember {
  slotKey: string
  label: string
}

export interface FlowGroup {
  role: string
  /** In the order in which they are read. */
  members: FlowMember[]
}

/** The roles that have several boxes on a slide, through which their words run. */
export function groupTextFlowRoles(layers: readonly Layer[], language?: string): FlowGroup[] {
  const texts = layers.filter((layer) => layer.type === 'text' && roleOfLayer(layer))
  return [...new Set(texts.map(roleOfLayer))].flatMap((role) => {
    const boxes = texts.filter((layer) => roleOfLayer(layer) === role)
    const members = inReadingOrder(boxes.map((box) => describeTextSlot(box, role, language))).map(
      ({ slotKey: id }, index) => {
        const box = boxes.find((one) => one.id === id)!
        return { slotKey: flowKeyOf(box, layers), label: box.name || `${role} ${index + 1}` }
      },
    )
    return members.length > 1 ? { role, members } : []
  })
}

/** Those that the stored flow names come first, in its order. */
export function orderTextFlowMembers({ members }: FlowGroup, flow: TextFlow | undefined): FlowMember[] {
  const named = [...new Set(flow?.members)].flatMap((key) => members.find(({ slotKey }) => slotKey === key) ?? [])
  return [...named, ...members.filter((member) => !named.includes(member))]
}
