import { appMenu, listMenuItems, type MenuEntry } from '../../../bridge/appMenu.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { errorLogger } from '../../services/app/errorLogger.ts'
import { toastService } from '../../services/app/toastService.ts'
import { chosenKeys } from '../keys/bindings.ts'
import { matchesKeys } from '../keys/chords.ts'
import { isInDialog, isEditableTarget } from '../keys/keyRouter.ts'
import { recordUserAction } from '../../services/app/userActions.ts'
import type { Command } from './command.ts'

export interface ListedCommand extends Command {
  title: string
  keys: readonly string[]
  /** Before anybody chose others. */
  ownKeys: readonly string[]
}
const menuItems = new Map(appMenu.flatMap((menu) => listMenuItems(menu.entries)).map((item) => [item.id, item]))

const plainLabel = (label: string) => label.replace(/(\.\.\.|…)$/, '')

/** Menus that say what is done. The others only gather entries that say it themselves. */
const doingWords = ['New', 'Import', 'Export']
const wordOf = (label: string) => doingWords.find((word) => word === plainLabel(label)) ?? ''

/** Outside its menu an entry needs the menu's word too: "Project" of the menu "New" is "New Project". */
function titlesBelow(entries: readonly MenuEntry[], menuWord = ''): [id: string, title: string][] {
  return entries.flatMap((entry): [string, string][] => {
    if (entry === '—') return []
    if ('entries' in entry) return titlesBelow(entry.entries, menuWord || wordOf(entry.label))
    const label = plainLabel(entry.label)
    return [[entry.id, menuWord && !label.includes(menuWord) ? `${menuWord} ${label}` : label]]
  })
}
const titles = new Map(appMenu.flatMap(({ entries }) => titlesBelow(entries)))

function listed(command: Command): ListedCommand {
  const item = menuItems.get(command.id)
  const keys = [command.keys ?? item?.keys ?? []].flat()
  return {
    ...command,
    keys,
    ownKeys: keys,
    title: command.title ?? titles.get(command.id) ?? command.id,
  }
}
const byId = new Map<string, ListedCommand>()
/** The roof gathers them from all areas, once for the window. */
export function registerCommands(commands: readonly Command[]): void {
  for (const command of commands) byId.set(command.id, listed(command))
}

function asChosen(command: ListedCommand): ListedCommand {
  const keys = chosenKeys(command.id)
  return keys ? { ...command, keys: [keys] } : command
}
export const listCommands = (): ListedCommand[] =>
  [...byId.values()].filter((command) => command.isThere?.() ?? true).map(asChosen)
export const findCommand = (id: string): ListedCommand | undefined => {
  const command = byId.get(id)
  return command && (command.isThere?.() ?? true) ? asChosen(command) : undefined
}
export const canRun = (command: Command, state: EditorState): boolean =>
  (command.when?.(state) ?? true) && !command.disabledReason?.(state)

/** False when there is no such command or nothing to run it on. */
export function runCommand(id: string, argument?: unknown): boolean {
  const command = findCommand(id)
  if (!command || !canRun(command, useEditorStore.getState())) return false
  recordUserAction(id)
  const failed = (error: unknown) => {
    const problem = error instanceof Error ? error : new Error(String(error))
    errorLogger.log(problem, undefined, `Command ${id}`)
    toastService.error(`${command.title} failed: ${problem.message || 'Unknown error'}`)
  }
  try {
    void Promise.resolve(command.run({ getState: useEditorStore.getState, argument })).catch(failed)
  } catch (error) {
    failed(error)
  }
  return true
}

export function handleCommandKeys(event: KeyboardEvent): boolean {
  if (isInDialog(event.target)) return false
  const typing = isEditableTarget(event.target)
  const state = useEditorStore.getState()
  const found = listCommands().find(
    (command) =>
      (!typing || command.whileTyping) &&
      command.keys.some((keys) => matchesKeys(event, keys)) &&
      canRun(command, state),
  )
  // A held key repeats moves and steps back, but never a save or a new file.
  if (!found) return false
  if (!event.repeat || !found.whileTyping) runCommand(found.id)
  return true
}
