import '@xyflow/react/dist/style.css'
import TuneOutlined from '@mui/icons-material/TuneOutlined'
import Box from '@mui/material/Box'
import Popover from '@mui/material/Popover'
import { useTheme } from '@mui/material/styles'
import {
  Background,
  BaseEdge,
  ConnectionLineType,
  Controls,
  getSmoothStepPath,
  Handle,
  Position,
  ReactFlow,
  useNodesInitialized,
  useReactFlow,
  type Edge,
  type EdgeProps,
  type Node,
  type NodeChange,
  type NodeProps,
} from '@xyflow/react'
import { useEffect, useState } from 'react'
import { livePalette } from '../../../../ui/theme/livePalette.ts'
import type { PresentingWorkspace } from '../../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { resolveRenderTarget, sourceOf } from '../../outputs/renderGroups.ts'
import { ovcSetDestinationRenderSource, ovcSetDiagramNodePosition } from '../../outputs/routing.ts'
import { IconAction } from '../controls.tsx'
import { layoutRoutingDiagram, outputBox, rendererBox } from './diagramLayout.ts'
import { OutputHeading, OutputSettings } from './OutputRow.tsx'
import { RendererHeading } from './RendererHeading.tsx'
import { useDestinations, useRenderSourceRows } from './useRenderSourceRows.ts'

const nodeLook = (isSelected: boolean) => ({
  bgcolor: 'background.paper',
  color: 'text.primary',
  border: `1px solid ${isSelected ? livePalette.accent : 'var(--border-strong)'}`,
  borderRadius: 'var(--radius-lg)',
})
const handleLook = { width: 12, height: 12, background: livePalette.accent }

function RendererNode({ id, selected }: NodeProps) {
  const row = useRenderSourceRows().find(({ rendererId }) => rendererId === id)
  return (
    <Box sx={{ ...nodeLook(selected), width: rendererBox.width }}>
      {row && <RendererHeading row={row} />}
      <Handle id="out" type="source" position={Position.Right} style={handleLook} />
    </Box>
  )
}

function OutputNode({ id, selected }: NodeProps) {
  const destination = useDestinations().find((one) => one.id === id)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  if (!destination) return null
  const name = `Settings of ${destination.label}`
  return (
    <Box
      sx={{
        ...nodeLook(selected),
        width: outputBox.width,
        minHeight: outputBox.height,
        display: 'flex',
        alignItems: 'center',
        px: 0.5,
      }}
    >
      <Handle id="in" type="target" position={Position.Left} style={handleLook} />
      <OutputHeading destination={destination} />
      <IconAction
        label={name}
        className="nodrag"
        Icon={TuneOutlined}
        aria-haspopup="dialog"
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
      />
      <Popover
        open={anchor !== null}
        // From the top of the window: settings grow as devices are found, and must not leave it then.
        anchorReference="anchorPosition"
        anchorPosition={{ top: 0, left: anchor?.getBoundingClientRect().right ?? 0 }}
        onClose={() => setAnchor(null)}
        className="nokey"
        transformOrigin={{ vertical: 'top', horizontal: 'right' }}
        slotProps={{ paper: { role: 'dialog', 'aria-label': name, sx: { width: 500, p: 2 } } }}
      >
        <OutputSettings destination={destination} />
      </Popover>
    </Box>
  )
}
const nodeTypes = { renderSource: RendererNode, destination: OutputNode }

const bendAfter = 24
/** It bends right behind the renderer, and has its label on the stretch that is its own: wires share the rest. */
function Wire(props: EdgeProps) {
  const { sourceX, targetX, targetY, style, label, labelStyle, labelBgPadding, labelBgBorderRadius } = props
  const [path] = getSmoothStepPath({ ...props, centerX: sourceX + bendAfter })
  const look = { style, label, labelStyle, labelBgPadding, labelBgBorderRadius }
  return <BaseEdge path={path} labelX={(sourceX + bendAfter + targetX) / 2} labelY={targetY} {...look} />
}
const edgeTypes = { wire: Wire }

