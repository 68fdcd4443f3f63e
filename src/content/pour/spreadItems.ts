import type { Layer } from '../../layers/layer.ts'
import type { TextFlow } from '../../model/records.ts'
import { flowTextIntoSlots, type FlowOptions, type FlowSpec } from './flowText.ts'
import { isLiveBound, type PourItem } from './pourItem.ts'
import { normalizeRoleId, roleFamilyOf, textBoxesOfRole } from './roles.ts'
import { splitHeadingParts } from './textKinds.ts'
import { boxesOfFlowKeys, describeTextSlot, inReadingOrder, type Measurer, type TextSlot } from './textSlots.ts'

export interface SpreadContext extends FlowOptions {
  measure: Measurer
  language?: string | undefined
  textFlows?: readonly TextFlow[] | undefined
}

const flowOf = (role: string, { textFlows }: SpreadContext) =>
  textFlows?.find((flow) => normalizeRoleId(flow.role) === normalizeRoleId(role))

function slotsInOrder(boxes: readonly Layer[], role: string, context: SpreadContext): TextSlot[] {
  const describe = (box: Layer) => describeTextSlot(box, roleFamilyOf(role), context.language)
  const flow = flowOf(role, context)
  if (!flow) return inReadingOrder(boxes.map(describe))
  const members = flow.members.filter((key) => !flow.excluded?.includes(key))
  return boxesOfFlowKeys(members, boxes).map(describe)
}

/** One item for each box. No word is left out, unless a person wants the rest cut: the last box takes them. */
function flowItemOverBoxes(item: PourItem, boxes: readonly Layer[], context: SpreadContext): PourItem[] {
  const slots = slotsInOrder(boxes, item.role, context)
  if (!slots.length) return [item]
  const { structuredText: _styled, ...plain } = item
  const role = roleFamilyOf(item.role)
  const parts = role === 'title' ? splitHeadingParts(item.content, slots.length) : []
  if (parts.length > 1) return parts.map((content, at) => ({ ...plain, content, targetLayerId: slots[at]!.slotKey }))
  const members = slots.map(({ slotKey }) => slotKey)
  const overflow = flowOf(item.role, context)?.overflow === 'truncate' ? 'truncate' : 'shrink'
  const flow: FlowSpec = { id: `flow-${role}`, role, members, overflow, breakAt: 'word', split: 'capacity' }
  const block = { text: item.content, locale: context.language ?? 'en' }
  const { perBox, fit, leftOver } = flowTextIntoSlots(block, flow, slots, context.measure, context)
  return members.map((key) => {
    const more = key === members.at(-1) && overflow !== 'truncate' ? leftOver : ''
    const isShrunk = !more && fit[key]!.overflow === 'shrunk'
    const content = `${perBox[key]} ${more}`.trim()
    return { ...plain, content, targetLayerId: key, ...(isShrunk && { fitFontSize: fit[key]!.fontSize }) }
  })
}

/** The words of each slide, where a person lets those of several boxes go on in a new slide. */
export function textsOverSlides(item: PourItem, boxes: readonly Layer[], context: SpreadContext): string[] {
  const slots = flowOf(item.role, context)?.overflow === 'newSlide' ? slotsInOrder(boxes, item.role, context) : []
  if (!slots.length) return [item.content]
  const members = slots.map(({ slotKey }) => slotKey)
  const flow: FlowSpec = {
    id: 'slides',
    role: roleFamilyOf(item.role),
    members,
    overflow: 'newSlide',
    breakAt: 'word',
    split: 'capacity',
  }
  const block = { text: item.content, locale: context.language ?? 'en' }
  const { perBox, newSlides, leftOver } = flowTextIntoSlots(block, flow, slots, context.measure, context)
  const wordsOf = (texts: Record<string, string>) => members.flatMap((key) => texts[key] || []).join(' ')
  const slides = [perBox, ...newSlides.map((slide) => slide.perBox)].map(wordsOf).filter(Boolean)
  return leftOver ? slides.with(-1, `${slides.at(-1)} ${leftOver}`) : slides
}

/** "Hope: week two" over a title and the subtitle that nothing else is meant for. */
function splitOverSubtitle(item: PourItem, box: Layer, free: readonly Layer[]): PourItem[] {
  const [subtitle] = textBoxesOfRole(free, 'subheading')
  const [first, second] = splitHeadingParts(item.content, 2)
  // In two boxes its lines would no longer come one after the other.
  if (!subtitle || !second || item.buildStep || item.revealBy) return [item]
  const { structuredText: _styled, textBuild, ...plain } = item
  return [
    { ...plain, content: first!, targetLayerId: box.id, ...(textBuild && { textBuild }) },
    { role: 'subheading', content: second, targetLayerId: subtitle.id, ...(textBuild && { textBuild }) },
  ]
}

/** Items whose role has several boxes become one item for each of them. */
export function spreadItems(items: readonly PourItem[], layers: readonly Layer[], context: SpreadContext): PourItem[] {
  const claimed = new Set(items.map((item) => item.targetLayerId))
  const hasSubtitle = items.some(({ role }) => roleFamilyOf(role) === 'subtitle')
  const isOnlyOne = (item: PourItem) =>
    items.every((other) => other === item || normalizeRoleId(other.role) !== normalizeRoleId(item.role))
  return items.flatMap((item) => {
    if (!item.role || item.targetLayerId || item.verbatim || item.dataBinding || !isOnlyOne(item)) return item
    const free = layers.filter((layer) => !claimed.has(layer.id) && layer.visible !== false && !isLiveBound(layer))
    const boxes = textBoxesOfRole(free, item.role)
    const maySplit = boxes.length === 1 && roleFamilyOf(item.role) === 'title' && !hasSubtitle
    const whole = maySplit ? splitOverSubtitle(item, boxes[0]!, free) : [item]
    const spread = boxes.length > 1 ? flowItemOverBoxes(item, boxes, context) : whole
    for (const { targetLayerId } of spread) claimed.add(targetLayerId)
    return spread
  })
}
