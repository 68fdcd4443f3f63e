import Box from '@mui/material/Box'
import { Fragment, useLayoutEffect, useMemo, useRef, useState, type DragEvent, type ReactNode } from 'react'
import { livePalette } from '../../ui/theme/livePalette.ts'
import { usePresentationListDrop } from '../../ui/palette/presentationDrag.ts'
import { changePlaylistItems } from '../../hooks/playlists/runningPlaylist.ts'
import { toastService } from '../../services/app/toastService.ts'
import { insertAt, moveBefore } from '../../services/playlists/items.ts'
import { savedPlaylistItemTitle } from '../../services/playlists/libraryFiles.ts'
import type { ItemsChange, Playlist } from '../../services/playlists/records.ts'
import { useLibraryRevision } from '../../services/projectFolder/library/useLibraryProjects.ts'
import { ChoosePresentation } from '../adding/ChoosePresentation.tsx'
import { Remark } from '../parts.tsx'
import { isMissingSong, offerMissingSongs, retryLyrics, useSongRepair } from '../plans/missingSongs.ts'
import { rowFor } from '../usePlaylists.ts'
import { itemEditsOf } from './itemEdits.ts'
import { PlaylistItemRow, type ListPlace, type ListView, type RowActions } from './PlaylistItemRow.tsx'
import { RowMenu } from './RowMenu.tsx'
import { usePlaylistItemMediaAttach } from '../../projects/newPresentation/usePlaylistItemMediaAttach.tsx'

interface Props {
  playlist: Playlist
  view: ListView
  place: ListPlace
  selectedId: string | null
  activeId?: string | null
  onAirId?: string | null
  /** Wall-clock times by row. */
  starts?: ReadonlyMap<string, string>
  onSelect: (itemId: string) => void
  /** A click beside the rows. */
  onSelectNone?: () => void
  emptyText?: ReactNode
}
type Menu = { itemId: string; at: { left: number; top: number }; isOpen: boolean }

const DropLine = () => <Box aria-hidden sx={{ height: 2, my: '-3px', flexShrink: 0, bgcolor: livePalette.accent }} />

/** The console has no undo of its own. */
async function removeWithWayBack({ id, items }: Playlist, itemId: string): Promise<void> {
  const index = items.findIndex((item) => item.id === itemId)
  const item = items[index]
  if (!item || !(await itemEditsOf(id).remove(itemId))) return
  const putBack = () =>
    void changePlaylistItems(id, (rows) => (rows.some((row) => row.id === itemId) ? rows : insertAt(rows, index, item)))
  toastService.successWithAction(`Removed "${savedPlaylistItemTitle(item)}".`, { label: 'Undo', onClick: putBack })
}

/** The same object for good, whose functions do what the latest ones do. */
function useStableActions(actions: RowActions): RowActions {
  const latest = useRef(actions)
  useLayoutEffect(() => void (latest.current = actions))
  const [stable] = useState(() => {
    const forward =
      (name: keyof RowActions) =>
      (...given: unknown[]): unknown =>
        Reflect.apply(latest.current[name], null, given)
    const names = Object.keys(actions) as (keyof RowActions)[]
    return Object.fromEntries(names.map((name) => [name, forward(name)])) as unknown as RowActions
  })
  return stable
}

/** Pictures and clips that are let go beside the rows become a new last one. */
const endOfList = '(end)'

function useDrags({ id, items }: Playlist) {
  const applyItemsChange = (change: ItemsChange) => changePlaylistItems(id, change)
  const order = usePresentationListDrop({
    displayedIds: items.map((item) => item.id),
    onReorder: (itemId, beforeId) => void applyItemsChange((rows) => moveBefore(rows, itemId, beforeId)),
    onAdd: (added, index) => void applyItemsChange((rows) => insertAt(rows, index, rowFor(added))),
  })
  const media = usePlaylistItemMediaAttach({ applyItemsChange })
  const atEnd = media.getMediaDropProps(endOfList, () => null)
  const forBoth = (name: keyof typeof atEnd) => (event: DragEvent) => {
    order.containerProps[name](event)
    atEnd[name](event)
  }
  const containerProps = {
    onDragOver: forBoth('onDragOver'),
    onDragLeave: forBoth('onDragLeave'),
    onDrop: forBoth('onDrop'),
  }
  const dropIndex = media.mediaDropTargetId === endOfList ? items.length : order.dropIndex
  return { ...order, ...media, containerProps, dropIndex }
}

