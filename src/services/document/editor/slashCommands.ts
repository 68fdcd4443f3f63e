import { Extension, type Editor } from '@tiptap/core'
import { Plugin, PluginKey, type EditorState } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import type { Range } from '../highlights/highlightRuns.ts'

export type Surface = 'prose' | 'song'
export interface SlashCommand {
  id: 'scripture' | 'photo' | 'video' | 'website' | 'slideBreak' | 'sectionLabel' | 'chord'
  label: string
  description: string
  argHint?: string
}
const commandsBySurface: Record<Surface, SlashCommand[]> = {
  prose: [
    { id: 'scripture', label: 'Scripture', description: 'Look up a passage', argHint: 'John 3:16' },
    { id: 'photo', label: 'Photo', description: 'A picture from this computer' },
    { id: 'video', label: 'Video', description: 'From this computer or a link', argHint: 'church.example/clip.mp4' },
    { id: 'website', label: 'Website', description: 'A screenshot of a page', argHint: 'church.example' },
    { id: 'slideBreak', label: 'Slide break', description: 'Start a new slide inside a highlight' },
  ],
  song: [
    { id: 'chord', label: 'Chord', description: 'A chord above the cursor' },
    { id: 'slideBreak', label: 'Slide break', description: 'Start a new slide here' },
    { id: 'sectionLabel', label: 'Section', description: 'Start a verse, chorus or bridge' },
  ],
}
export const commandsFor = (surface: Surface): readonly SlashCommand[] => commandsBySurface[surface]

export interface SlashQuery {
  items: readonly SlashCommand[]
  arg: string
  hasArg: boolean
}
export function filterSlashCommands(query: string, surface: Surface): SlashQuery {
  const [, name = '', space, arg = ''] = /^(\S*)(\s)?(.*)$/s.exec(query) ?? []
  const begins = (label: string, typed: string) => ` ${label.toLowerCase()}`.includes(` ${typed.toLowerCase()}`)
  // A slash between spaces is punctuation.
  const takesArgument = ({ argHint, label }: SlashCommand) => argHint && name && begins(label, name)
  const isMatch = (one: SlashCommand) => (space && !name ? false : begins(one.label, query) || takesArgument(one))
  return { items: commandsBySurface[surface].filter(isMatch), arg: arg.trim(), hasArg: Boolean(space) }
}

export interface SlashMenuState extends SlashQuery, Range {
  selected: number
}
const slashKey = new PluginKey<SlashMenuState | null>('slashCommands')
export const slashMenuOf = (state: EditorState): SlashMenuState | null => slashKey.getState(state) ?? null
export function selectSlashRow({ view }: Editor, selected: number): void {
  view.dispatch(view.state.tr.setMeta(slashKey, { ...slashMenuOf(view.state), selected }))
}

function findQuery({ selection }: EditorState, surface: Surface): (SlashQuery & Range) | null {
  const { $from, empty } = selection
  if (!empty || !$from.parent.isTextblock || $from.parent.type.spec.code) return null
  const typed = $from.parent.textBetween(0, $from.parentOffset, undefined, '\n')
  const slash = [...typed.matchAll(/(?<=^|\s)\//g)].at(-1)
  const query = slash && filterSlashCommands(typed.slice(slash.index + 1), surface)
  return query?.items.length ? { ...query, from: $from.start() + slash!.index, to: $from.pos } : null
}

export type RunSlashCommand = (id: SlashCommand['id'], argument: string) => void
export function runSlashRow(editor: Editor, index: number, run: RunSlashCommand): void {
  const { items, arg, from, to } = slashMenuOf(editor.state)!
  editor.commands.deleteRange({ from, to })
  run((items[index] ?? items[0]!).id, arg)
}

function takeKey(editor: Editor, key: string, run: RunSlashCommand): boolean {
  const menu = slashMenuOf(editor.state)
  if (!menu) return false
  const step = { ArrowDown: 1, ArrowUp: -1 }[key]
  if (step) selectSlashRow(editor, (menu.selected + step + menu.items.length) % menu.items.length)
  else if (key === 'Enter' || key === 'Tab') runSlashRow(editor, menu.selected, run)
  else if (key === 'Escape') editor.view.dispatch(editor.state.tr.setMeta(slashKey, null))
  else return false
  return true
}

export const slashCommands = (surface: Surface, onRun: RunSlashCommand): Extension =>
  Extension.create({
    name: 'slashCommands',
    // Before Enter makes a new line.
    priority: 2000,
    addProseMirrorPlugins() {
      const plugin = new Plugin<SlashMenuState | null>({
        key: slashKey,
        state: {
          init: () => null,
          apply(tr, open, _before, state) {
            const told = tr.getMeta(slashKey) as SlashMenuState | null | undefined
            if (told !== undefined) return told
            const query = findQuery(state, surface)
            // Only a slash that is just typed opens it: one that was dismissed, or stands in the text, stays text.
            if (!query || (!open && !(tr.docChanged && query.to - query.from === 1))) return null
            const isSameList = open?.items.map(({ id }) => id).join() === query.items.map(({ id }) => id).join()
            return { ...query, selected: isSameList ? open.selected : 0 }
          },
        },
        props: {
          handleKeyDown: (_view, { key }) => takeKey(this.editor, key, onRun),
          decorations(state) {
            const menu = slashMenuOf(state)
            const typed = menu && Decoration.inline(menu.from, menu.to, { class: 'slash-command-active' })
            return typed && DecorationSet.create(state.doc, [typed])
          },
        },
      })
      return [plugin]
    },
  })
