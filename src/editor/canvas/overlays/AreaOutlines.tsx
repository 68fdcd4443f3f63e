import { useEffect, useState, useSyncExternalStore } from 'react'
import { getActiveCanvasSize } from '../../../hooks/editorStore/canvasSize.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import {
  pixelSelectionStore,
  selectionNeedsRaster,
  type AreaDraft,
  type PixelSelection,
} from '../areas/pixelSelection.ts'
import { rasterizeSelectionOnCanvas } from '../areas/rasterize.ts'
import { outlineOf, traceMaskOutline, type AreaShape } from '../areas/shapes.ts'

const overAll = { position: 'absolute', inset: 0, width: '100%', height: '100%', overflow: 'visible' } as const
/** Seen on light and dark alike. */
const Dashes = ({ path }: { path: string }) => (
  <g fill="none">
    <path d={path} stroke="#000000" />
    <path d={path} stroke="#ffffff" strokeDasharray="4 4" />
  </g>
)

function pointsToSvgPath(shape: AreaShape, zoom: number, isClosed: boolean): string {
  const points = outlineOf(shape).map(({ x, y }) => `${(x * zoom).toFixed(1)},${(y * zoom).toFixed(1)}`)
  return points.length < 2 ? '' : `M ${points.join(' L ')}${isClosed ? ' Z' : ''}`
}

/** Several shapes show the edge of what they make together. */
function useTracedEdge(selection: PixelSelection | null, zoom: number): string {
  const [traced, setTraced] = useState<{ selection: PixelSelection; zoom: number; path: string } | null>(null)
  const isPlain = !selection || !selectionNeedsRaster(selection)
  useEffect(() => {
    const { layers } = useEditorStore.getState()
    const layer = layers.find(({ id }) => id === selection?.layerId)
    if (!selection || isPlain || !layer) return
    let isCurrent = true
    const ground = { layer, layers, design: getActiveCanvasSize(useEditorStore.getState()) }
    const step = Math.max(1, Math.round(1 / (zoom || 1)))
    rasterizeSelectionOnCanvas(selection, ground).then(
      (coverage) => isCurrent && setTraced({ selection, zoom, path: traceMaskOutline(coverage, step, zoom) }),
      (error: unknown) => console.warn('[canvas] The selected area could not be outlined:', error),
    )
    return () => {
      isCurrent = false
    }
  }, [selection, zoom, isPlain])
  if (isPlain) return selection ? pointsToSvgPath(selection.ops[0]!.shape, zoom, true) : ''
  return traced?.selection === selection && traced.zoom === zoom ? traced.path : ''
}

/** The marked area, and the one that is being drawn. */
export function AreaOutlines() {
  const { selection, draft } = useSyncExternalStore(pixelSelectionStore.subscribe, pixelSelectionStore.get)
  const zoom = useEditorStore((state) => state.cameraZoom)
  const edge = useTracedEdge(selection, zoom)
  if (!selection && !draft) return null
  return (
    <svg data-area-outlines="" style={overAll}>
      {edge && <Dashes path={edge} />}
      {draft && draft.kind !== 'smart' && (
        <Dashes path={pointsToSvgPath(draft.shape, zoom, draft.kind !== 'polygon')} />
      )}
      {draft?.kind === 'smart' && <SmartStroke draft={draft} zoom={zoom} />}
    </svg>
  )
}

function SmartStroke({ draft, zoom }: { draft: AreaDraft; zoom: number }) {
  const layer = useEditorStore(({ layers }) => layers.find(({ id }) => id === draft.layerId))
  return (
    layer && (
      <path
        d={pointsToSvgPath(draft.shape, zoom, false)}
        fill="none"
        stroke="#4a9eff77"
        strokeLinecap="round"
        strokeLinejoin="round"
        strokeWidth={2 * zoom * pixelSelectionStore.getBrushRadius(layer)}
      />
    )
  )
}
