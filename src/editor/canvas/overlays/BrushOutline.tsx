import { useEffect, useRef } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { clientToDesign } from '../stage.ts'

const leastPx = 2
/** Harder brushes are as strong at their edge as in the middle. */
const softBelow = 0.95
const ring = { fill: 'none', strokeWidth: 1 } as const

/** Shows how far a brush reaches. It takes the place of the cursor, which is hidden meanwhile. */
export function BrushOutline() {
  const isBrush = useEditorStore(({ activeTool }) => activeTool === 'mask-brush' || activeTool === 'mask-eraser')
  const { size, hardness } = useEditorStore((state) => state.maskBrushSettings)
  const zoom = useEditorStore((state) => state.cameraZoom)
  const outline = useRef<SVGSVGElement>(null)
  useEffect(() => {
    if (!isBrush) return
    const follow = (event: PointerEvent) => {
      const element = outline.current
      const stage = element?.closest('[data-editor-overlay]')?.getBoundingClientRect()
      if (!element || !stage) return
      const { x, y } = clientToDesign(event.clientX, event.clientY, stage, 1)
      const isOver = x >= 0 && y >= 0 && x <= stage.width && y <= stage.height
      element.style.display = isOver || event.buttons ? '' : 'none'
      element.style.transform = `translate(${x}px, ${y}px)`
    }
    window.addEventListener('pointermove', follow)
    return () => window.removeEventListener('pointermove', follow)
  }, [isBrush])
  const radius = (size * zoom) / 2
  if (!isBrush || radius * 2 < leastPx) return null
  return (
    <svg
      ref={outline}
      data-mask-tool-overlay=""
      style={{ position: 'absolute', left: 0, top: 0, width: 1, height: 1, overflow: 'visible', display: 'none' }}
    >
      <circle r={radius} {...ring} stroke="rgba(0,0,0,0.65)" strokeWidth={2} />
      <circle r={radius} {...ring} stroke="rgba(255,255,255,0.9)" />
      {hardness < softBelow && (
        <circle r={Math.max(1, radius * hardness)} {...ring} stroke="rgba(255,255,255,0.35)" strokeDasharray="3 3" />
      )}
    </svg>
  )
}
