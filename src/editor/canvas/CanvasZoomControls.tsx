import Add from '@mui/icons-material/Add'
import FitScreenOutlined from '@mui/icons-material/FitScreenOutlined'
import Remove from '@mui/icons-material/Remove'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Divider from '@mui/material/Divider'
import IconButton from '@mui/material/IconButton'
import SvgIcon from '@mui/material/SvgIcon'
import Tooltip from '@mui/material/Tooltip'
import type { ReactElement } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { CanvasViewMenu } from './CanvasViewMenu.tsx'

const zoomStep = 1.25
const narrowPanelPx = 260

const Magnet = () => (
  <SvgIcon fontSize="small">
    <path d="M5 3h4v9a3 3 0 0 0 6 0V3h4v9a7 7 0 0 1-14 0V3Zm1.5 1.5v3h1v-3h-1Zm10 0v3h1v-3h-1Z" />
  </SvgIcon>
)

interface ToolProps {
  name: string
  isOn?: boolean
  onClick: () => void
  children: ReactElement
}
const Tool = ({ name, isOn, onClick, children }: ToolProps) => (
  <Tooltip title={name}>
    <IconButton
      size="small"
      aria-label={name}
      {...(isOn !== undefined && { 'aria-pressed': isOn })}
      onClick={onClick}
      sx={{ p: '4px', ...(isOn && { color: 'var(--accent-main)', bgcolor: 'rgba(74, 158, 255, 0.14)' }) }}
    >
      {children}
    </IconButton>
  </Tooltip>
)

const footer = { width: '100%', px: 1, py: 0.5, borderTop: '1px solid var(--border-default)' } as const
const floating = {
  position: 'absolute',
  right: 12,
  // Higher up it would cover a corner of the slide, which leaves 40 pixels free when it is fitted.
  bottom: 6,
  zIndex: 9,
  px: 0.75,
  bgcolor: 'var(--bg-paper)',
  border: '1px solid var(--border-default)',
  borderRadius: 9999,
  boxShadow: 'var(--shadow-dropdown)',
} as const

interface Props {
  variant?: 'footer' | 'floating'
  panelWidth?: number
}
export function CanvasZoomControls({ variant = 'floating', panelWidth = Infinity }: Props) {
  const zoom = useEditorStore((state) => state.cameraZoom)
  const isSnapping = useEditorStore((state) => state.snapEnabled)
  const state = useEditorStore.getState()
  const isFooter = variant === 'footer'
  return (
    <Box
      role="toolbar"
      aria-label="Zoom"
      sx={{ display: 'flex', alignItems: 'center', gap: 0.25, ...(isFooter ? footer : floating) }}
    >
      <CanvasViewMenu />
      <Tool
        name={isSnapping ? 'Disable Snapping' : 'Enable Snapping'}
        isOn={isSnapping}
        onClick={() => state.setSnapEnabled(!isSnapping)}
      >
        <Magnet />
      </Tool>
      <Divider orientation="vertical" flexItem sx={{ mx: 0.5, my: 0.75 }} />
      <Tool name="Zoom out" onClick={() => state.setCameraZoom(zoom / zoomStep)}>
        <Remove fontSize="small" />
      </Tool>
      <Box
        component="output"
        sx={{ minWidth: 42, textAlign: 'center', fontVariantNumeric: 'tabular-nums', fontSize: 12 }}
      >
        {`${Math.round(zoom * 100)}%`}
      </Box>
      <Tool name="Zoom in" onClick={() => state.setCameraZoom(zoom * zoomStep)}>
        <Add fontSize="small" />
      </Tool>
      {isFooter && <Box sx={{ flex: 1 }} />}
      <Divider orientation="vertical" flexItem sx={{ mx: 0.5, my: 0.75 }} />
      <Tool name="Fit to window" onClick={() => state.fitToScreen(true)}>
        <FitScreenOutlined fontSize="small" />
      </Tool>
      {!(isFooter && panelWidth < narrowPanelPx) && (
        <Button
          size="small"
          color="inherit"
          title="Zoom to 100%"
          onClick={() => state.setCameraZoom(1)}
          sx={{ minWidth: 0, px: 1, py: 0.25, color: 'text.secondary' }}
        >
          100%
        </Button>
      )}
    </Box>
  )
}
