import { useState, type DragEvent, type ReactNode } from 'react'
import { createPresentationFromMedia, type NewContentLocation } from './createPresentationFromMedia.ts'
import { NewPresentationDialog } from './NewPresentationDialog.tsx'
import { confirmService } from '../../services/app/confirmService.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import { attachRef, insertAfter, newPresentationItem, updateItemById } from '../../services/playlists/items.ts'
import type { HeskRef, ItemsChange, PlaylistItem } from '../../services/playlists/records.ts'
import { mediaDragType, type PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import { readDroppedMedia, takeDropped, type Dropped } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'

interface Options {
  applyItemsChange: (change: ItemsChange) => unknown
  onItemAttached?: (itemId: string) => void
}
interface Naming {
  /** Null for a new row at the end. */
  item: PlaylistItem | null
  medias: PlaceableMedia[]
  isCreating?: boolean
  error?: string
}
const failed = 'Could not create the presentation.'

const carriesMedia = ({ dataTransfer: { types } }: DragEvent) =>
  types.includes('Files') || types.includes(mediaDragType)
const defaultNameOf = ({ item, medias }: Naming) =>
  (item?.kind === 'divider' ? item.label : item?.titleCache?.trim()) ||
  medias[0]?.name?.replace(/\.[a-z\d]{3,4}$/i, '') ||
  'New Presentation'

async function readMedia(dropped: Dropped): Promise<PlaceableMedia[]> {
  const { medias, hadReadFailure } = await readDroppedMedia(dropped, getCurrentProjectService()?.assetService ?? null)
  if (!medias.length && !hadReadFailure) toastService.warning("Couldn't find a supported image or video in that drop.")
  return medias
}

async function attach(
  item: PlaylistItem | null,
  ref: HeskRef,
  name: string,
  { applyItemsChange, onItemAttached }: Options,
) {
  const added = newPresentationItem(ref, name)
  if (!item) {
    await applyItemsChange((items) => [...items, added])
    return onItemAttached?.(added.id)
  }
  const isReplaced =
    item.kind === 'divider' ||
    (await confirmService.confirm({
      title: 'This item already has a presentation',
      body: `Replace it with "${name}", or insert "${name}" as a new item right after it?`,
      confirmLabel: 'Replace',
      cancelLabel: 'Insert After',
    }))
  await applyItemsChange((items) =>
    isReplaced
      ? updateItemById(items, item.id, (row) => attachRef(row, ref, name))
      : insertAfter(items, item.id, added),
  )
  onItemAttached?.(isReplaced ? item.id : added.id)
}

function NamingPrompt({ naming, setNaming, ...options }: Options & { naming: Naming; setNaming: SetNaming }) {
  const confirm = async (name: string, saveLocation: NewContentLocation, cloudMedia: PlaceableMedia[]) => {
    setNaming({ ...naming, isCreating: true, error: undefined })
    try {
      const made = await createPresentationFromMedia({ medias: [...naming.medias, ...cloudMedia], name, saveLocation })
      if (!made) throw new Error(failed)
      setNaming(null)
      await attach(naming.item, { source: 'hesk', ...made }, name, options)
    } catch (error) {
      setNaming({ ...naming, error: errorText(error, failed) })
    }
  }
  return (
    <NewPresentationDialog
      defaultName={defaultNameOf(naming)}
      isCreating={naming.isCreating}
      error={naming.error}
      onClose={() => setNaming(null)}
      offersCloud
      onConfirm={(...answer) => void confirm(...answer)}
    />
  )
}
type SetNaming = (naming: Naming | null) => void

/** Pictures and clips that are let go over a row become a presentation of that row. Show `namingPrompt` anywhere. */
export function usePlaylistItemMediaAttach(options: Options) {
  const [mediaDropTargetId, setTargetId] = useState<string | null>(null)
  const [naming, setNaming] = useState<Naming | null>(null)
  const getMediaDropProps = (itemId: string, getItem: () => PlaylistItem | null | undefined) => ({
    onDragOver(event: DragEvent) {
      if (!carriesMedia(event)) return
      event.preventDefault()
      event.stopPropagation()
      event.dataTransfer.dropEffect = 'copy'
      setTargetId(itemId)
    },
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      if (!currentTarget.contains(relatedTarget as Node | null)) setTargetId((id) => (id === itemId ? null : id))
    },
    onDrop(event: DragEvent) {
      const item = getItem()
      if (!carriesMedia(event) || item === undefined) return
      event.preventDefault()
      event.stopPropagation()
      setTargetId(null)
      void readMedia(takeDropped(event.dataTransfer)).then((medias) => medias.length && setNaming({ item, medias }))
    },
  })
  const namingPrompt: ReactNode = naming && <NamingPrompt {...options} naming={naming} setNaming={setNaming} />
  return { mediaDropTargetId, getMediaDropProps, namingPrompt }
}
