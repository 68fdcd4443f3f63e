import { useRef, useState, type DragEvent } from 'react'
import { dropSlideAt } from './fileSlides.ts'
import { computeGridDropIndex } from './gridDropIndex.ts'
import { useMediaDropOnSlides } from './useMediaDropOnSlides.ts'

/** The panel's one column, laid on its side: there the middle of a tile's height decides. */
function gapUnder(list: HTMLElement, event: DragEvent): number {
  const places = Array.from(list.querySelectorAll<HTMLElement>('[data-index]'), (tile) => {
    const { top, left, width, height } = tile.getBoundingClientRect()
    return { index: Number(tile.dataset['index']), top: left, left: top, width: height, height: width }
  })
  const at = computeGridDropIndex(places, event.clientY, event.clientX)
  // Only those in sight are there.
  return places[at]?.index ?? (places.at(-1)?.index ?? -1) + 1
}

/** Moves tiles by dragging, and takes media. The list listens, so that a tile has nothing to do for it. */
export function useSlideDrag() {
  const dragged = useRef<string | null>(null)
  const [draggedId, setDraggedId] = useState<string | null>(null)
  const [gap, setGap] = useState<number | null>(null)
  const media = useMediaDropOnSlides()
  const end = () => {
    dragged.current = null
    setDraggedId(null)
    setGap(null)
  }
  const list = {
    onDragStart: (event: DragEvent) => {
      dragged.current = (event.target as HTMLElement).dataset['slideId'] ?? null
      setDraggedId(dragged.current)
      event.dataTransfer.effectAllowed = 'move'
      event.dataTransfer.setData('text/plain', '')
    },
    onDragEnd: end,
    onDragOver: (event: DragEvent<HTMLElement>) => {
      if (!dragged.current) return void media.over(event)
      event.preventDefault()
      event.dataTransfer.dropEffect = 'move'
      setGap(gapUnder(event.currentTarget, event))
    },
    onDragLeave: (event: DragEvent<HTMLElement>) => {
      if (event.currentTarget.contains(event.relatedTarget as Node | null)) return
      setGap(null)
      media.leave()
    },
    onDrop: (event: DragEvent<HTMLElement>) => {
      if (!dragged.current) return void media.drop(event)
      event.preventDefault()
      dropSlideAt(dragged.current, gapUnder(event.currentTarget, event))
      end()
    },
  }
  return { draggedId, gap, mediaTarget: media.target, list }
}
