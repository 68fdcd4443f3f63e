import { useEffect, useId, useRef, useState, type PointerEvent as ReactPointerEvent } from 'react'

interface Reorder {
  /** Puts one row where another is. Records no step: a drag calls it for every row that it passes. */
  onMove: (movedId: string, targetId: string) => void
  onEnd: () => void
}
/** What makes a row one of a list that can be put in another order. */
export interface RowDrag {
  marks: { 'data-drag-list': string; 'data-drag-row': string }
  isDragged: boolean
  onGripDown: (press: ReactPointerEvent) => void
  /** By keys: -1 is one row up. */
  onStep: (by: -1 | 1) => void
}

const rowsOf = (list: string) => Array.from(document.querySelectorAll<HTMLElement>(`[data-drag-list="${list}"]`))
const idOf = (row: HTMLElement) => row.dataset['dragRow']!

/** Only where the dragged row would lie under the pointer afterwards: a short one would else jump to and fro over a tall one. */
function rowToPass(rows: readonly HTMLElement[], id: string, y: number): HTMLElement | undefined {
  const at = rows.findIndex((row) => idOf(row) === id)
  const own = rows[at]?.offsetHeight ?? 0
  const above = rows.slice(0, Math.max(0, at)).find((row) => {
    const { top, height } = row.getBoundingClientRect()
    return y < top + Math.min(own, height)
  })
  const below = rows.slice(at + 1).findLast((row) => {
    const { bottom, height } = row.getBoundingClientRect()
    return y > bottom - Math.min(own, height)
  })
  return above ?? below
}

/** The dragged row follows the pointer through its list, one row at a time. */
export function useListDrag(reorder: Reorder): (rowId: string) => RowDrag {
  const list = useId()
  const [dragged, setDragged] = useState<string | null>(null)
  const latest = useRef(reorder)
  useEffect(() => {
    latest.current = reorder
  })
  useEffect(() => {
    if (dragged === null) return undefined
    const watch = new AbortController()
    let passedIn = ''
    const follow = ({ clientY }: PointerEvent) => {
      const rows = rowsOf(list)
      const [target, order] = [rowToPass(rows, dragged, clientY), rows.map(idOf).join()]
      // Until the list is drawn anew, a second move would take the first one back.
      if (!target || order === passedIn) return
      passedIn = order
      latest.current.onMove(dragged, idOf(target))
    }
    for (const end of ['pointerup', 'pointercancel'])
      window.addEventListener(end, () => setDragged(null), { signal: watch.signal })
    window.addEventListener('pointermove', follow, { signal: watch.signal })
    return () => {
      watch.abort()
      if (passedIn) latest.current.onEnd()
    }
  }, [dragged, list])
  return (rowId) => ({
    marks: { 'data-drag-list': list, 'data-drag-row': rowId },
    isDragged: dragged === rowId,
    onGripDown: (press) => {
      if (press.button !== 0) return
      press.preventDefault()
      setDragged(rowId)
    },
    onStep: (by) => {
      const ids = rowsOf(list).map(idOf)
      const target = ids[ids.indexOf(rowId) + by]
      if (target === undefined) return
      reorder.onMove(rowId, target)
      reorder.onEnd()
    },
  })
}

/** The list with one entry taken out and put where another was; the same list when either is missing. */
export function moveEntry<Entry extends { id: string }>(entries: readonly Entry[], movedId: string, targetId: string) {
  const [from, to] = [movedId, targetId].map((wanted) => entries.findIndex(({ id }) => id === wanted)) as [
    number,
    number,
  ]
  return from < 0 || to < 0 ? [...entries] : entries.toSpliced(from, 1).toSpliced(to, 0, entries[from]!)
}
