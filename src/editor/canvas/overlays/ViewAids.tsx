import type { CSSProperties } from 'react'
import { getActiveCanvasSize } from '../../../hooks/editorStore/canvasSize.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { ratioOf, shownPlatform, zoneRect } from '../safeAreas.ts'

const absolute = { position: 'absolute' } as const
const whole = { ...absolute, inset: 0 } as const

export function LayoutGrid() {
  const isShown = useEditorStore((state) => state.gridVisible)
  const cell = useEditorStore((state) => Math.max(2, state.gridSize * state.cameraZoom))
  if (!isShown) return null
  const line = (to: string) => `linear-gradient(to ${to}, rgba(99, 130, 191, 0.30) 1px, transparent 1px)`
  return (
    <div
      data-canvas-grid=""
      style={{
        ...whole,
        backgroundImage: `${line('right')}, ${line('bottom')}`,
        backgroundSize: `${cell}px 100%, 100% ${cell}px`,
      }}
    />
  )
}

/** Below this, a zone has no room for its words. */
const labelFromPx = 22
const warm = '#F5C4B3'
const chip: CSSProperties = {
  ...absolute,
  right: 0,
  bottom: '100%',
  padding: '2px 6px',
  borderRadius: 4,
  fontSize: 11,
  whiteSpace: 'nowrap',
  color: warm,
  background: 'rgba(40,20,12,0.7)',
}

export function SafeAreas() {
  const isShown = useEditorStore((state) => state.safeAreaVisible)
  const chosenId = useEditorStore((state) => state.safeAreaPlatformId)
  const zoom = useEditorStore((state) => state.cameraZoom)
  const width = useEditorStore((state) => getActiveCanvasSize(state).width)
  const height = useEditorStore((state) => getActiveCanvasSize(state).height)
  const platform = isShown ? shownPlatform(ratioOf({ width, height }), chosenId) : null
  if (!platform) return null
  return (
    <div data-safe-area-overlay="" style={whole}>
      {platform.zones.map((zone) => {
        const rect = zoneRect(zone, { width, height })
        const thicknessPx = zoom * (zone.edge === 'top' || zone.edge === 'bottom' ? rect.height : rect.width)
        return (
          <div
            key={zone.edge}
            style={{
              ...absolute,
              left: rect.x * zoom,
              top: rect.y * zoom,
              width: rect.width * zoom,
              height: rect.height * zoom,
              display: 'flex',
              alignItems: zone.edge === 'bottom' ? 'flex-end' : 'flex-start',
              justifyContent: 'center',
              background: 'rgba(216, 90, 48, 0.18)',
              boxShadow: 'inset 0 0 0 1px rgba(240, 153, 123, 0.9)',
            }}
          >
            {thicknessPx > labelFromPx && (
              <span
                style={{
                  padding: '3px 4px',
                  fontSize: 10,
                  color: warm,
                  overflow: 'hidden',
                  textOverflow: 'ellipsis',
                  whiteSpace: 'nowrap',
                }}
              >
                {zone.label}
              </span>
            )}
          </div>
        )
      })}
      <div style={chip}>{platform.label}</div>
    </div>
  )
}

const pink = 'rgba(236, 72, 153, 0.85)'
const thirds = { background: 'rgba(255, 255, 255, 0.75)', boxShadow: '0 0 0 0.5px rgba(0, 0, 0, 0.45)' }
const centre = { background: pink, boxShadow: '0 0 0 0.5px rgba(0, 0, 0, 0.35)' }

const Cross = ({ at, look }: { at: string; look: CSSProperties }) => (
  <>
    <div style={{ ...absolute, ...look, left: at, top: 0, bottom: 0, width: 1 }} />
    <div style={{ ...absolute, ...look, top: at, left: 0, right: 0, height: 1 }} />
  </>
)

export function CompositionGuides() {
  const showsThirds = useEditorStore((state) => state.thirdsVisible)
  const showsCentre = useEditorStore((state) => state.centerVisible)
  if (!showsThirds && !showsCentre) return null
  return (
    <div data-composition-overlay="" style={whole}>
      {showsThirds && ['33.3333%', '66.6667%'].map((at) => <Cross key={at} at={at} look={thirds} />)}
      {showsCentre && (
        <>
          <Cross at="50%" look={centre} />
          <div
            style={{
              ...absolute,
              left: 'calc(50% - 7px)',
              top: 'calc(50% - 7px)',
              width: 14,
              height: 14,
              boxSizing: 'border-box',
              borderRadius: '50%',
              border: `1.5px solid ${pink}`,
            }}
          />
        </>
      )}
    </div>
  )
}
