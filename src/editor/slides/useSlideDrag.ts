import { useRef, useState, type DragEvent } from 'react'
import { dropSlideAt } from './fileSlides.ts'
import { computeGridDropIndex } from './gridDropIndex.ts'
import { useMediaDropOnSlides } from './useMediaDropOnSlides.ts'

/** The panel's one column, laid on its side: there the middle of a tile's height decides. */
function gapUnder(list: HTMLElement, event: DragEvent): number {
  const tiles = Array.from(list.querySelectorAll('[data-slide-id]'), (tile) => {
    const { top, left, width, height } = tile.getBoundingClientRect()
    return { top: left, left: top, width: height, height: width }
  })
  return computeGridDropIndex(tiles, event.clientY, event.clientX)
}

/** Moves tiles by dragging, and takes media. The list listens, so that a tile has nothing to do for it. */
export function useSlideDrag() {
  const dragged = useRef<string | null>(null)
  const [gap, setGap] = useState<number | null>(null)
  const media = useMediaDropOnSlides()
  const end = () => {
    dragged.current = null
    setGap(null)
  }
  const list = {
    onDragStart: (event: DragEvent) => {
      dragged.current = (event.target as HTMLElement).dataset['slideId'] ?? null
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
  return { gap, mediaTarget: media.target, list }
}
