import { bidiLevels, hasRtlLetter, isRtlText } from '../../text/bidi.ts'

export interface TextItem {
  text: string
  /** Into the whole text. */
  start: number
  part: number
  level: number
}

/** Characters of these scripts must be shaped apart from others; all else goes by the shaper's common rules. */
const complexScripts = (
  'Arabic Hebrew Syriac Thaana Nko Devanagari Bengali Gurmukhi Gujarati Oriya Tamil Telugu Kannada Malayalam ' +
  'Sinhala Thai Lao Tibetan Myanmar Khmer Hangul Han Hiragana Katakana'
)
  .split(' ')
  .map((name) => new RegExp(`\\p{Script=${name}}`, 'u'))
const shared = /[\p{M}\p{Script=Common}\p{Script=Inherited}]/u
const sharedScript = -2

const scripts = new Map<string, number>()
function scriptOf(character: string): number {
  let script = scripts.get(character)
  if (script === undefined) {
    script = shared.test(character) ? sharedScript : complexScripts.findIndex((one) => one.test(character))
    scripts.set(character, script)
  }
  return script
}

/** What a text is cut into before shaping: stretches of one script, one direction and one font file. */
export function itemize(text: string, partOf: (codePoint: number) => number): TextItem[] {
  // Most text is plain Latin, which one file always holds whole.
  if (/^[\x20-\x7e]*$/.test(text)) return text ? [{ text, start: 0, part: Math.max(0, partOf(97)), level: 0 }] : []
  const characters = Array.from(text)
  const levels = hasRtlLetter(text) ? bidiLevels(characters, isRtlText(text)) : null
  const items: (TextItem & { script: number })[] = []
  let start = 0
  characters.forEach((character, index) => {
    const last = items.at(-1)
    const level = levels?.[index] ?? 0
    const own = scriptOf(character)
    const script = own === sharedScript ? (last?.script ?? own) : own
    const found = partOf(character.codePointAt(0)!)
    // A joiner or mark that no file holds must not tear its letters apart.
    const part = found === -1 ? (last?.part ?? 0) : found
    if (
      last &&
      last.part === part &&
      last.level === level &&
      (last.script === script || last.script === sharedScript)
    ) {
      last.text += character
      last.script = script
    } else items.push({ text: character, start, part, level, script })
    start += character.length
  })
  return items
}
