import { useRef, useState, type DragEvent } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { resolveLayerRowInsertPosition, handleLayerReorder, type DropPosition } from './reorderLayers.ts'

interface Drop {
  layerId: string
  dropPosition: DropPosition
}

function dropUnder(event: DragEvent): Drop | null {
  const row = (event.target as Element).closest<HTMLElement>('[data-layer-row]')
  const layer = useEditorStore.getState().layers.find(({ id }) => id === row?.dataset['layerRow'])
  if (!row || !layer) return null
  const { top, height } = row.getBoundingClientRect()
  return { layerId: layer.id, dropPosition: resolveLayerRowInsertPosition(layer, event.clientY - top, height) }
}

/** Moves layers by dragging their rows. The list listens, so that a row has nothing to do for it. */
export function useRowDrag() {
  const dragged = useRef<string | null>(null)
  const [drop, setDrop] = useState<Drop | null>(null)
  const end = () => {
    dragged.current = null
    setDrop(null)
  }
  const list = {
    onDragStart: (event: DragEvent) => {
      dragged.current = (event.target as HTMLElement).dataset['layerRow'] ?? null
      event.dataTransfer.effectAllowed = 'move'
      event.dataTransfer.setData('text/plain', '')
    },
    onDragOver: (event: DragEvent) => {
      if (!dragged.current) return
      event.preventDefault()
      event.dataTransfer.dropEffect = 'move'
      const next = dropUnder(event)
      const wanted = next?.layerId === dragged.current ? null : next
      if (wanted?.layerId !== drop?.layerId || wanted?.dropPosition !== drop?.dropPosition) setDrop(wanted)
    },
    onDragLeave: (event: DragEvent<HTMLElement>) => {
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setDrop(null)
    },
    onDrop: (event: DragEvent) => {
      const target = dropUnder(event)
      if (dragged.current && target) {
        event.preventDefault()
        handleLayerReorder(dragged.current, target.layerId, target.dropPosition)
      }
      end()
    },
    onDragEnd: end,
  }
  return { drop, list }
}
