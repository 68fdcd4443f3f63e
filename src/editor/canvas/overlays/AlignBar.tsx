import AlignHorizontalCenter from '@mui/icons-material/AlignHorizontalCenter'
import AlignHorizontalLeft from '@mui/icons-material/AlignHorizontalLeft'
import AlignHorizontalRight from '@mui/icons-material/AlignHorizontalRight'
import AlignVerticalBottom from '@mui/icons-material/AlignVerticalBottom'
import AlignVerticalCenter from '@mui/icons-material/AlignVerticalCenter'
import AlignVerticalTop from '@mui/icons-material/AlignVerticalTop'
import CropLandscape from '@mui/icons-material/CropLandscape'
import HighlightAlt from '@mui/icons-material/HighlightAlt'
import SvgIcon from '@mui/material/SvgIcon'
import Box from '@mui/material/Box'
import Divider from '@mui/material/Divider'
import IconButton from '@mui/material/IconButton'
import { useState, type ComponentType } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { unionOfRects } from '../../../geometry/transform.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { listOutermost } from '../../../layers/layerTree.ts'
import { alignSelectedLayers, distributeSelectedLayers, type AlignTarget } from '../align.ts'
import { rotatedLayerBounds, getLayerFrame, placeLayers } from '../stage.ts'

interface ButtonProps {
  title: string
  Icon: ComponentType<{ sx?: object }>
  onClick: () => void
  isOn?: boolean
  isDisabled?: boolean
}
/** `aria-disabled` in place of `disabled`: the words that say why must still show. */
const Button = ({ title, Icon, onClick, isOn, isDisabled = false }: ButtonProps) => (
  <IconButton
    size="small"
    title={title}
    aria-label={title}
    aria-disabled={isDisabled}
    {...(isOn !== undefined && { 'aria-pressed': isOn })}
    onClick={() => !isDisabled && onClick()}
    sx={{
      p: '5px',
      borderRadius: 1,
      ...(isOn && { bgcolor: 'rgba(33, 150, 243, 0.3)', '&:hover': { bgcolor: 'rgba(33, 150, 243, 0.4)' } }),
      ...(isDisabled && { opacity: 0.4 }),
    }}
  >
    <Icon sx={{ fontSize: 18 }} />
  </IconButton>
)

const HorizontalDistribute = ({ sx }: { sx?: object }) => (
  <SvgIcon {...(sx && { sx })}>
    <path d="M3 3h2v18H3zm16 0h2v18h-2zM10 7h4v10h-4z" />
  </SvgIcon>
)
const VerticalDistribute = ({ sx }: { sx?: object }) => <HorizontalDistribute sx={{ ...sx, rotate: '90deg' }} />

const edges = [
  ['left', 'Align Left', AlignHorizontalLeft],
  ['center', 'Align Center', AlignHorizontalCenter],
  ['right', 'Align Right', AlignHorizontalRight],
  ['top', 'Align Top', AlignVerticalTop],
  ['middle', 'Align Middle', AlignVerticalCenter],
  ['bottom', 'Align Bottom', AlignVerticalBottom],
] as const
const axes = [
  ['horizontal', 'Distribute Horizontally', HorizontalDistribute],
  ['vertical', 'Distribute Vertically', VerticalDistribute],
] as const
const gapPx = 14
/** It stays in sight when what is chosen reaches beyond the window. */
const room = { halfWidth: 170, height: 48 }

/** Above the middle of what is chosen; nothing while a hand moves it. */
function placeOf(state: EditorState): { x: number; y: number; count: number } | null {
  const { layers, selectedLayerIds, isDragging, transformInProgress, cameraZoom: zoom } = state
  if (selectedLayerIds.length < 2 || isDragging || transformInProgress) return null
  const chosen = listOutermost(placeLayers(layers).tree, selectedLayerIds)
  if (chosen.length < 2) return null
  const { x, y, width } = unionOfRects(chosen.map((layer) => rotatedLayerBounds(getLayerFrame(layer, layers))))
  return { x: (x + width / 2) * zoom, y: y * zoom, count: chosen.length }
}

export function AlignBar() {
  const place = useEditorStore(useShallow(placeOf))
  const [target, setTarget] = useState<AlignTarget>('selection')
  if (!place) return null
  const isFew = place.count < 3
  return (
    <Box
      role="toolbar"
      aria-label="Align"
      data-toolbar="floating"
      onPointerDown={(event) => event.stopPropagation()}
      style={{
        left: `clamp(var(--view-left) + ${room.halfWidth}px, ${place.x}px, var(--view-right) - ${room.halfWidth}px)`,
        top: `max(var(--view-top) + ${room.height}px, ${place.y - gapPx}px)`,
      }}
      sx={{
        position: 'absolute',
        transform: 'translate(-50%, -100%)',
        zIndex: 1000,
        display: 'flex',
        pointerEvents: 'auto',
        p: '3px',
        bgcolor: 'var(--bg-paper)',
        border: '1px solid var(--border-default)',
        borderRadius: 'var(--radius-lg)',
        boxShadow: 'var(--shadow-dropdown)',
        cursor: 'default',
      }}
    >
      <Button
        title="Align to Selection"
        Icon={HighlightAlt}
        isOn={target === 'selection'}
        onClick={() => setTarget('selection')}
      />
      <Button
        title="Align to Artboard"
        Icon={CropLandscape}
        isOn={target === 'artboard'}
        onClick={() => setTarget('artboard')}
      />
      <Divider orientation="vertical" flexItem sx={{ mx: 0.5 }} />
      {edges.map(([edge, title, Icon]) => (
        <Button key={edge} title={title} Icon={Icon} onClick={() => alignSelectedLayers(edge, target)} />
      ))}
      <Divider orientation="vertical" flexItem sx={{ mx: 0.5 }} />
      {axes.map(([axis, title, Icon]) => (
        <Button
          key={axis}
          title={isFew ? `${title} (needs 3+ layers)` : title}
          Icon={Icon}
          isDisabled={isFew}
          onClick={() => distributeSelectedLayers(axis)}
        />
      ))}
    </Box>
  )
}
