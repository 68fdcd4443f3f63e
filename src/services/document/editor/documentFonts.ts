import { isBuiltInFontFamily } from '../../fonts/systemFonts.ts'
import type { RichTextNode } from '../../../model/records.ts'

type TextMark = NonNullable<RichTextNode['marks']>[number]
const genericFamily =
  /^(serif|sans-serif|monospace|cursive|fantasy|system-ui|ui-(sans-serif|serif|monospace|rounded)|emoji|math|fangsong|-apple-system|blinkmacsystemfont)$/i

export const primaryFontFamily = (list: string): string | undefined =>
  list
    .split(',')
    .map((family) => family.trim().replace(/^["']|["']$/g, ''))
    .find((family) => family && !genericFamily.test(family))

const familyOf = ({ type, attrs }: TextMark) =>
  type === 'textStyle' && typeof attrs?.['fontFamily'] === 'string' ? primaryFontFamily(attrs['fontFamily']) : undefined
const usedFamilies = ({ marks = [], content = [] }: RichTextNode): string[] => [
  ...marks.flatMap((mark) => familyOf(mark) ?? []),
  ...content.flatMap(usedFamilies),
]

export const documentFontFamilies = (content: RichTextNode): string[] =>
  [...new Set(usedFamilies(content))]
    .filter((family) => !isBuiltInFontFamily(family))
    .toSorted((a, b) => a.localeCompare(b))
export const countFontFamilyUses = (content: RichTextNode, family: string): number =>
  usedFamilies(content).filter((used) => used === family).length

export function replaceDocumentFont(node: RichTextNode, from: string, to: string): RichTextNode {
  if (!countFontFamilyUses(node, from)) return node
  const replace = (mark: TextMark) =>
    familyOf(mark) === from ? { ...mark, attrs: { ...mark.attrs, fontFamily: to } } : mark
  return {
    ...node,
    ...(node.marks && { marks: node.marks.map(replace) }),
    ...(node.content && { content: node.content.map((child) => replaceDocumentFont(child, from, to)) }),
  }
}
