import { planItemIdOf } from './items.ts'
import { locateItemFile, savedPlaylistItemTitle } from './libraryFiles.ts'
import type { Playlist, PlaylistItem, PlaylistRef, PresentationItem } from './records.ts'

/** A row as a running console, or a phone that follows it, knows it. */
export type LivePlaylistItem = Pick<PlaylistItem, 'id' | 'note' | 'color' | 'lengthSec' | 'pcoNotes'> & {
  label: string
  pcoItemId?: string | undefined
} & (
    | { kind: 'header'; role: 'header' | 'item' }
    | {
        kind: 'presentation'
        ref?: PlaylistRef & { name?: string | undefined }
        keyAtImport?: string | undefined
        transpose?: number | undefined
        pcoLinked?: true
      }
  )

export function toLivePlaylistItem(item: PlaylistItem): LivePlaylistItem {
  const { id, note, color, lengthSec, pcoNotes } = item
  const common = { id, note, color, lengthSec, pcoNotes, pcoItemId: planItemIdOf(item) }
  if (item.kind === 'divider')
    return { ...common, kind: 'header', role: item.role ?? 'header', label: item.label ?? '' }
  const file = locateItemFile(item)?.entry
  return {
    ...common,
    kind: 'presentation',
    label: item.ref ? savedPlaylistItemTitle(item) : '',
    ref: item.ref && { ...item.ref, ...(file && { projectId: file.projectId, name: file.name }) },
    keyAtImport: item.pcoOrigin?.keyAtImport,
    transpose: item.transpose,
    ...(planItemIdOf(item) && { pcoLinked: true }),
  }
}

/** Equal as long as the selected row needs no other slides: a new key or theme changes those that are there. */
export function livePlaylistItemLoadKey(selectedItemId: string | null, items: readonly LivePlaylistItem[]) {
  if (selectedItemId === null) return { key: 'none', ref: null }
  const item = items.find(({ id }) => id === selectedItemId)
  if (item?.kind !== 'presentation' || item.ref?.source !== 'hesk' || !item.ref.fileId)
    return { key: `${selectedItemId}|empty`, ref: null }
  const { projectId, fileId, arrangement } = item.ref
  return {
    key: [selectedItemId, projectId, fileId, arrangement].map((part) => part ?? '').join('|'),
    ref: { projectId, fileId, arrangement, transpose: item.transpose, keyAtImport: item.keyAtImport },
  }
}

export type ItemStatus = 'broken' | 'transposed' | 'auto-generated' | 'linked'
const importSpanMs = 5000

export function statusOfItem({ items, pcoLink, createdAt }: Playlist, itemId: string): ItemStatus | null {
  const item = items.find(({ id }) => id === itemId)
  if (item?.kind !== 'item') return null
  if (item.ref?.source === 'hesk' && !locateItemFile(item)) return 'broken'
  if (item.transpose) return 'transposed'
  const isAsImported = pcoLink && Math.abs(pcoLink.lastSyncedAt - Date.parse(createdAt)) <= importSpanMs
  return item.pcoOrigin && isAsImported ? 'auto-generated' : 'linked'
}

/** A presentation's row for whoever shows it at once: by the names that the playlist keeps, without the library. */
export function toControlPlaylistItem(item: PresentationItem) {
  const { ref, titleCache, note, color, transpose, lengthSec, pcoNotes, pcoOrigin } = item
  return {
    kind: 'presentation' as const,
    label: titleCache,
    ref: namedRef(ref, titleCache),
    note,
    color,
    keyAtImport: pcoOrigin?.keyAtImport,
    transpose,
    lengthSec,
    pcoNotes,
    pcoLinked: pcoOrigin !== undefined,
  }
}

function namedRef(ref: PlaylistRef, title: string | undefined) {
  if (ref.source === 'hesk') return ref
  const { source, uuid, libraryId, arrangement } = ref
  return { source, uuid, name: title ?? libraryId ?? uuid, arrangement }
}
