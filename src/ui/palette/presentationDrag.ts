import { useRef, useState, type DragEvent } from 'react'
import type { NamedPresentation } from './types.ts'

/** Under this type lists of presentations exchange items. */
export const PRESENTATION_DRAG_TYPE = 'application/x-hesk-presentation'
const rowMark = 'data-dnd-row'

interface ListDrop {
  /** The ids of the rows as they are shown. */
  displayedIds: readonly string[]
  enabled?: boolean
  /** Before which row the item goes; null at the end. */
  onReorder: (itemId: string, beforeId: string | null) => void
  onAdd?: (presentation: NamedPresentation, index: number) => void
}
type Payload = { itemId?: string; projectId?: string; fileId?: string } & Partial<NamedPresentation>

function readPayload({ dataTransfer }: DragEvent): Payload | null {
  try {
    const value: unknown = JSON.parse(dataTransfer.getData(PRESENTATION_DRAG_TYPE))
    return value !== null && typeof value === 'object' ? value : null
  } catch {
    return null
  }
}
function presentationOf({ ref, projectId, fileId, name }: Payload): NamedPresentation | null {
  const named = name === undefined ? {} : { name }
  if (ref?.source) return { ref, ...named }
  return projectId && fileId ? { ref: { source: 'hesk', projectId, fileId }, ...named } : null
}

/** Lets a list of presentations take others, and its own rows in another order. */
export function usePresentationListDrop({ displayedIds, enabled = true, onReorder, onAdd }: ListDrop) {
  const listRef = useRef<HTMLElement>(null)
  const [dropIndex, setDropIndex] = useState<number | null>(null)
  const indexAt = (clientY: number) => {
    const rows = Array.from(listRef.current?.querySelectorAll(`[${rowMark}]`) ?? [])
    const below = rows.findIndex((row) => {
      const { top, height } = row.getBoundingClientRect()
      return clientY < top + height / 2
    })
    return below < 0 ? (listRef.current ? rows.length : displayedIds.length) : below
  }
  const containerProps = {
    onDragOver(event: DragEvent) {
      const { dataTransfer } = event
      if (!enabled || !dataTransfer.types.includes(PRESENTATION_DRAG_TYPE)) return
      event.preventDefault()
      dataTransfer.dropEffect = ['copy', 'copyMove'].includes(dataTransfer.effectAllowed) ? 'copy' : 'move'
      setDropIndex(indexAt(event.clientY))
    },
    onDragLeave(event: DragEvent) {
      if (!listRef.current?.contains(event.relatedTarget as Node | null)) setDropIndex(null)
    },
    onDrop(event: DragEvent) {
      setDropIndex(null)
      const payload = enabled ? readPayload(event) : null
      if (!payload) return
      event.preventDefault()
      const index = indexAt(event.clientY)
      if (payload.itemId) return onReorder(payload.itemId, displayedIds[index] ?? null)
      const presentation = presentationOf(payload)
      if (presentation) onAdd?.(presentation, index)
    },
  }
  const getRowProps = (itemId: string) => ({
    [rowMark]: '',
    draggable: enabled,
    onDragStart({ dataTransfer }: DragEvent) {
      dataTransfer.effectAllowed = 'move'
      dataTransfer.setData(PRESENTATION_DRAG_TYPE, JSON.stringify({ itemId }))
    },
    onDragEnd: () => setDropIndex(null),
  })
  return { listRef, dropIndex, containerProps, getRowProps }
}
