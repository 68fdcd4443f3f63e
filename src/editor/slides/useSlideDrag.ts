import { useRef, useState, type DragEvent } from 'react'
import { dropSlideAt } from './fileSlides.ts'
import { computeGridDropIndex } from './gridDropIndex.ts'

/** The panel's one column, laid on its side: there the middle of a tile's height decides. */
function gapUnder(list: HTMLElement, event: DragEvent): number {
  const tiles = Array.from(list.querySelectorAll('[data-testid=slide-tile]'), (tile) => {
    const { top, left, width, height } = tile.getBoundingClientRect()
    return { top: left, left: top, width: height, height: width }
  })
  return computeGridDropIndex(tiles, event.clientY, event.clientX)
}

/** Moves tiles by dragging; `gap` is where the dragged one would land. */
export function useSlideDrag() {
  const dragged = useRef<string | null>(null)
  const [gap, setGap] = useState<number | null>(null)
  const end = () => {
    dragged.current = null
    setGap(null)
  }
  return {
    gap,
    ofTile: (slideId: string) => ({
      onDragStart: (event: DragEvent) => {
        dragged.current = slideId
        event.dataTransfer.effectAllowed = 'move'
        event.dataTransfer.setData('text/plain', '')
      },
      onDragEnd: end,
    }),
    ofList: {
      onDragOver: (event: DragEvent<HTMLElement>) => {
        if (!dragged.current) return
        event.preventDefault()
        event.dataTransfer.dropEffect = 'move'
        setGap(gapUnder(event.currentTarget, event))
      },
      onDragLeave: (event: DragEvent<HTMLElement>) => {
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setGap(null)
      },
      onDrop: (event: DragEvent<HTMLElement>) => {
        if (!dragged.current) return
        event.preventDefault()
        dropSlideAt(dragged.current, gapUnder(event.currentTarget, event))
        end()
      },
    },
  }
}
