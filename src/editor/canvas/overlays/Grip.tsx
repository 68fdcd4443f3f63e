import Box from '@mui/material/Box'
import { useSyncExternalStore, type CSSProperties, type ReactNode } from 'react'
import type { Point } from '../../../fills/fill.ts'
import { boundsOfPoints } from '../../../geometry/transform.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { dragOverlay } from '../dragOverlay.ts'
import { pointOnSlide } from '../stage.ts'

const watchDrag = (redraw: () => void) => dragOverlay.subscribe(redraw)

export interface ShownLayer {
  layer: Layer
  layers: Layer[]
  zoom: number
  /** A point of the layer's box in pixels of the stage. */
  onStage: (point: Point) => Point
}

/** A layer as a running drag shows it. Only for overlays that are there while they have something to show. */
export function useOverlaidLayer(layerId: string): ShownLayer | null {
  const stored = useEditorStore((state) => state.layers)
  const zoom = useEditorStore((state) => state.cameraZoom)
  useSyncExternalStore(watchDrag, dragOverlay.getRevision)
  const layers = dragOverlay.applyToAll(stored)
  const layer = layers.find(({ id }) => id === layerId)
  if (!layer) return null
  const onStage = (point: Point) => {
    const { x, y } = pointOnSlide(layer, layers, point)
    return { x: x * zoom, y: y * zoom }
  }
  return { layer, layers, zoom, onStage }
}

interface GripProps {
  id: string
  /** In pixels of the stage: a grip keeps its size and shape however its layer is stretched. */
  at: Point
  sizePx: number
  title?: string
  look: CSSProperties
  /** Further marks of the element. */
  marks?: Record<`data-${string}`, string>
}

/** Marks where a drag begins: the press goes on to the canvas, which reads the id. */
export const Grip = ({ id, at, sizePx, title, look, marks }: GripProps) => (
  <div
    {...marks}
    data-handle-id={id}
    title={title}
    style={{
      position: 'absolute',
      left: at.x - sizePx / 2,
      top: at.y - sizePx / 2,
      width: sizePx,
      height: sizePx,
      boxSizing: 'border-box',
      borderRadius: '50%',
      boxShadow: '0 0 3px rgba(0, 0, 0, 0.6)',
      cursor: 'move',
      ...look,
    }}
  />
)

/** For lines over the slide, in pixels of the stage. */
export const Lines = ({ children }: { children: ReactNode }) => (
  <svg fill="none" style={{ position: 'absolute', inset: 0, width: '100%', height: '100%', overflow: 'visible' }}>
    {children}
  </svg>
)

export const pointList = (points: readonly Point[]): string =>
  points.map(({ x, y }) => `${x.toFixed(2)},${y.toFixed(2)}`).join(' ')

interface BarProps {
  points: readonly Point[]
  name: string
  /** The edit mode that it belongs to. */
  mode?: string
  children: ReactNode
}
/** A small bar under the lowest of some points of the stage. It stays in sight, and its presses are its own. */
export function BarBelow({ points, name, mode, children }: BarProps) {
  const { x, y, width, height } = boundsOfPoints(points)
  return (
    <Box
      role="toolbar"
      aria-label={name}
      data-own-surface=""
      data-active-mode-bar={mode}
      style={{
        left: `clamp(var(--view-left) + 100px, ${x + width / 2}px, var(--view-right) - 100px)`,
        top: `min(var(--view-bottom) - 44px, ${y + height + 16}px)`,
      }}
      sx={{
        position: 'absolute',
        transform: 'translateX(-50%)',
        zIndex: 10,
        display: 'flex',
        alignItems: 'center',
        gap: 1,
        px: 1,
        py: 0.25,
        fontSize: 'var(--font-size-sm)',
        whiteSpace: 'nowrap',
        pointerEvents: 'auto',
        cursor: 'default',
        bgcolor: 'var(--bg-paper)',
        border: '1px solid var(--border-default)',
        borderRadius: 'var(--radius-lg)',
        boxShadow: 'var(--shadow-dropdown)',
      }}
    >
      {children}
    </Box>
  )
}
