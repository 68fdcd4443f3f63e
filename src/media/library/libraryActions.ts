import { createContext, useContext, type MouseEvent } from 'react'
import type { MediaDragItem } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import type { MediaTileProps } from './MediaTile.tsx'

/** What the library does with an item of any of its lists. */
export interface LibraryActions {
  /** It was opened to choose one picture for somebody else. */
  isPicking: boolean
  choose(item: MediaDragItem): void
  add(item: MediaDragItem, event: MouseEvent): void
  openMenu(item: MediaDragItem, event: MouseEvent<HTMLElement>): void
}
export const LibraryContext = createContext<LibraryActions | null>(null)
export const useLibraryActions = (): LibraryActions => useContext(LibraryContext)!

export function useTileOf(item: MediaDragItem): MediaTileProps {
  const actions = useLibraryActions()
  return {
    label: item.name ?? 'Untitled',
    isVideo: item.kind === 'video',
    aspectRatio: '16 / 9',
    onClick: () => actions.choose(item),
    ...(!actions.isPicking && {
      dragRef: item,
      onAdd: (event) => actions.add(item, event),
      onContextMenu: (event) => actions.openMenu(item, event),
    }),
  }
}
