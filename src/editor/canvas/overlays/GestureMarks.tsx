import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Rect } from '../../../geometry/transform.ts'
import type { SnapLine } from '../snapping.ts'
import { marqueeRect, type Marquee } from '../tools/selectTool.ts'

export const scaled = ({ x, y, width, height }: Rect, zoom: number) => ({
  position: 'absolute' as const,
  boxSizing: 'border-box' as const,
  left: x * zoom,
  top: y * zoom,
  width: width * zoom,
  height: height * zoom,
})

export function SnapLines() {
  const lines = useEditorStore((state) => state.snapLines) as SnapLine[]
  const zoom = useEditorStore((state) => state.cameraZoom)
  return lines.map(({ kind, position }) => {
    const place =
      kind === 'v'
        ? { left: position * zoom, width: 1, top: 0, bottom: 0 }
        : { top: position * zoom, height: 1, left: 0, right: 0 }
    return (
      <div
        key={`${kind}${position}`}
        data-snap-line={kind}
        style={{ position: 'absolute', background: '#ff00ff', ...place }}
      />
    )
  })
}

export function MarqueeBox() {
  const marquee = useEditorStore((state) => state.marquee) as Marquee | null
  const zoom = useEditorStore((state) => state.cameraZoom)
  if (!marquee?.active) return null
  const look = { border: '1px solid #2196f3', background: 'rgba(33, 150, 243, 0.1)' }
  return <div data-marquee-box="" style={{ ...scaled(marqueeRect(marquee), zoom), ...look }} />
}
