import type { Node } from '@tiptap/pm/model'
import { applyStyleToRange, buildStructuredText } from '../../../text/structuredText.ts'
import { setTextValueLanguage } from '../../../text/textLanguages.ts'
import type { StructuredText, TextStyle, TextValue } from '../../../text/textValue.ts'
import { primaryFontFamily } from '../editor/documentFonts.ts'

/** A stretch of text in one style. */
export interface RichTextRun {
  text: string
  /** In the document. */
  pos: number
  style?: TextStyle
  isListItem?: true
}

/** Sizes and colours are those of a page, and would be wrong on a slide. */
function styleOf({ marks }: Node): TextStyle | undefined {
  const has = (name: string) => marks.some(({ type }) => type.name === name)
  const family: unknown = marks.find(({ type }) => type.name === 'textStyle')?.attrs['fontFamily']
  const fontFamily = typeof family === 'string' && primaryFontFamily(family)
  const textDecoration = { ...(has('underline') && { underline: true }), ...(has('strike') && { strikethrough: true }) }
  const style = {
    ...(has('bold') && { fontWeight: 700 }),
    ...(has('italic') && { fontStyle: 'italic' }),
    ...(fontFamily && { fontFamily }),
    ...(Object.keys(textDecoration).length > 0 && { textDecoration }),
  }
  return Object.keys(style).length ? style : undefined
}

export function extractRichTextRuns(doc: Node, from: number, to: number): RichTextRun[] {
  const runs: RichTextRun[] = []
  let listEnd = 0
  doc.nodesBetween(from, to, (node, pos) => {
    if (node.type.name.endsWith('List')) listEnd = Math.max(listEnd, pos + node.nodeSize)
    if ((node.isTextblock && runs.length) || node.type.name === 'hardBreak') runs.push({ text: '\n', pos })
    if (!node.isText) return
    const start = Math.max(from, pos)
    const [text, style] = [node.text!.slice(start - pos, to - pos), styleOf(node)]
    if (text) runs.push({ text, pos: start, ...(style && { style }), ...(pos < listEnd && { isListItem: true }) })
  })
  return runs
}

export const textOfRuns = (runs: readonly RichTextRun[]): string => runs.map(({ text }) => text).join('')

/** By offsets into their text. */
export function sliceRuns(runs: readonly RichTextRun[], start: number, end: number): RichTextRun[] {
  let offset = 0
  return runs.flatMap((run) => {
    const skipped = Math.max(0, start - offset)
    const text = run.text.slice(skipped, Math.max(0, end - offset))
    offset += run.text.length
    return text ? [{ ...run, text, pos: run.pos + skipped }] : []
  })
}
export function trimRuns(runs: readonly RichTextRun[]): RichTextRun[] {
  const text = textOfRuns(runs)
  return sliceRuns(runs, text.length - text.trimStart().length, text.trimEnd().length)
}

/** Undefined for text without styles. */
export function runsToStructuredText(runs: readonly RichTextRun[]): StructuredText | undefined {
  if (!runs.some(({ style }) => style)) return undefined
  let [structured, start] = [buildStructuredText(textOfRuns(runs)), 0]
  for (const { text, style } of runs) {
    if (style) structured = applyStyleToRange(structured, { start, end: start + text.length }, style)
    start += text.length
  }
  return structured
}

interface TextBefore {
  content: TextValue
  activeLanguage: string
  primaryLanguage: string
  existingStructured?: StructuredText
}
/** What a text layer takes of the runs. A translation is kept from then on, and leaves the styles of the first language. */
export function runsToTextContent(
  runs: readonly RichTextRun[],
  { content, activeLanguage, primaryLanguage, existingStructured }: TextBefore,
): { content: TextValue; structuredText: StructuredText } {
  const typed = textOfRuns(runs)
  const structuredText = runsToStructuredText(runs) ?? buildStructuredText(typed)
  if (typeof content === 'string' || !('literal' in content)) return { content: typed, structuredText }
  const isTranslation = activeLanguage !== primaryLanguage
  const language = activeLanguage || primaryLanguage || 'en'
  const options = { primaryLanguage, ...(isTranslation && { lock: true }) }
  return {
    content: setTextValueLanguage(content, language, typed, options)!,
    structuredText: (isTranslation && existingStructured) || structuredText,
  }
}
