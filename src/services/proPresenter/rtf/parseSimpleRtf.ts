import { white, type Rgb } from '../colors.ts'

/** The text with one style: the last that was set. */
export interface ParsedRtfText {
  text: string
  fontFamily: string
  fontSize: number
  bold: boolean
  italic: boolean
  color: Rgb
  alignment: 'left' | 'center' | 'right'
}

const defaults = { fontFamily: 'Helvetica', fontSize: 36, bold: false, italic: false, alignment: 'center' } as const
/** A run of bytes, a control word with its number, a control symbol, or one character. */
const token = /((?:\\'[\da-f]{2})+)|\\([a-z]+)(-?\d+)? ?|\\(\r\n|[^]|$)|([^])/giu
const unseenGroup = /^\\(fonttbl|colortbl|\*\\)/
const symbols: Record<string, string> = { '\\': '\\', '{': '{', '}': '}', '~': '\u00a0', _: '\u2011' }
const wordTexts: Record<string, string> = {
  par: '\n',
  line: '\n',
  tab: '\t',
  lquote: '‘',
  rquote: '’',
  ldblquote: '“',
  rdblquote: '”',
  endash: '–',
  emdash: '—',
  bullet: '•',
}
const alignments: Record<string, ParsedRtfText['alignment']> = { ql: 'left', qc: 'center', qr: 'right' }
/** Bytes 128 to 159 of Windows-1252; the others are those of Unicode. */
const codePage = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'

/** In which letters are written as bytes, by the character set of their font. */
const encodings: Record<number, string> = {
  128: 'shift_jis',
  129: 'euc-kr',
  134: 'gbk',
  136: 'big5',
  161: 'windows-1253',
  162: 'windows-1254',
  163: 'windows-1258',
  177: 'windows-1255',
  178: 'windows-1256',
  186: 'windows-1257',
  204: 'windows-1251',
  222: 'windows-874',
  238: 'windows-1250',
}

const bytesOfRun = (run: string) => Uint8Array.from(run.split("\\'").slice(1), (digits) => parseInt(digits, 16))
function decodeByteRun(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return Array.from(bytes, (byte) => codePage[byte - 128] ?? String.fromCharCode(byte)).join('')
  }
}

function groupOf(rtf: string, name: string): string {
  const start = rtf.indexOf(`{\\${name}`)
  let depth = 0
  for (let at = start; start >= 0 && at < rtf.length; at++) {
    depth += Number(rtf[at] === '{') - Number(rtf[at] === '}')
    if (!depth) return rtf.slice(start, at)
  }
  return ''
}

interface RtfFont {
  family: string
  /** Undefined for one with western letters. */
  encoding: string | undefined
}
export function readFontTable(rtf: string): Map<number, RtfFont> {
  const table = groupOf(rtf, 'fonttbl').replace(/\{\\\*[^{}]*\}/g, '')
  const entries = table.matchAll(/\\f(\d+)(?:\s*\\[a-z]+-?\d*)*\s*([^;\\{}]+)/g)
  return new Map(
    Array.from(entries, ([entry, number, family]) => {
      const encoding = encodings[Number(/\\fcharset(\d+)/.exec(entry)?.[1])]
      return [Number(number), { family: family!.trim(), encoding }]
    }),
  )
}

const readColorTable = (rtf: string): Rgb[] =>
  Array.from(groupOf(rtf, 'colortbl').matchAll(/\\red(\d+)\s*\\green(\d+)\s*\\blue(\d+)/g), ([, r, g, b]) => ({
    r: Number(r),
    g: Number(g),
    b: Number(b),
  }))

/** A stretch of the source, and the letters that it gives. */
export interface RtfPiece {
  start: number
  end: number
  from: number
  to: number
  /** How many characters follow a Unicode escape here for readers that know none. */
  fallbackCount: number
}

export class RtfScan {
  text = ''
  pieces: RtfPiece[] = []
  fontNumber = 0
  colorNumber = 0
  style: Pick<ParsedRtfText, 'fontSize' | 'bold' | 'italic' | 'alignment'> = { ...defaults }
  private depth = 0
  private skipDepth = 0
  private fallbackCount = 1
  /** What follows a Unicode escape for readers that know none. */
  private fallbackLeft = 0
  /** The first byte of a letter whose second one is written as a plain character. */
  private halfLetter: number | undefined
  private readonly fonts: ReadonlyMap<number, RtfFont>

  constructor(rtf: string, fonts: ReadonlyMap<number, RtfFont>) {
    this.fonts = fonts
    for (const { 0: source, 1: bytes, 2: word, 3: number, 4: symbol, 5: character, index } of rtf.matchAll(token)) {
      const from = this.text.length
      const fallbackLeft = this.fallbackLeft
      this.fallbackLeft = 0
      const halfLetter = this.halfLetter
      this.halfLetter = undefined
      if (character === '{' || character === '}') this.nest(character, rtf.slice(index + 1, index + 12))
      else if (this.skipDepth) continue
      else if (bytes) this.readBytes(bytesOfRun(bytes.slice(4 * fallbackLeft)))
      else if (word) this.obey(word, number === undefined ? undefined : Number(number))
      else if (halfLetter !== undefined && /^[@-~]$/.test(symbol ?? character ?? ''))
        this.readBytes(Uint8Array.of(halfLetter, (symbol ?? character)!.charCodeAt(0)))
      else if (symbol !== undefined) this.text += /[\r\n]/.test(symbol) ? '\n' : (symbols[symbol] ?? '')
      else if (fallbackLeft) this.fallbackLeft = fallbackLeft - 1
      else if (this.depth > 0 && character !== '\n' && character !== '\r') this.text += character
      const belongsToLast = (fallbackLeft > 0 || halfLetter !== undefined) && !word && !/[{}]/.test(character ?? '')
      if (!this.skipDepth) this.note(index, index + source.length, from, belongsToLast)
    }
  }

  private note(start: number, end: number, from: number, belongsToLast: boolean): void {
    const last = this.pieces.at(-1)
    if (belongsToLast && last) Object.assign(last, { end, to: this.text.length })
    else if (this.text.length > from || this.halfLetter !== undefined)
      this.pieces.push({ start, end, from, to: this.text.length, fallbackCount: this.fallbackCount })
  }

  private readBytes(bytes: Uint8Array): void {
    const encoding = this.fonts.get(this.fontNumber)?.encoding
    if (!encoding) {
      this.text += decodeByteRun(bytes)
      return
    }
    const decoder = new TextDecoder(encoding)
    this.text += decoder.decode(bytes, { stream: true })
    if (decoder.decode()) this.halfLetter = bytes.at(-1)
  }

  private nest(brace: '{' | '}', following: string): void {
    const step = brace === '{' ? 1 : -1
    this.depth += step
    if (this.skipDepth || (step > 0 && unseenGroup.test(following))) this.skipDepth += step
  }

  private obey(word: string, number: number | undefined): void {
    if (Object.hasOwn(wordTexts, word)) this.text += wordTexts[word]
    else if (Object.hasOwn(alignments, word)) this.style.alignment = alignments[word]!
    else if (word === 'b') this.style.bold = number !== 0
    else if (word === 'i') this.style.italic = number !== 0
    else if (number === undefined) return
    else if (word === 'f') this.fontNumber = number
    else if (word === 'cf') this.colorNumber = number
    else if (word === 'fs' && number > 0) this.style.fontSize = number / 2
    else if (word === 'uc') this.fallbackCount = Math.max(0, number)
    else if (word === 'u') {
      this.text += number === 0x2028 ? '\n' : String.fromCharCode(number)
      this.fallbackLeft = this.fallbackCount
    }
  }
}

/** Never fails: what it doesn't know is passed over, and what is no RTF is plain text. */
export function parseSimpleRtf(bytes: Uint8Array): ParsedRtfText {
  const rtf = new TextDecoder().decode(bytes)
  if (!rtf.startsWith('{\\rtf')) return { ...defaults, text: rtf, color: white }
  const fonts = readFontTable(rtf)
  const { text, style, fontNumber, colorNumber } = new RtfScan(rtf, fonts)
  const colors = readColorTable(rtf)
  return {
    ...style,
    text: text.trim(),
    fontFamily: fonts.get(fontNumber)?.family ?? defaults.fontFamily,
    color: colors[colorNumber - 1] ?? colors[0] ?? white,
  }
}

/** The first that letters have, its width as a percentage of their size. */
export function outlineInRtf(bytes: Uint8Array): { color: Rgb; width: number } | undefined {
  const rtf = new TextDecoder().decode(bytes)
  const width = Math.abs(Number(/\\strokewidth(-?\d+)/.exec(rtf)?.[1] ?? 0)) / 20
  const color = readColorTable(rtf)[Number(/\\strokec(\d+)/.exec(rtf)?.[1] ?? 0) - 1]
  return width ? { color: color ?? { r: 0, g: 0, b: 0 }, width } : undefined
}

/** Blanks and empty lines that stand before the text. Places of chords are counted with them. */
export function blanksBeforeText(bytes: Uint8Array): number {
  const rtf = new TextDecoder().decode(bytes)
  if (!rtf.startsWith('{\\rtf')) return 0
  const { text } = new RtfScan(rtf, readFontTable(rtf))
  return text.length - text.trimStart().length
}
