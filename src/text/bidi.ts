const rtlLetter = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u
const letter = /\p{L}/u
const digit = /\p{Nd}/u
const mark = /\p{M}/u

export const hasRtlLetter = (text: string): boolean => rtlLetter.test(text)

/** Whether the first letter is read from right to left. */
export function isRtlText(text: string): boolean {
  for (const character of text) if (letter.test(character)) return rtlLetter.test(character)
  return false
}

type Kind = 'L' | 'R' | 'number' | 'neutral' | 'mark'
function kindOf(character: string): Kind {
  if (mark.test(character)) return 'mark'
  if (digit.test(character)) return 'number'
  if (!letter.test(character)) return 'neutral'
  return rtlLetter.test(character) ? 'R' : 'L'
}

/** Numbers and spaces take sides with the letters around them; what lies between two sides goes with the line. */
function settle(kinds: Kind[], base: 'L' | 'R'): ('L' | 'R' | 'number')[] {
  let strong = base
  const settled = kinds.map((kind) => {
    if (kind === 'L' || kind === 'R') strong = kind
    return kind === 'number' && strong === 'L' ? 'L' : kind
  })
  const side = (kind: Kind) => (kind === 'number' ? 'R' : kind)
  for (let at = 0; at < settled.length; at++) {
    if (settled[at] === 'mark') settled[at] = at ? settled[at - 1]! : base
    if (settled[at] !== 'neutral') continue
    let end = at
    while (settled[end] === 'neutral' || settled[end] === 'mark') end++
    const before = at ? side(settled[at - 1]!) : base
    const after = end < settled.length ? side(settled[end]!) : base
    settled.fill(before === after ? before : base, at, end)
  }
  return settled as ('L' | 'R' | 'number')[]
}

/** Nesting of directions by character (code point): even levels read to the right, odd ones to the left. */
export function bidiLevels(characters: readonly string[], baseRtl: boolean): number[] {
  return settle(characters.map(kindOf), baseRtl ? 'R' : 'L').map((kind) =>
    kind === 'R' ? 1 : kind === 'number' || baseRtl ? 2 : 0,
  )
}

/** Reading order to the order on the line. */
export function visualOrder<T extends { level: number }>(items: readonly T[]): T[] {
  const ordered = items.slice()
  for (let level = Math.max(0, ...items.map((item) => item.level)); level > 0; level--)
    for (let at = 0; at < ordered.length; at++) {
      let end = at
      while (end < ordered.length && ordered[end]!.level >= level) end++
      if (end > at) ordered.splice(at, end - at, ...ordered.slice(at, end).toReversed())
      at = end
    }
  return ordered
}
