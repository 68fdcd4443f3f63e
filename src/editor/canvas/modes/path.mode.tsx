import { useEffect, useSyncExternalStore } from 'react'
import { isInDialog, isEditableTarget, onKeys } from '../../../ui/keys/keyRouter.ts'
import { serializePathData, type NodeRef, type PathNode } from '../../../geometry/editablePath.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { layerFramePlacement } from '../layerFramePlacement.ts'
import { dragOverlay } from '../dragOverlay.ts'
import type { EditMode } from '../editModes.ts'
import { chosenNode, deleteChosenNode, handleId, pathOfLayer, startPathDrag, toggleNode } from './pathDrag.ts'

const blue = '#2196f3'
const sizePx = { node: 9, handle: 8 }

const watchDrag = (redraw: () => void) => dragOverlay.subscribe(redraw)

function leave(): void {
  chosenNode.clear()
  useEditorStore.getState().exitActiveMode()
}

interface NodeProps {
  at: NodeRef
  node: PathNode
  zoom: number
  isChosen: boolean
}
function NodeMarks({ at, node, zoom, isChosen }: NodeProps) {
  const [x, y] = [node.x * zoom, node.y * zoom]
  const half = sizePx.node / 2
  const ends = isChosen ? (['handleIn', 'handleOut'] as const).filter((name) => node[name]) : []
  const take = { pointerEvents: 'auto', cursor: 'move' } as const
  return (
    <>
      {ends.map((name) => {
        const end = { cx: x + node[name]!.x * zoom, cy: y + node[name]!.y * zoom }
        return (
          <g key={name}>
            <line x1={x} y1={y} x2={end.cx} y2={end.cy} stroke={blue} />
            <circle
              {...end}
              r={sizePx.handle / 2}
              fill={blue}
              stroke="#fff"
              data-handle-id={handleId(name, at)}
              style={take}
            />
          </g>
        )
      })}
      <rect
        x={x - half}
        y={y - half}
        width={sizePx.node}
        height={sizePx.node}
        rx={node.handleIn || node.handleOut ? half : 1}
        fill={isChosen ? blue : '#ffffff'}
        stroke={isChosen ? '#ffffff' : blue}
        strokeWidth={1.5}
        data-handle-id={handleId('node', at)}
        style={take}
      />
    </>
  )
}

function usePathKeys(hasPath: boolean): void {
  useEffect(() => {
    if (!hasPath) return leave()
    return onKeys('overlay', ({ key, target }) => {
      if (isEditableTarget(target) || isInDialog(target)) return false
      if (key === 'Escape' || key === 'Enter') leave()
      else if (key === 'Delete' || key === 'Backspace') deleteChosenNode()
      else return false
      return true
    })
  }, [hasPath])
}

/** The nodes of a path, to be moved one by one. A double-click bends a corner or straightens a curve. */
function PathNodes({ layerId }: { layerId: string | null }) {
  const stored = useEditorStore((state) => state.layers)
  const zoom = useEditorStore((state) => state.cameraZoom)
  const chosen = useSyncExternalStore(chosenNode.subscribe, chosenNode.get)
  useSyncExternalStore(watchDrag, dragOverlay.getRevision)
  const layers = dragOverlay.applyToAll(stored)
  const layer = layers.find(({ id }) => id === layerId)
  const path = layer && pathOfLayer(layer)
  usePathKeys(Boolean(path))
  if (!layer || !path) return null
  const outline = serializePathData(path)
  return (
    <svg
      data-path-nodes=""
      style={{ position: 'absolute', overflow: 'visible', ...layerFramePlacement(layer, layers, zoom) }}
    >
      <path d={outline} transform={`scale(${zoom})`} fill="none" stroke={blue} vectorEffect="non-scaling-stroke" />
      {path.subpaths.flatMap(({ nodes }, sub) =>
        nodes.map((node, index) => (
          <NodeMarks
            key={`${sub}/${index}`}
            at={{ sub, index }}
            node={node}
            zoom={zoom}
            isChosen={chosen?.sub === sub && chosen.index === index}
          />
        )),
      )}
    </svg>
  )
}

function PathMode() {
  const { kind, layerId } = useEditorStore((state) => state.activeMode)
  return kind === 'path' && <PathNodes layerId={layerId} />
}

export default {
  kind: 'path',
  Overlay: PathMode,
  leave,
  handles: ['path-', startPathDrag],
  openHandle: toggleNode,
} satisfies EditMode
