import AlignHorizontalCenterIcon from '@mui/icons-material/AlignHorizontalCenter'
import ContentCutIcon from '@mui/icons-material/ContentCut'
import DataArrayIcon from '@mui/icons-material/DataArray'
import MyLocationIcon from '@mui/icons-material/MyLocation'
import NearMeOutlinedIcon from '@mui/icons-material/NearMeOutlined'
import PanToolOutlinedIcon from '@mui/icons-material/PanToolOutlined'
import ZoomInIcon from '@mui/icons-material/ZoomIn'
import Box from '@mui/material/Box'
import Divider from '@mui/material/Divider'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import type { ComponentType } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { playheadNow } from './editPlayback.ts'
import { toolKeys } from './editShortcuts.ts'
import { tlSetInOut, tlSetTool, tlToggleFollowPlayhead, tlToggleSnapping } from './timelineActions.ts'

const { getState } = useEditorStore
const tools = [
  ['select', 'Select', NearMeOutlinedIcon],
  ['blade', 'Blade', ContentCutIcon],
  ['hand', 'Hand', PanToolOutlinedIcon],
  ['zoom', 'Zoom', ZoomInIcon],
] as const

function RailToolButton({
  id,
  label,
  hint,
  Icon,
  isOn,
  onClick,
}: {
  id: string
  label: string
  hint?: string
  Icon: ComponentType<{ fontSize: 'small' }>
  isOn: boolean
  onClick: () => void
}) {
  return (
    <Tooltip title={hint ? `${label} (${hint})` : label} placement="right" disableInteractive>
      <IconButton
        aria-label={label}
        aria-pressed={isOn}
        data-testid={`edit-tool-${id}`}
        data-active={isOn}
        color={isOn ? 'primary' : 'default'}
        onClick={onClick}
        sx={{ p: 0.75, borderRadius: 1, bgcolor: isOn ? 'action.selected' : undefined }}
      >
        <Icon fontSize="small" />
      </IconButton>
    </Tooltip>
  )
}

export function EditToolRail({ endMs }: { endMs: number }) {
  const [tool, snaps, follows, isMarked] = useEditorStore(
    useShallow((state) => [state.tlTool, state.tlSnapping, state.tlFollowPlayhead, state.tlInOut !== null] as const),
  )
  return (
    <Box
      data-testid="edit-tool-rail"
      sx={{
        alignSelf: 'start',
        maxHeight: '100%',
        display: 'grid',
        gap: 0.25,
        p: 0.5,
        overflowY: 'auto',
        scrollbarWidth: 'none',
        bgcolor: 'var(--bg-paper)',
        borderRadius: 'var(--radius-lg)',
      }}
    >
      {tools.map(([id, label, Icon]) => (
        <RailToolButton
          key={id}
          {...{ id, label, Icon }}
          hint={toolKeys[id].toUpperCase()}
          isOn={tool === id}
          onClick={() => tlSetTool(id)}
        />
      ))}
      <Divider />
      <RailToolButton
        id="snapping"
        label="Snapping"
        hint="S"
        Icon={AlignHorizontalCenterIcon}
        isOn={snaps}
        onClick={tlToggleSnapping}
      />
      <RailToolButton
        id="follow"
        label="Follow playhead"
        Icon={MyLocationIcon}
        isOn={follows}
        onClick={tlToggleFollowPlayhead}
      />
      <RailToolButton
        id="inout"
        label="In / Out"
        hint="I, O · ⌥X clears"
        Icon={DataArrayIcon}
        isOn={isMarked}
        onClick={() => tlSetInOut(getState().tlInOut ? null : [playheadNow(), endMs])}
      />
    </Box>
  )
}
