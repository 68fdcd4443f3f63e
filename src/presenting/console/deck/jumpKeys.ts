import type { PlayOrderEntry } from '../../../hooks/editorStore/consoleRecords.ts'

/** One pass of a verse, a chorus or the like. */
export interface GroupInstance {
  name: string
  firstSlideIndex: number
  lastSlideIndex: number
  /** Its group's own, else the first letter of its name. */
  hotKey: string | null
}
export type JumpAction = { type: 'jump'; slideIndex: number } | { type: 'clear' | 'pending' | 'none' }

const CLEAR_LETTER = 'X'

export function hotKeyOf({ name, hotKey: explicitHotKey }: { name: string; hotKey?: string }): string | null {
  const letter = /^[a-z]/i.exec(explicitHotKey || name)?.[0].toUpperCase() ?? CLEAR_LETTER
  return letter === CLEAR_LETTER ? null : letter
}

/** A chorus that follows itself is two: the second pass repeats its slides. */
export function groupInstancesOf(
  order: readonly PlayOrderEntry[],
  findGroup: (groupId: string) => { name: string } | null,
): GroupInstance[] {
  const instances: GroupInstance[] = []
  for (const [index, { id, name: slideName, groupId }] of order.entries()) {
    if (!groupId) continue
    const name = slideName.replace(/ \(\d+\/\d+\)$/, '').trim() || (findGroup(groupId)?.name ?? '')
    const last = instances.at(-1)
    const run = last?.lastSlideIndex === index - 1 ? order.slice(last.firstSlideIndex, index) : []
    const isSame = run[0]?.groupId === groupId && last!.name.toLowerCase() === name.toLowerCase()
    const hotKey = hotKeyOf(findGroup(groupId) ?? { name })
    if (isSame && !run.some((entry) => entry.id === id)) last!.lastSlideIndex = index
    else instances.push({ name, firstSlideIndex: index, lastSlideIndex: index, hotKey })
  }
  return instances
}

export interface JumpDeck {
  instances: readonly GroupInstance[]
  currentIndex: number
  slideCount: number
}
/** A number and Enter goes to that slide; a letter to the next part that begins with it. */
export function decideJumpKey(key: string, buffer: string, deck: JumpDeck): { action: JumpAction; buffer: string } {
  if (/^\d$/.test(key)) return { action: { type: 'pending' }, buffer: buffer + key }
  const letter = key.toUpperCase()
  if (letter === CLEAR_LETTER) return { action: { type: 'clear' }, buffer: '' }
  const starts = deck.instances.filter(({ hotKey }) => hotKey === letter).map(({ firstSlideIndex }) => firstSlideIndex)
  const byLetter = starts.find((start) => start > deck.currentIndex) ?? starts[0] ?? -1
  const slideIndex = key === 'Enter' ? Number(buffer) - 1 : byLetter
  const isThere = slideIndex >= 0 && slideIndex < deck.slideCount
  return { action: isThere ? { type: 'jump', slideIndex } : { type: 'none' }, buffer: '' }
}
