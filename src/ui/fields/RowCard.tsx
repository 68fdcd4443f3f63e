import Close from '@mui/icons-material/Close'
import ExpandMore from '@mui/icons-material/ExpandMore'
import VisibilityOff from '@mui/icons-material/VisibilityOffOutlined'
import Visibility from '@mui/icons-material/VisibilityOutlined'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Divider from '@mui/material/Divider'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import { useEffect, useRef, useState, type KeyboardEvent, type MouseEvent, type ReactNode } from 'react'
import { onKeys } from '../keys/keyRouter.ts'
import { FieldButton } from './FieldButton.tsx'
import { stackLook } from './fieldLayout.tsx'
import { focusRing } from './fieldLook.ts'
import { RowGrip } from './RowGrip.tsx'
import type { RowDrag } from './useListDrag.ts'

export interface RowCardProps {
  label: string
  /** What the row's menu calls it, such as "Fill"; its label when absent. */
  menuLabel?: string
  /** On the right, such as an opacity. */
  summary?: string | undefined
  icon?: ReactNode
  /** Controls of its own between the icon and the name, such as a colour. */
  lead?: ReactNode
  /** Controls of its own after the name. */
  trail?: ReactNode
  /** Of the icon, the name and the border. */
  accent?: string | undefined
  isVisible: boolean
  onToggleVisibility: () => void
  isExpanded: boolean
  onToggleExpanded: () => void
  onDelete: () => void
  onDuplicate?: (() => void) | undefined
  onCopy?: () => void
  drag?: RowDrag | undefined
  /** Without a border, as in a tree. */
  isFlat?: boolean
  /** Further marks of the row's element. */
  marks?: Record<`data-${string}`, string>
  children?: ReactNode
}

function FillRowMenu({
  place,
  onClose,
  row,
}: {
  place: { left: number; top: number }
  onClose: () => void
  row: RowCardProps
}) {
  const { label, menuLabel = label, onDuplicate } = row
  const item = (name: string, act: () => void, color?: string) => (
    <MenuItem
      sx={{ color }}
      onClick={() => {
        onClose()
        act()
      }}
    >
      {`${name} ${menuLabel}`}
    </MenuItem>
  )
  return (
    <Menu
      open
      onClose={onClose}
      transitionDuration={0}
      anchorReference="anchorPosition"
      anchorPosition={place}
      slotProps={{ list: { dense: true }, paper: { sx: { minWidth: 160 } } }}
    >
      {onDuplicate && item('Duplicate', onDuplicate)}
      {row.onCopy && item('Copy', row.onCopy)}
      {item(row.isVisible ? 'Hide' : 'Show', row.onToggleVisibility)}
      <Divider />
      {item('Delete', row.onDelete, 'error.main')}
    </Menu>
  )
}

const titleLook = {
  ...focusRing,
  flex: 1,
  minWidth: 0,
  height: 30,
  gap: 0.75,
  pl: 0.25,
  fontSize: 'var(--font-size-sm)',
  textAlign: 'left',
  '& svg': { flexShrink: 0, fontSize: 16 },
}
const cut = { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' } as const
const isOwnKey = ({ key, altKey }: Pick<KeyboardEvent, 'key' | 'altKey'>) =>
  altKey && (key === 'ArrowUp' || key === 'ArrowDown')

function Title({ label, summary, icon, accent, isVisible, isExpanded, onToggleExpanded, drag }: RowCardProps) {
  const button = useRef<HTMLButtonElement>(null)
  const [hasFocus, setHasFocus] = useState(false)
  // Through the router, or the same keys would nudge the layer first.
  useEffect(() => {
    if (!hasFocus || !drag) return undefined
    return onKeys('overlay', (event) => {
      if (event.target !== button.current || !isOwnKey(event)) return false
      drag.onStep(event.key === 'ArrowUp' ? -1 : 1)
      return true
    })
  }, [hasFocus, drag])
  return (
    <ButtonBase
      ref={button}
      aria-label={summary ? `${label}, ${summary}` : label}
      aria-expanded={isExpanded}
      onClick={onToggleExpanded}
      onFocus={() => setHasFocus(true)}
      onBlur={() => setHasFocus(false)}
      sx={{ ...titleLook, color: accent ?? 'text.primary', opacity: isVisible ? 1 : 0.5 }}
    >
      {icon}
      <Box sx={{ ...cut, flex: '1 0 auto', maxWidth: summary ? '70%' : 'calc(100% - 40px)' }}>{label}</Box>
      <Box sx={{ ...cut, ml: 'auto', fontSize: 'var(--font-size-xs)', color: 'text.secondary' }}>{summary}</Box>
      <ExpandMore
        sx={{
          color: 'text.secondary',
          transition: 'transform 0.2s',
          transform: isExpanded ? 'rotate(180deg)' : 'none',
        }}
      />
    </ButtonBase>
  )
}

/** One fill, style, mask or motion of a layer, which opens to its controls. */
export function RowCard(props: RowCardProps) {
  const { label, lead, trail, accent, isVisible, isExpanded, drag, isFlat = false, children } = props
  const [menu, setMenu] = useState<{ left: number; top: number } | null>(null)
  const openMenu = (event: MouseEvent) => {
    event.preventDefault()
    setMenu({ left: event.clientX, top: event.clientY })
  }
  const card = useRef<HTMLElement>(null)
  // In a long panel its controls would open below the edge.
  useEffect(() => {
    if (isExpanded) card.current!.scrollIntoView({ block: 'nearest' })
  }, [isExpanded])
  const borderColor = accent ? `color-mix(in srgb, ${accent} 30%, transparent)` : 'var(--border-default)'
  return (
    <Box
      ref={card}
      role="group"
      aria-label={label}
      {...drag?.marks}
      {...props.marks}
      sx={{ minWidth: 0, borderRadius: 'var(--radius-sm)', opacity: drag?.isDragged ? 0.5 : 1 }}
      style={isFlat ? {} : { border: `1px solid ${borderColor}` }}
    >
      <Box onContextMenu={openMenu} sx={{ display: 'flex', alignItems: 'center', gap: 0.25, px: 0.25 }}>
        {drag && <RowGrip drag={drag} name={label} />}
        <FieldButton name={`${isVisible ? 'Hide' : 'Show'} ${label}`} onClick={props.onToggleVisibility}>
          {isVisible ? <Visibility /> : <VisibilityOff />}
        </FieldButton>
        {lead}
        <Title {...props} />
        {trail}
        <FieldButton name={`Remove ${label}`} isDestructive onClick={props.onDelete}>
          <Close />
        </FieldButton>
      </Box>
      {isExpanded && <Box sx={{ ...stackLook, p: 1, pt: 0.25, '&:empty': { p: 0 } }}>{children}</Box>}
      {menu && <FillRowMenu place={menu} onClose={() => setMenu(null)} row={props} />}
    </Box>
  )
}

/** Which rows of a list are open. */
export function useExpandedRows() {
  const [expanded, setExpanded] = useState<readonly string[]>([])
  const [open] = useState(() => (id: string) => setExpanded((ids) => (ids.includes(id) ? ids : [...ids, id])))
  return {
    open,
    propsOf: (id: string) => ({
      isExpanded: expanded.includes(id),
      onToggleExpanded: () => (expanded.includes(id) ? setExpanded(expanded.filter((one) => one !== id)) : open(id)),
    }),
  }
}
