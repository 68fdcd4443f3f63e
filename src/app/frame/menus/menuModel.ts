import type { MenuEntry, MenuItem } from '../../../../bridge/appMenu.ts'
import type { MenuState } from '../../../../bridge/areas/app.ts'
import type { ListedCommand } from '../../../ui/commands/registry.ts'

export type ShownEntry =
  | { kind: 'line' }
  | { kind: 'command'; label: string; command: ListedCommand }
  | { kind: 'menu'; label: string; entries: ShownEntry[] }

export interface MenuCommands {
  find: (id: string) => ListedCommand | undefined
  /** Made once for all menus: every item looks through it. */
  list: readonly ListedCommand[]
  state: MenuState
}

function shownItem(item: MenuItem, { find, list, state }: MenuCommands): ShownEntry[] {
  const command = item.isAdminOnly && !state.isAdmin ? undefined : find(item.id)
  const label = (state.isRecording && item.labelWhileRecording) || item.label
  const followers = list.filter(({ menuAfter }) => menuAfter === item.id)
  return [
    ...(command ? [{ kind: 'command' as const, label, command }] : []),
    ...followers.flatMap((follower): ShownEntry[] => [
      ...(follower.startsGroup ? [{ kind: 'line' as const }] : []),
      { kind: 'command', label: follower.title, command: follower },
    ]),
  ]
}

/** The table's entries that lead somewhere; lines only between them. */
export function shownEntries(entries: readonly MenuEntry[], commands: MenuCommands): ShownEntry[] {
  const shown = entries.flatMap((entry): ShownEntry[] => {
    if (entry === '—') return [{ kind: 'line' }]
    if (!('entries' in entry)) return shownItem(entry, commands)
    const inner = shownEntries(entry.entries, commands)
    return inner.length ? [{ kind: 'menu', label: entry.label, entries: inner }] : []
  })
  return shown.filter(
    ({ kind }, index) =>
      kind !== 'line' ||
      (index > 0 && shown[index - 1]!.kind !== 'line' && shown.slice(index).some((one) => one.kind !== 'line')),
  )
}
