import { expect, it } from 'vitest'
import { appMenu, listMenuItems, type MenuEntry } from '../../../../bridge/appMenu.ts'
import type { ListedCommand } from '../../../ui/commands/registry.ts'
import { shownEntries, type ShownEntry } from './menuModel.ts'

const command = (id: string, more: Partial<ListedCommand> = {}): ListedCommand => ({
  id,
  title: id,
  keys: [],
  ownKeys: [],
  run: () => {},
  ...more,
})
const table: MenuEntry[] = [
  '—',
  { id: 'a', label: 'A' },
  '—',
  { id: 'gone', label: 'Gone' },
  '—',
  { label: 'More', entries: [{ id: 'gone', label: 'Gone' }] },
  { id: 'staff', label: 'Staff', isAdminOnly: true },
  { id: 'record', label: 'Record', labelWhileRecording: 'Stop' },
  { label: 'Inner', entries: [{ id: 'b', label: 'B' }, '—', { id: 'gone', label: 'Gone' }] },
  '—',
]
const names = (entries: ShownEntry[]): unknown[] =>
  entries.map((entry) => (entry.kind === 'line' ? '—' : entry.kind === 'menu' ? names(entry.entries) : entry.label))

it('shows what leads somewhere, with lines only between entries', () => {
  const list = [
    ...['a', 'b', 'staff', 'record'].map((id) => command(id)),
    command('new', { title: 'New', menuAfter: 'gone' }),
  ]
  const commands = { find: (id: string) => list.find((one) => one.id === id), list }
  expect(names(shownEntries(table, { ...commands, state: { isAdmin: false, isRecording: false } }))).toEqual([
    'A',
    '—',
    'New',
    '—',
    ['New'],
    'Record',
    ['B', '—', 'New'],
  ])
  const state = { isAdmin: true, isRecording: true }
  expect(names(shownEntries(table, { ...commands, state }))).toEqual(expect.arrayContaining(['Staff', 'Stop']))
})

it('gives every entry of the bar an id of its own, and no two the same keys', () => {
  const items = appMenu.flatMap((menu) => listMenuItems(menu.entries))
  const keys = items.flatMap((item) => item.keys ?? [])
  expect(new Set(items.map(({ id }) => id)).size).toBe(items.length)
  expect(new Set(keys).size).toBe(keys.length)
})
