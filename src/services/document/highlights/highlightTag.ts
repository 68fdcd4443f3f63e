import { Mark, mergeAttributes } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import { Transform } from '@tiptap/pm/transform'
import { extractHighlights, type HighlightRun, type Range } from './highlightRuns.ts'
import { createHighlightId, highlightColor, highlightKeys, normalizeHighlightText } from './highlightTypes.ts'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    highlightTag: {
      setHighlightTag: (attributes: { type: string; hid?: string | null }) => ReturnType
      toggleHighlightTag: (attributes: { type: string }) => ReturnType
      unsetHighlightTag: () => ReturnType
    }
  }
}

/** What a transaction means for the slides, where it is more than typing. */
export type HighlightIntent =
  /** A step of a drag: the slides wait for its end. */
  | { kind: 'drag' }
  /** The slides follow at once. Highlights in `range` get slides even when they had none. */
  | { kind: 'settle'; range?: Range; role?: string }
const intentKey = 'highlightIntent'
export const withIntent = (tr: Transaction, intent: HighlightIntent): Transaction => tr.setMeta(intentKey, intent)
export const intentOf = (tr: Transaction): HighlightIntent | undefined =>
  tr.getMeta(intentKey) as HighlightIntent | undefined

/** A highlight that is widened or applied again keeps its id, and with it its slides. */
export function resolveHighlightId(state: EditorState, markName: string, range?: Range, type?: string): string {
  const { from, to } = range ?? state.selection
  let id: string | undefined
  state.doc.nodesBetween(from, to, (node) => {
    const { attrs } = (node.isText && node.marks.find((mark) => mark.type.name === markName)) || {}
    if (attrs?.['hid'] && (!type || attrs['type'] === type)) id ??= attrs['hid'] as string
  })
  return id ?? createHighlightId()
}

/** A pasted copy must not pass for the passage that it was copied from. */
const duplicateRepair = () =>
  new Plugin({
    key: new PluginKey('highlightTagDuplicateRepair'),
    appendTransaction(transactions, _before, state) {
      if (!transactions.some(({ docChanged }) => docChanged)) return null
      const { tr, schema } = state
      const seen = new Set<string>()
      for (const { id, from, to, type } of extractHighlights(state)) {
        if (!id) continue
        if (seen.has(id)) tr.addMark(from, to, schema.mark('highlightTag', { type, hid: createHighlightId() }))
        seen.add(id)
      }
      return tr.docChanged ? tr : null
    },
  })

const dataAttribute = (name: string, key: string, fallback: string | null) => ({
  default: fallback,
  parseHTML: (element: HTMLElement) => element.getAttribute(name) || fallback,
  renderHTML: (attributes: Record<string, unknown>) => {
    const value = attributes[key] || fallback
    return value ? { [name]: value } : {}
  },
})

export const highlightTag = Mark.create({
  name: 'highlightTag',
  // Outside bold and italic, so that a passage is one element and not a row of padded pieces.
  priority: 1100,
  keepOnSplit: false,
  addAttributes: () => ({
    type: dataAttribute('data-highlight-type', 'type', 'body'),
    hid: dataAttribute('data-highlight-id', 'hid', null),
    origin: dataAttribute('data-highlight-origin', 'origin', 'imported'),
  }),
  parseHTML: () => [{ tag: 'mark[data-highlight-type]', priority: 60 }],
  renderHTML({ mark, HTMLAttributes }) {
    const style = `background-color: ${highlightColor(mark.attrs['type'] as string)}; padding: 0 2px; border-radius: 2px;`
    return ['mark', mergeAttributes(HTMLAttributes, { class: 'highlight-tag', style }), 0]
  },
  addCommands() {
    return {
      setHighlightTag:
        ({ type, hid }) =>
        ({ state, tr, commands }) => {
          const { from, to } = state.selection
          withIntent(tr, { kind: 'settle', range: { from, to } })
          const id = hid ?? resolveHighlightId(state, this.name, undefined, type)
          return commands.setMark(this.name, { type, hid: id, origin: 'user' })
        },
      toggleHighlightTag:
        ({ type }) =>
        ({ editor, commands }) =>
          editor.isActive(this.name, { type }) ? commands.unsetHighlightTag() : commands.setHighlightTag({ type }),
      unsetHighlightTag:
        () =>
        ({ commands }) =>
          commands.unsetMark(this.name),
    }
  },
  addKeyboardShortcuts() {
    const toggle = (type: string) => () => this.editor.commands.toggleHighlightTag({ type })
    return Object.fromEntries(Object.entries(highlightKeys).map(([type, keys]) => [keys, toggle(type)]))
  },
  addProseMirrorPlugins: () => [duplicateRepair()],
})

/** For each run the saved one with its words; those that are left are paired in order, when they are as many. */
function pairRuns(runs: readonly HighlightRun[], saved: readonly HighlightRun[]): (HighlightRun | undefined)[] {
  const unused = [...saved]
  const pairs = runs.map(({ text }) => {
    const at = unused.findIndex((one) => normalizeHighlightText(one.text) === normalizeHighlightText(text))
    return at < 0 ? undefined : unused.splice(at, 1)[0]
  })
  const unpaired = pairs.filter((pair) => !pair).length
  // Highlights that were made here never came from outside.
  const edited = [unused, unused.filter(({ origin }) => origin === 'imported')].find(
    ({ length }) => length === unpaired,
  )
  return pairs.map((pair) => pair ?? edited?.shift())
}

/** After a text came in anew: its highlights get back their ids, and with those their slides. */
export function restoreImportedHighlightTypes(
  doc: Node,
  saved: readonly HighlightRun[],
  { namesTypes = false } = {},
): Node {
  const runs = extractHighlights({ doc }).filter(({ origin }) => origin === 'imported')
  const change = new Transform(doc)
  pairRuns(runs, saved).forEach((known, at) => {
    const run = runs[at]!
    const isSame = known && !namesTypes && normalizeHighlightText(known.text) === normalizeHighlightText(run.text)
    const attributes = {
      type: isSame ? known.type : run.type,
      hid: known?.id ?? run.id ?? createHighlightId(),
      origin: (known ?? run).origin,
    }
    change.addMark(run.from, run.to, doc.type.schema.mark('highlightTag', attributes))
  })
  return change.doc
}
