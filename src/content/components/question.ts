import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { bindingOf } from '../pour/pourItem.ts'
import type { LayoutHints } from './componentGroup.ts'
import { componentPaints, paintFill, platePart, wordsPart } from './parts.ts'
import { chooseComponentLayout, pollOptionKeys, questionSlots, type ComponentSlot } from './questionSlots.ts'

export const voteAction = (choice: string) => ({ providerId: 'orvane', actionId: 'vote', options: { choice } })
export const isVoteButton = ({ action }: Layer): boolean => action?.actionId === 'vote'
/** Each answer of the layer's question, as it looks once the right ones are shown. */
export function previewVoteReveal({ parentId }: Layer, layers: readonly Layer[]) {
  const trivia = layers.find(({ id }) => id === parentId)?.group?.trivia as
    | { correctOptionId?: string; correctOptionIds?: string[] }
    | undefined
  const right = trivia?.correctOptionIds ?? [trivia?.correctOptionId]
  if (!right.some(Boolean)) return null
  return layers
    .filter((one) => one.parentId === parentId && isVoteButton(one))
    .map(({ id, action }) => ({
      layerId: id,
      state: right.includes(String(action!.options?.['choice'])) ? 'correct' : 'incorrect',
    }))
}

export const buttonLook = { cornerRadius: 20, strokeEnabled: true, stroke: '#91a7ff', strokeWidth: 3 }

function partOf({ key, ...slot }: ComponentSlot): Layer {
  const [kind, choice = ''] = key.split(':')
  const { heading, urgent, tally, button } = componentPaints
  const words = { ...slot, fontWeight: 700, lineHeight: 1 }
  if (kind === 'question') {
    const content = 'Your question here?'
    const layer = wordsPart({ ...words, name: 'Question', content, paint: heading, lineHeight: 1.15 })
    return { ...layer, intent: 'question', componentChildRole: 'question' }
  }
  if (kind === 'countdown') {
    const template = '{orvane.poll.remaining}'
    const layer = wordsPart({ ...words, name: 'Countdown', content: '0:15', paint: urgent, template })
    return { ...layer, intent: 'countdown', componentChildRole: 'countdown' }
  }
  const letter = choice.toUpperCase()
  if (kind === 'tally') {
    const template = `{orvane.poll.percent.${choice}}% ({orvane.poll.count.${choice}})`
    const layer = wordsPart({ ...words, name: `Tally ${letter}`, content: '0%', paint: tally, template })
    return { ...layer, intent: 'result', componentChildRole: 'result' }
  }
  const name = `Answer ${letter}`
  const label = wordsPart({ ...words, name, content: name, paint: heading }).text
  const plate = platePart({ ...slot, name }, [paintFill(button)], buttonLook.cornerRadius, label)
  return { ...plate, shape: { ...plate.shape!, ...buttonLook }, intent: 'vote', action: voteAction(choice) }
}

export const buildPollChildLayer = (slot: ComponentSlot): Layer => ({
  ...partOf(slot),
  visible: !slot.hidden,
  constraints: { ...slot.constraints },
})

function slotKeyOf(child: Layer): string | undefined {
  const { action, componentChildRole: role } = child
  if (role === 'question' || role === 'countdown') return role
  if (isVoteButton(child)) return `option:${String(action?.options?.['choice'])}`
  if (role !== 'result') return undefined
  const choice = /\.poll\.(?:percent|count)\.(\w+)\}/.exec(bindingOf(child)?.template ?? '')?.[1]
  return pollOptionKeys.some((key) => key === choice) ? `tally:${choice}` : undefined
}

function matchComponentChildren(children: readonly Layer[]): Map<string, Layer> {
  const matched = new Map<string, Layer>()
  const waiting: Layer[] = []
  for (const child of children) {
    const key = slotKeyOf(child)
    if (key && !matched.has(key)) matched.set(key, child)
    else if (child.componentChildRole === 'result') waiting.push(child)
  }
  const free = pollOptionKeys.map((key) => `tally:${key}`).filter((key) => !matched.has(key))
  waiting.slice(0, free.length).forEach((child, index) => matched.set(free[index]!, child))
  return matched
}

function moveIntoSlot(child: Layer, slot: ComponentSlot, isNewLayout: boolean): Layer {
  const { x, y, width, height, fontSize, align, constraints, hidden } = slot
  const { pivotOverride: _pivot, ...kept } = child
  const moved: Layer = { ...kept, x, y, width, height, constraints: { ...constraints } }
  // Some layouts have no room for the tallies: they would lie on the answers.
  if (isNewLayout && child.componentChildRole === 'result') moved.visible = !hidden
  if (!child.text) return moved
  const { fittedFontSize: _fitted, ...text } = child.text
  return { ...moved, text: { ...text, fontSize, ...(isNewLayout && { align }) } }
}

/** A question in another box or layout. Parts that it has lost come back; what the user added moves along. */
export function relayoutComponentGroup(
  group: Layer,
  children: readonly Layer[],
  { x = group.x, y = group.y, width, height }: Size & { x?: number; y?: number },
  hints: LayoutHints = {},
): { group: Layer; children: Layer[]; layoutId: string } {
  const remembered = group.group?.componentLayout
  const layoutId = chooseComponentLayout({ width, height }, { ...hints, remembered })
  const matched = matchComponentChildren(children)
  const shown = pollOptionKeys.filter((key) => matched.get(`option:${key}`)?.visible !== false)
  const slots = questionSlots(layoutId, { width, height }, shown)
  const parts = slots.map((local) => {
    const [slot, child] = [{ ...local, x: local.x + x, y: local.y + y }, matched.get(local.key)]
    if (!child) return { ...buildPollChildLayer(slot), parentId: group.id }
    return moveIntoSlot(child, slot, layoutId !== remembered)
  })
  const placed = new Set(parts.map(({ id }) => id))
  const others = children
    .filter(({ id }) => !placed.has(id))
    .map((child) => ({ ...child, x: child.x + x - group.x, y: child.y + y - group.y }))
  return {
    group: { ...group, x, y, width, height, group: { ...group.group, componentLayout: layoutId } },
    children: [...parts, ...others].map((child, index) => ({ ...child, zIndex: index + 1 })),
    layoutId,
  }
}
