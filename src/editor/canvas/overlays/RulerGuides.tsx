import type { PointerEvent } from 'react'
import type { Guide } from '../../../hooks/editorStore/guidesSlice.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { followPointer, guidePosition } from '../guideDrag.ts'

const gripPx = 18
const linePx = 2
const nudges: Record<Guide['axis'], Record<string, number>> = {
  x: { ArrowLeft: -1, ArrowRight: 1 },
  y: { ArrowUp: -1, ArrowDown: 1 },
}

function Strip({ guide, zoom, formatId }: { guide: Guide; zoom: number; formatId: string }) {
  const { id, axis, position } = guide
  const state = useEditorStore.getState()
  const start = (event: PointerEvent<HTMLElement>) => {
    event.preventDefault()
    event.stopPropagation()
    event.currentTarget.setPointerCapture(event.pointerId)
    const stage = event.currentTarget.parentElement!.getBoundingClientRect()
    followPointer(
      (at) => state.moveGuide(formatId, id, guidePosition(axis, at, stage, true)),
      () => state.persistGuides(),
    )
  }
  const isUpright = axis === 'x'
  const at = position * zoom - gripPx / 2
  const line = { position: 'absolute', background: '#19b6e6', boxShadow: '0 0 0 0.5px rgba(0,0,0,0.35)' } as const
  return (
    <div
      data-guide-id={id}
      role="slider"
      tabIndex={0}
      aria-label={isUpright ? 'Vertical guide' : 'Horizontal guide'}
      aria-orientation={isUpright ? 'horizontal' : 'vertical'}
      aria-valuenow={position}
      title="Drag to move · double-click to delete"
      onPointerDown={start}
      onDoubleClick={(event) => {
        event.stopPropagation()
        state.removeGuide(formatId, id)
      }}
      onKeyDown={(event) => {
        const by = nudges[axis][event.key]
        if (event.key === 'Delete' || event.key === 'Backspace') state.removeGuide(formatId, id)
        else if (by) {
          state.moveGuide(formatId, id, position + by * (event.shiftKey ? 10 : 1))
          state.persistGuides()
        }
      }}
      style={{
        position: 'absolute',
        pointerEvents: 'auto',
        cursor: isUpright ? 'ew-resize' : 'ns-resize',
        ...(isUpright
          ? { left: at, top: 0, bottom: 0, width: gripPx }
          : { top: at, left: 0, right: 0, height: gripPx }),
      }}
    >
      <div
        style={{
          ...line,
          ...(isUpright
            ? { left: (gripPx - linePx) / 2, width: linePx, top: 0, bottom: 0 }
            : { top: (gripPx - linePx) / 2, height: linePx, left: 0, right: 0 }),
        }}
      />
    </div>
  )
}

const none: Guide[] = []
export function RulerGuides() {
  const isShown = useEditorStore((state) => state.guidesVisible)
  const formatId = useEditorStore((state) => state.activeFormatId)
  const guides = useEditorStore((state) => state.guidesByFormat[formatId] ?? none)
  const zoom = useEditorStore((state) => state.cameraZoom)
  if (!isShown || !guides.length) return null
  return (
    <div data-canvas-guides="" style={{ position: 'absolute', inset: 0 }}>
      {guides.map((guide) => (
        <Strip key={guide.id} guide={guide} zoom={zoom} formatId={formatId} />
      ))}
    </div>
  )
}
