import { useCallback, useEffect, useRef, useState, type MouseEvent as ReactMouseEvent } from 'react'

const widthStepPx = 4

interface Options {
  /** In the page's storage: each machine keeps its own widths. */
  storageKey: string
  defaultWidth: number
  minWidth?: number
  maxWidth?: number
  /** The side of the panel that is dragged. */
  edge: 'left' | 'right'
}
export interface PanelWidth {
  width: number
  minWidth: number
  isDragging: { readonly current: boolean }
  handleMouseDown: (event: ReactMouseEvent) => void
  /** Makes a wider panel as narrow as this, but never narrower than it may be. */
  clampMax: (limit: number) => void
  resizeDataProps: { 'data-resize-key': string; 'data-resize-width': string }
}

function readWidth({ storageKey, defaultWidth, minWidth = 180, maxWidth = 600 }: Options): number {
  try {
    const width = Number.parseInt(localStorage.getItem(storageKey) ?? '', 10)
    return width >= minWidth && width <= maxWidth ? width : defaultWidth
  } catch {
    return defaultWidth
  }
}
function keepWidth(storageKey: string, width: number | string): void {
  try {
    localStorage.setItem(storageKey, String(width))
  } catch {
    // The width then holds until the window closes.
  }
}

export const draggedWidth = (width: number, { minWidth = 180, maxWidth = 600 }: Partial<Options>): number =>
  Math.round(Math.min(maxWidth, Math.max(minWidth, width)) / widthStepPx) * widthStepPx

/** The width of a side panel that a person drags. */
export function useResizablePanelWidth(options: Options): PanelWidth {
  const { storageKey, edge, minWidth = 180, maxWidth = 600 } = options
  const [width, setWidth] = useState(() => readWidth(options))
  const isDragging = useRef(false)
  const end = useRef<() => void>(() => {})
  useEffect(() => keepWidth(storageKey, width), [storageKey, width])
  useEffect(() => () => end.current(), [])
  const handleMouseDown = (press: ReactMouseEvent) => {
    press.preventDefault()
    press.stopPropagation()
    const watch = new AbortController()
    isDragging.current = true
    Object.assign(document.body.style, { cursor: 'col-resize', userSelect: 'none' })
    end.current = () => {
      watch.abort()
      isDragging.current = false
      Object.assign(document.body.style, { cursor: '', userSelect: '' })
    }
    const follow = ({ clientX }: MouseEvent) => {
      const by = clientX - press.clientX
      setWidth(draggedWidth(width + (edge === 'right' ? by : -by), { minWidth, maxWidth }))
    }
    window.addEventListener('mousemove', follow, { signal: watch.signal })
    window.addEventListener('mouseup', () => end.current(), { signal: watch.signal })
  }
  const clampMax = useCallback(
    (limit: number) => setWidth((held) => (held <= limit ? held : Math.max(minWidth, Math.round(limit)))),
    [minWidth],
  )
  const resizeDataProps = { 'data-resize-key': storageKey, 'data-resize-width': String(width) }
  return { width, minWidth, isDragging, handleMouseDown, clampMax, resizeDataProps }
}
