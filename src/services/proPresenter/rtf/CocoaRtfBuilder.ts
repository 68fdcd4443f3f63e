import type { ListStyle } from '../../../text/listsAndCase.ts'
import type { Rgb } from '../colors.ts'

/** A run of text in one style. */
export interface RtfSegment extends Rgb {
  text: string
  fontFamily: string
  /** Points. */
  fontSize?: number | undefined
  bold: boolean
  italic: boolean
  underline?: boolean | undefined
  strikethrough?: boolean | undefined
}
export interface RtfParagraph {
  /** For segments without a size of their own. */
  fontSize?: number | undefined
  alignment?: string | undefined
  /** Points. */
  spaceAfter?: number | undefined
  /** A multiple of the font's own line height. */
  lineHeightMultiple?: number | undefined
  letterSpacing?: number | undefined
  /** Its width is a percentage of the font size. */
  outline?: { color: Rgb; width: number } | undefined
}
export type SimpleRtfStyle = Partial<Omit<RtfSegment, 'text'>> & RtfParagraph

const escapes: Record<string, string> = { '\\': '\\\\', '{': '\\{', '}': '\\}', '\n': '\\\n', '\r': '', '\t': '\\tab ' }

/** No letter is written as a byte of the code page: two in a row, as in "Ã©", would be read back as one of UTF-8. */
const escapeRtfText = (text: string): string =>
  text.replace(/[\\{}]|[^ -~]/g, (unit) => escapes[unit] ?? `\\uc0\\u${(unit.charCodeAt(0) << 16) >> 16} `)

const buildRtfHeader = () => '{\\rtf1\\ansi\\ansicpg1252\\cocoartf2820\n\\cocoatextscaling0\\cocoaplatform0'
const alignCodes: Record<string, string> = { center: '\\qc', right: '\\qr', justify: '\\qj' }
const alignCode = (alignment = 'left') => alignCodes[alignment.toLowerCase()] ?? '\\ql'
const twips = (points: number) => Math.round(points * 20)
const spaceAfterCode = (points = 0) => (points > 0 ? `\\sa${twips(points)}` : '')
const expanded = (channel: number) => `\\c${Math.round((channel / 255) * 100_000)}`

function paragraphOpener({ spaceAfter, alignment, lineHeightMultiple = 1 }: RtfParagraph, listCodes = ''): string {
  const lineHeight = lineHeightMultiple === 1 ? '' : `\\sl${Math.round(240 * lineHeightMultiple)}\\slmult1`
  const direction = `\\pardirnatural${listCodes}${alignCode(alignment)}`
  return `\\pard\\pardeftab1680${lineHeight}${spaceAfterCode(spaceAfter)}${direction}\\partightenfactor0\n`
}

const listTables = (isBullet: boolean) =>
  [
    '{\\*\\listtable{\\list\\listtemplateid1\\listhybrid',
    `{\\listlevel\\levelnfc${isBullet ? 23 : 0}\\leveljc0\\levelfollow0\\levelstartat1`,
    `\\leveltext${isBullet ? '\\uc0\\u8226 ' : "\\'02\\'00."};\\levelindent0`,
    `{\\levelnumbers${isBullet ? '' : "\\'01"};}}`,
    '\\listid1}}',
    '{\\*\\listoverridetable{\\listoverride\\listid1\\listoverridecount0\\ls1}}\n',
  ].join('\n')

const plainStyle = { fontFamily: 'Helvetica', r: 255, g: 255, b: 255, bold: false, italic: false }

/** Writes RTF as the text views of macOS do, which is what ProPresenter reads. */
export class CocoaRtfBuilder {
  private fonts: string[] = []
  private colors: Rgb[] = []

  generateRtfForSegments(segments: readonly RtfSegment[], paragraph: RtfParagraph = {}): string {
    this.reset()
    const content = segments.map((segment) => this.buildSegmentContent(segment, paragraph)).join('')
    return this.buildDocument('', paragraphOpener(paragraph) + content)
  }

  generateSimpleRtf(text: string, style: SimpleRtfStyle = {}): string {
    return this.generateRtfForSegments([{ ...plainStyle, ...style, text }], style)
  }

  generateBulletRtf(
    lines: readonly string[],
    style: SimpleRtfStyle = {},
    list: ListStyle = { type: 'bullet' },
  ): string {
    this.reset()
    const isBullet = list.type === 'bullet'
    const items = lines.map((text, at) => {
      const marker = `{\\listtext\\t${isBullet ? '\\uc0\\u8226 ' : `${at + 1}.`}\\t}`
      const content = this.buildSegmentContent({ ...plainStyle, ...style, text }, style)
      return paragraphOpener(style, '\\ls1\\ilvl0') + marker + content
    })
    return this.buildDocument(listTables(isBullet), items.join('\\\n'))
  }

  private reset(): void {
    this.fonts = []
    this.colors = []
  }

  private addFont(family: string): number {
    if (!this.fonts.includes(family)) this.fonts.push(family)
    return this.fonts.indexOf(family)
  }

  /** Entry 0 is the automatic colour, and 1 is white. */
  private addColor({ r, g, b }: Rgb): number {
    const at = this.colors.findIndex((color) => color.r === r && color.g === g && color.b === b)
    return (at < 0 ? this.colors.push({ r, g, b }) - 1 : at) + 2
  }

  private buildFontTable(): string {
    const entries = this.fonts.map((family, at) => `\\f${at}\\fnil\\fcharset0 ${family.replace(/[\\{};]/g, '')};`)
    return `{\\fonttbl${entries.join('')}}`
  }

  private buildColorTable(): string {
    const entries = this.colors.map(({ r, g, b }) => `\\red${r}\\green${g}\\blue${b};`)
    return `{\\colortbl;\\red255\\green255\\blue255;${entries.join('')}}`
  }

  private buildExpandedColorTable(): string {
    const entries = this.colors.map(({ r, g, b }) =>
      r === g && g === b ? `\\csgray${expanded(r)};` : `\\cssrgb${[r, g, b].map(expanded).join('')};`,
    )
    return `{\\*\\expandedcolortbl;;${entries.join('')}}`
  }

  private buildDocument(lists: string, body: string): string {
    const tables = [this.buildFontTable(), this.buildColorTable(), this.buildExpandedColorTable()].join('\n')
    return `${buildRtfHeader()}${tables}\n${lists}\\deftab1680\n${body}}`
  }

  private buildSegmentContent(segment: RtfSegment, { fontSize = 24, letterSpacing, outline }: RtfParagraph): string {
    const codes = [
      `f${this.addFont(segment.fontFamily)}`,
      segment.bold ? 'b' : 'b0',
      segment.italic ? 'i' : 'i0',
      segment.underline ? 'ul' : 'ulnone',
      segment.strikethrough ? 'strike' : 'strike0',
      `fs${Math.round((segment.fontSize ?? fontSize) * 2)}`,
      `cf${this.addColor(segment)}`,
      ...(letterSpacing ? ['kerning1', `expndtw${twips(letterSpacing)}`] : []),
      // A negative width means that the letters are filled too.
      ...(outline ? [`strokewidth${-twips(outline.width)}`, `strokec${this.addColor(outline.color)}`] : []),
      'up0',
      'CocoaLigature0',
    ]
    return `\\${codes.join('\\')} ${escapeRtfText(segment.text)}`
  }
}