/** What is open over a list, and what its rows can ask for. */
function useRowActions({ playlist, place, onSelect }: Props, drags: ReturnType<typeof useDrags>) {
  const edits = useMemo(() => itemEditsOf(playlist.id), [playlist.id])
  const [menu, setMenu] = useState<Menu | null>(null)
  const [renamingId, setRenamingId] = useState<string | null>(null)
  const [choosingId, setChoosingId] = useState<string | null>(null)
  const actions: RowActions = useStableActions({
    select: onSelect,
    find: (itemId) => playlist.items.find(({ id }) => id === itemId),
    openMenu: (itemId, at) => setMenu({ itemId, at, isOpen: true }),
    startRename: setRenamingId,
    finishRename(itemId, text) {
      setRenamingId(null)
      if (text?.trim()) void edits.patch(itemId, { label: text.trim() })
    },
    setLength: (itemId, seconds) => void edits.patch(itemId, { lengthSec: seconds || undefined }),
    move: (itemId, by) => void edits.move(itemId, by),
    remove: (itemId) => void (place === 'console' ? removeWithWayBack(playlist, itemId) : edits.remove(itemId)),
    repair(itemId, attention) {
      const item = actions.find(itemId)
      if (attention === 'no-lyrics' && item?.kind === 'item') void retryLyrics(playlist, item)
      else if (item && isMissingSong(item)) void offerMissingSongs(playlist.id)
      else setChoosingId(itemId)
    },
    dragProps: (itemId) => ({
      ...drags.getRowProps(itemId),
      ...drags.getMediaDropProps(itemId, () => actions.find(itemId)),
    }),
  })
  const [menuItem, choosing] = [menu?.itemId, choosingId].map((itemId) =>
    playlist.items.find(({ id }) => id === itemId),
  )
  const popups = (
    <>
      {menu && menuItem && (
        <RowMenu
          item={menuItem}
          items={playlist.items}
          at={menu.at}
          isOpen={menu.isOpen}
          edits={edits}
          onRename={() => setRenamingId(menuItem.id)}
          onChoosePresentation={() => setChoosingId(menuItem.id)}
          onRemove={() => actions.remove(menuItem.id)}
          close={() => setMenu({ ...menu, isOpen: false })}
        />
      )}
      {choosing && <ChoosePresentation playlist={playlist} item={choosing} onClose={() => setChoosingId(null)} />}
    </>
  )
  return { actions, renamingId, popups }
}

/** A playlist's rows, to be chosen, moved and changed. It scrolls, and takes the room that is left. */
export function PlaylistItemList(props: Props) {
  const { playlist, view, place, selectedId, activeId, onAirId, starts, emptyText = 'Playlist has no items.' } = props
  const { items } = playlist
  const libraryRevision = useLibraryRevision()
  const isRepairing = useSongRepair().isBusy
  const drags = useDrags(playlist)
  const { actions, renamingId, popups } = useRowActions(props, drags)
  return (
    <>
      <Box
        ref={drags.listRef}
        role="list"
        aria-label="Order of the service"
        {...drags.containerProps}
        onClick={({ target, currentTarget }) => target === currentTarget && props.onSelectNone?.()}
        sx={{ flex: 1, minHeight: 0, overflowY: 'auto', display: 'flex', flexDirection: 'column', gap: '4px', p: 1 }}
      >
        {!items.length && <Remark>{emptyText}</Remark>}
        {items.map((item, index) => (
          <Fragment key={item.id}>
            {drags.dropIndex === index && <DropLine />}
            <PlaylistItemRow
              {...{ item, actions, view, place, libraryRevision }}
              start={starts?.get(item.id)}
              isSelected={item.id === selectedId}
              isActive={item.id === activeId}
              isOnAir={item.id === onAirId}
              isRenaming={item.id === renamingId}
              isDropTarget={item.id === drags.mediaDropTargetId}
              isRepairing={isRepairing}
            />
          </Fragment>
        ))}
        {drags.dropIndex === items.length && <DropLine />}
      </Box>
      {popups}
      {drags.namingPrompt}
    </>
  )
}
