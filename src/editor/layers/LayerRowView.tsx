import ChevronRight from '@mui/icons-material/ChevronRight'
import LockOpen from '@mui/icons-material/LockOpenOutlined'
import Lock from '@mui/icons-material/LockOutlined'
import PaletteOutlined from '@mui/icons-material/PaletteOutlined'
import Visibility from '@mui/icons-material/VisibilityOutlined'
import VisibilityOff from '@mui/icons-material/VisibilityOffOutlined'
import Box from '@mui/material/Box'
import { memo, type MouseEvent, type ReactNode } from 'react'
import type { Layer } from '../../layers/layer.ts'
import { NameField } from '../../ui/fields/NameField.tsx'
import { LayerRowIcon } from './LayerRowIcon.tsx'
import type { DropPosition } from './reorderLayers.ts'

const rowHeightPx = 32

export interface RowActions {
  choose: (layerId: string, keys: Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>) => void
  openMenu: (layerId: string, event: MouseEvent) => void
  toggleOpen: (layerId: string) => void
  toggleDetails: (layerId: string) => void
  toggleVisible: (layerId: string) => void
  toggleLock: (layerId: string) => void
  edit: (layerId: string | null) => void
  rename: (layerId: string, name: string) => void
}
interface Props {
  layer: Layer
  depth: number
  /** Null without anything inside. */
  isOpen: boolean | null
  /** Its fills and styles stand below it. */
  showsDetails: boolean
  isChosen: boolean
  isEditing: boolean
  /** The row that the keys reach. */
  isCurrent: boolean
  drop: DropPosition | null
  actions: RowActions
}

interface ToggleProps {
  name: string
  isOn: boolean
  onClick: () => void
  children: ReactNode
}
const Toggle = ({ name, isOn, onClick, children }: ToggleProps) => (
  <Box
    component="button"
    type="button"
    className={isOn ? undefined : 'quiet'}
    aria-label={name}
    title={name}
    tabIndex={-1}
    onClick={(event) => {
      event.stopPropagation()
      onClick()
    }}
    onDoubleClick={(event) => event.stopPropagation()}
    sx={{
      display: 'grid',
      placeItems: 'center',
      flexShrink: 0,
      width: 24,
      height: 24,
      p: 0,
      color: 'text.secondary',
      bgcolor: 'transparent',
      border: 0,
      borderRadius: 'var(--radius-sm)',
      cursor: 'pointer',
      '& svg': { fontSize: 16 },
      '&:hover': { color: 'text.primary', bgcolor: 'var(--bg-surface)' },
    }}
  >
    {children}
  </Box>
)

const dropMarks: Record<DropPosition, object> = {
  above: { boxShadow: 'inset 0 2px 0 var(--accent-main)' },
  below: { boxShadow: 'inset 0 -2px 0 var(--accent-main)' },
  into: { boxShadow: 'inset 0 0 0 2px var(--accent-main)' },
}

const look = (isChosen: boolean, isHidden: boolean) => ({
  display: 'flex',
  alignItems: 'center',
  gap: 0.5,
  height: rowHeightPx,
  pr: 0.75,
  fontSize: 'var(--font-size-sm)',
  cursor: 'default',
  userSelect: 'none',
  color: isHidden ? 'text.disabled' : 'text.primary',
  bgcolor: isChosen ? 'rgba(74, 158, 255, 0.2)' : 'transparent',
  '&:hover': { bgcolor: isChosen ? 'rgba(74, 158, 255, 0.26)' : 'var(--bg-elevated)' },
  '& .quiet': { opacity: 0.35 },
  '&:hover .quiet, &:focus-within .quiet, &:focus-visible .quiet': { opacity: 1 },
  '&:focus-visible': { outline: '2px solid var(--accent-main)', outlineOffset: -2 },
})

/** One layer in the list. Drawn again only when something of it changes: a slide may have hundreds. */
export const LayerRowView = memo(function LayerRowView(props: Props) {
  const { layer, depth, isOpen, showsDetails, isChosen, isEditing, isCurrent, drop, actions } = props
  const { id, name, visible, locked } = layer
  return (
    <Box
      role="treeitem"
      data-layer-row={id}
      aria-label={[name, !visible && 'hidden', locked && 'locked'].filter(Boolean).join(', ')}
      aria-level={depth + 1}
      aria-selected={isChosen}
      {...(isOpen !== null && { 'aria-expanded': isOpen })}
      tabIndex={isCurrent ? 0 : -1}
      draggable={!isEditing}
      onClick={(event) => actions.choose(id, event)}
      onDoubleClick={() => actions.edit(id)}
      onContextMenu={(event) => actions.openMenu(id, event)}
      style={{ paddingLeft: 6 + depth * 16, ...(drop && dropMarks[drop]) }}
      sx={look(isChosen, !visible)}
    >
      {isOpen === null ? (
        <Box sx={{ width: 20, flexShrink: 0 }} />
      ) : (
        <Toggle name={isOpen ? `Close ${name}` : `Open ${name}`} isOn onClick={() => actions.toggleOpen(id)}>
          <ChevronRight sx={{ transform: isOpen ? 'rotate(90deg)' : 'none' }} />
        </Toggle>
      )}
      <LayerRowIcon layer={layer} />
      {isEditing ? (
        <NameField
          label="Layer name"
          name={layer.name}
          onRename={(name) => actions.rename(layer.id, name)}
          onEnd={() => actions.edit(null)}
        />
      ) : (
        <Box component="span" title={name} sx={{ flex: 1, minWidth: 0, ml: 0.25, typography: 'inherit' }}>
          <Box
            component="span"
            sx={{ display: 'block', overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' }}
          >
            {name}
          </Box>
        </Box>
      )}
      {layer.type !== 'adjustment' && (
        <Toggle
          name={`${showsDetails ? 'Close' : 'Open'} fills and styles of ${name}`}
          isOn={showsDetails}
          onClick={() => actions.toggleDetails(id)}
        >
          <PaletteOutlined color={showsDetails ? 'primary' : 'inherit'} />
        </Toggle>
      )}
      <Toggle name={locked ? `Unlock ${name}` : `Lock ${name}`} isOn={locked} onClick={() => actions.toggleLock(id)}>
        {locked ? <Lock /> : <LockOpen />}
      </Toggle>
      <Toggle
        name={visible ? `Hide ${name}` : `Show ${name}`}
        isOn={!visible}
        onClick={() => actions.toggleVisible(id)}
      >
        {visible ? <Visibility /> : <VisibilityOff />}
      </Toggle>
    </Box>
  )
})
