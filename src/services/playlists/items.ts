import { randomBase36 } from '../../model/ids.ts'
import {
  PENDING_PROJECT_ID,
  type DividerItem,
  type PlaylistItem,
  type PlaylistRef,
  type PresentationItem,
} from './records.ts'

export const newPlaylistItemId = (prefix: 'p' | 'd'): string => `${prefix}${randomBase36(12)}`

export function newPresentationItem(ref: PlaylistRef, name?: string): PresentationItem {
  return { kind: 'item', id: newPlaylistItemId('p'), ref, ...(name && { titleCache: name }) }
}
export function newTimedItem(label = 'New Item'): DividerItem {
  return { kind: 'divider', id: newPlaylistItemId('d'), label, role: 'item' }
}
export function newSectionHeader(label = 'New Section'): DividerItem {
  return { kind: 'divider', id: newPlaylistItemId('d'), label }
}

export const isSectionHeader = (item: PlaylistItem): boolean => item.kind === 'divider' && item.role !== 'item'
export const isPendingRef = (ref: { source: string; projectId?: string } | undefined): boolean =>
  ref?.source === 'hesk' && ref.projectId === PENDING_PROJECT_ID
/** The item of a Planning Center plan that a row stands for. */
export const planItemIdOf = (item: PlaylistItem): string | undefined =>
  (item.kind === 'divider' ? item.pcoItemId : item.pcoOrigin?.itemId) || undefined

/** A copy is this playlist's own: two rows must never stand for one item of the plan. A song stays that song. */
export function copyOfItem(item: PlaylistItem): PlaylistItem {
  if (item.kind === 'divider') return { ...item, id: newPlaylistItemId('d'), pcoItemId: undefined, pcoNotes: undefined }
  const pcoOrigin = item.pcoOrigin?.songId ? { ...item.pcoOrigin, itemId: '' } : undefined
  return { ...item, id: newPlaylistItemId('p'), pcoOrigin, pcoNotes: undefined, preAttach: undefined }
}

/** The same list when the row is gone or stays as it is. */
export function updateItemById(
  items: PlaylistItem[],
  itemId: string,
  change: (item: PlaylistItem) => PlaylistItem,
): PlaylistItem[] {
  const changed = items.map((item) => (item.id === itemId ? change(item) : item))
  return changed.some((item, index) => item !== items[index]) ? changed : items
}
export const removeItem = (items: PlaylistItem[], itemId: string): PlaylistItem[] =>
  items.some(({ id }) => id === itemId) ? items.filter(({ id }) => id !== itemId) : items

export const insertAt = (items: PlaylistItem[], index: number, item: PlaylistItem): PlaylistItem[] => [
  ...items.slice(0, index),
  item,
  ...items.slice(index),
]
/** At the end when that row is gone. */
export function insertAfter(items: PlaylistItem[], afterId: string | null, item: PlaylistItem): PlaylistItem[] {
  const index = items.findIndex(({ id }) => id === afterId)
  return insertAt(items, index < 0 ? items.length : index + 1, item)
}

/** `to` is where the row stands afterwards. */
export function moveListItem(items: PlaylistItem[], from: number, to: number): PlaylistItem[] {
  const item = items[from]
  if (!item || from === to || to < 0 || to >= items.length) return items
  return insertAt(removeItem(items, item.id), to, item)
}
/** Null: to the end. */
export function moveBefore(items: PlaylistItem[], itemId: string, beforeId: string | null): PlaylistItem[] {
  const from = items.findIndex(({ id }) => id === itemId)
  const before = items.findIndex(({ id }) => id === beforeId)
  if (before < 0) return moveListItem(items, from, items.length - 1)
  return moveListItem(items, from, before > from ? before - 1 : before)
}

function plannedFields({ lengthSec, note, pcoNotes, color }: PlaylistItem) {
  return {
    ...(lengthSec !== undefined && { lengthSec }),
    ...(note !== undefined && { note }),
    ...(pcoNotes && { pcoNotes }),
    ...(color && { color }),
  }
}

/** A header becomes a presentation's row, in its place and with all that was planned for it. */
function attachRefToHeader(header: DividerItem, ref: PlaylistRef): PresentationItem {
  return {
    kind: 'item',
    id: header.id,
    ref,
    titleCache: header.label,
    ...plannedFields(header),
    ...(header.pcoItemId && { pcoOrigin: { itemId: header.pcoItemId, keyAtImport: '' } }),
    preAttach: header,
  }
}

/** Any row takes a presentation, and keeps all else. */
export function attachRef(item: PlaylistItem, ref: PlaylistRef, name?: string): PresentationItem {
  if (item.kind === 'divider') return attachRefToHeader(item, ref)
  return { ...item, ref, ...(name && { titleCache: name }) }
}

/** The row keeps its place and its plan, and loses its presentation. */
export function detachRef(item: PresentationItem, title: string): DividerItem {
  const pcoItemId = item.pcoOrigin?.itemId
  return {
    kind: 'divider',
    id: item.id,
    label: item.preAttach?.label ?? title,
    role: item.preAttach ? (item.preAttach.role ?? 'header') : 'item',
    ...plannedFields(item),
    ...(pcoItemId && { pcoItemId }),
  }
}

/** Rows know an arrangement of their presentation by its name. */
export function renameArrangement(items: PlaylistItem[], fileId: string, from: string, to: string): PlaylistItem[] {
  const fold = (name: string | undefined) => name?.trim().toLowerCase()
  const renamed = items.map((item) => {
    if (item.kind !== 'item' || item.ref?.source !== 'hesk' || item.ref.fileId !== fileId) return item
    return fold(item.ref.arrangement) === fold(from) ? { ...item, ref: { ...item.ref, arrangement: to } } : item
  })
  return renamed.some((item, index) => item !== items[index]) ? renamed : items
}