function useEdges({ destinations, renderSources }: PresentingWorkspace): Edge[] {
  const activeFormatId = useEditorStore((state) => state.ovcActiveFormatId)
  const fileFormats = useEditorStore((state) => state.ovcActivePresentationFile?.availableFormats)
  return destinations.flatMap((destination) => {
    const source = sourceOf(destination, renderSources)
    if (!source) return []
    const { format, formatId: destinationFormatId } = resolveRenderTarget(destination, source, {
      activeFormatId,
      fileFormats,
    })
    return {
      id: `e-${source.id}-${destination.id}`,
      source: source.id,
      target: destination.id,
      type: 'wire',
      animated: destination.status === 'armed',
      label: format?.label ?? destinationFormatId,
      ariaLabel: `${source.label} to ${destination.label}`,
      style: { stroke: livePalette.accent, strokeWidth: 2 },
      labelStyle: { fontSize: 10, fontFamily: 'monospace' },
      labelBgPadding: [6, 3],
      labelBgBorderRadius: 4,
    } satisfies Edge
  })
}

/** A place is saved when its node is let go, never on the way. */
function useNodes(workspace: PresentingWorkspace, focusedId: string | undefined) {
  const [own, setOwn] = useState<Record<string, Partial<Node>>>(focusedId ? { [focusedId]: { selected: true } } : {})
  const places = layoutRoutingDiagram(workspace)
  const nodeOf =
    (type: string) =>
    ({ id, label }: { id: string; label: string }): Node => ({
      id,
      type,
      ariaLabel: label,
      data: {},
      position: places.get(id)!,
      ...own[id],
    })
  const onNodesChange = (changes: Iterable<NodeChange>) => {
    for (const change of changes) {
      const note = (id: string, fields: Partial<Node>) => setOwn((all) => ({ ...all, [id]: { ...all[id], ...fields } }))
      if (change.type === 'dimensions') note(change.id, { measured: change.dimensions })
      if (change.type === 'select') note(change.id, { selected: change.selected })
      if (change.type !== 'position' || !change.position) continue
      note(change.id, { position: change.position })
      if (!change.dragging) ovcSetDiagramNodePosition(change.id, change.position)
    }
  }
  return {
    onNodesChange,
    nodes: [
      ...workspace.renderSources.map(nodeOf('renderSource')),
      ...workspace.destinations.map(nodeOf('destination')),
    ],
  }
}

const fit = { padding: 0.2, maxZoom: 1 }
function FitOnChange({ count, focusedId }: { count: number; focusedId: string | undefined }) {
  const { fitView } = useReactFlow()
  const isMeasured = useNodesInitialized()
  const [firstCount] = useState(count)
  const framed = count === firstCount && focusedId
  useEffect(() => {
    const view = framed ? { nodes: [{ id: framed }], padding: 0.4, maxZoom: 1.2 } : fit
    if (isMeasured && count) void fitView({ ...view, duration: 300 })
  }, [isMeasured, count, framed, fitView])
  return null
}

/** Renderers and outputs as boxes; a wire from one to the other routes it. */
export function RoutingDiagram({ focusedId }: { focusedId: string | undefined }) {
  const workspace = useEditorStore((state) => state.ovcWorkspace!)
  const { nodes, onNodesChange } = useNodes(workspace, focusedId)
  return (
    <ReactFlow
      className={useTheme().palette.mode}
      nodes={nodes}
      edges={useEdges(workspace)}
      nodeTypes={nodeTypes}
      edgeTypes={edgeTypes}
      onNodesChange={onNodesChange}
      onConnect={({ source, target }) => void ovcSetDestinationRenderSource(target, source)}
      connectionLineType={ConnectionLineType.SmoothStep}
      deleteKeyCode={null}
      edgesFocusable={false}
      minZoom={0.3}
      maxZoom={1.8}
      fitView
      fitViewOptions={fit}
      proOptions={{ hideAttribution: true }}
    >
      <Background gap={22} size={1.4} />
      <Controls showInteractive={false} />
      <FitOnChange count={nodes.length} focusedId={nodes.find(({ id }) => id === focusedId)?.id} />
    </ReactFlow>
  )
}
