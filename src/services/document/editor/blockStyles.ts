import type { Editor } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'

export const blockStyles = [
  { value: 'heading', label: 'Heading', level: 1 },
  { value: 'subheading', label: 'Subheading', level: 2 },
  { value: 'heading3', label: 'Heading 3', level: 3 },
  { value: 'body', label: 'Body' },
  { value: 'quote', label: 'Quote' },
  { value: 'bulletList', label: 'Bulleted list' },
  { value: 'orderedList', label: 'Numbered list' },
  { value: 'taskList', label: 'Task list' },
  { value: 'codeBlock', label: 'Code block' },
  { value: 'divider', label: 'Divider' },
] as const
export type BlockStyle = (typeof blockStyles)[number]['value']

export function activeBlockStyle(editor: Editor): BlockStyle {
  if (editor.isActive('heading', { level: 1 })) return 'heading'
  if (editor.isActive('heading', { level: 2 })) return 'subheading'
  if (editor.isActive('heading')) return 'heading3'
  const list = (['taskList', 'bulletList', 'orderedList'] as const).find((name) => editor.isActive(name))
  if (list) return list
  if (editor.isActive('blockquote')) return 'quote'
  return editor.isActive('codeBlock') ? 'codeBlock' : 'body'
}

/** So that of a paragraph with several lines only those that are selected take a style. */
function splitAtHardBreaks({ state, view }: Editor): void {
  const { from, to } = state.selection
  const breaks: number[] = []
  state.doc.nodesBetween(from, to, (block, start) => {
    if (!block.isTextblock) return true
    block.forEach(({ type }, offset) => type.name === 'hardBreak' && breaks.push(start + 1 + offset))
    return false
  })
  const taken = [
    breaks.findLast((pos) => pos + 1 <= from),
    ...breaks.filter((pos) => pos < to && pos + 1 > from),
    breaks.find((pos) => pos >= to),
  ].filter((pos) => pos !== undefined)
  if (!taken.length) return
  const { tr } = state
  for (const pos of taken.toReversed()) tr.delete(pos, pos + 1).split(pos)
  // A bare cursor stays on its line, at whichever end of it.
  const side = from === to && breaks.includes(from) ? -1 : 1
  const start = tr.mapping.map(from, side)
  view.dispatch(tr.setSelection(TextSelection.create(tr.doc, start, from === to ? start : tr.mapping.map(to, -1))))
}

const deepestNesting = 8
function liftOutOfLists(editor: Editor): void {
  for (let depth = 0; depth < deepestNesting; depth++) {
    if (editor.isActive('taskList')) editor.commands.liftListItem('taskItem')
    else if (editor.isActive('bulletList') || editor.isActive('orderedList')) editor.commands.liftListItem('listItem')
    else if (editor.isActive('blockquote')) editor.commands.lift('blockquote')
    else return
  }
}

export function applyBlockStyle(editor: Editor, value: BlockStyle): void {
  editor.commands.focus()
  if (value === 'divider') return void editor.commands.setHorizontalRule()
  if (value === activeBlockStyle(editor)) return
  splitAtHardBreaks(editor)
  liftOutOfLists(editor)
  const style = blockStyles.find((one) => one.value === value)!
  if ('level' in style) editor.commands.setHeading({ level: style.level })
  else editor.commands.setParagraph()
  if (value === 'quote') editor.commands.setBlockquote()
  if (value === 'bulletList') editor.commands.toggleBulletList()
  if (value === 'orderedList') editor.commands.toggleOrderedList()
  if (value === 'taskList') editor.commands.toggleTaskList()
  if (value === 'codeBlock') editor.commands.setCodeBlock()
}

const numberOr = (value: unknown, fallback: number) => Number.parseFloat(String(value)) || fallback
export function readToolbarFormatState(editor: Editor) {
  const { fontFamily, fontSize } = editor.getAttributes('textStyle') as Record<string, string | undefined>
  const lineHeight: unknown =
    editor.getAttributes('paragraph')['lineHeight'] ?? editor.getAttributes('heading')['lineHeight']
  return {
    isBold: editor.isActive('bold'),
    isItalic: editor.isActive('italic'),
    isUnderline: editor.isActive('underline'),
    textAlign: ['center', 'right', 'justify'].find((textAlign) => editor.isActive({ textAlign })) ?? 'left',
    fontFamily: fontFamily || 'Inter',
    fontSize: numberOr(fontSize, 16),
    lineHeight: numberOr(lineHeight, 1.5),
    isBulletList: editor.isActive('bulletList'),
    isOrderedList: editor.isActive('orderedList'),
  }
}
