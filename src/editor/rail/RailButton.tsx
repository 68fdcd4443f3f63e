import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Menu, { type MenuProps } from '@mui/material/Menu'
import type { ComponentType, MouseEvent, ReactNode } from 'react'

export type RailIcon = ComponentType<{ sx?: object }>

interface Props {
  label: string
  hint: string
  Icon: RailIcon
  isOn: boolean
  isDisabled?: boolean
  onClick: () => void
  /** Small, in its lower right corner: opens what else the button can be. */
  corner?: ReactNode
}
const look = (isOn: boolean) => ({
  flexDirection: 'column',
  gap: 0.25,
  width: 56,
  height: 46,
  borderRadius: 'var(--radius-lg)',
  fontSize: 'var(--font-size-xs)',
  color: isOn ? '#ffffff' : 'text.secondary',
  bgcolor: isOn ? 'var(--accent-main)' : 'transparent',
  '&:hover': { bgcolor: isOn ? 'var(--accent-main)' : 'var(--bg-surface)' },
  '&:focus-visible': { outline: '2px solid var(--accent-hover)', outlineOffset: 1 },
  '&.Mui-disabled': { opacity: 0.4 },
})

export const RailButton = ({ label, hint, Icon, isOn, isDisabled = false, onClick, corner }: Props) => (
  <Box sx={{ position: 'relative' }}>
    <ButtonBase disabled={isDisabled} aria-pressed={isOn} title={hint} onClick={onClick} sx={look(isOn)}>
      <Icon sx={{ fontSize: 21 }} />
      {label}
    </ButtonBase>
    {!isDisabled && corner}
  </Box>
)

interface CornerProps {
  label: string
  isOpen: boolean
  isOn: boolean
  onOpen: (anchor: HTMLElement) => void
}
export const RailCorner = ({ label, isOpen, isOn, onOpen }: CornerProps) => (
  <ButtonBase
    aria-label={label}
    title={label}
    aria-haspopup="menu"
    aria-expanded={isOpen}
    onClick={(event: MouseEvent<HTMLElement>) => onOpen(event.currentTarget)}
    sx={{
      position: 'absolute',
      right: 0,
      top: 0,
      width: 16,
      height: 46,
      borderRadius: 'var(--radius-md)',
      color: isOn ? '#ffffff' : 'text.secondary',
      '&:hover': { bgcolor: 'rgba(255, 255, 255, 0.12)' },
      '&:focus-visible': { outline: '2px solid var(--accent-hover)' },
    }}
  >
    <svg width="6" height="10" viewBox="0 0 6 10" aria-hidden>
      <path d="M1 1l4 4-4 4" fill="none" stroke="currentColor" strokeWidth="1.6" />
    </svg>
  </ButtonBase>
)

/** What the corner opens, beside the button. */
export const RailMenu = ({ anchor, ...menu }: { anchor: HTMLElement | null } & Omit<MenuProps, 'open'>) => (
  <Menu
    transitionDuration={0}
    anchorEl={anchor}
    open={anchor !== null}
    anchorOrigin={{ vertical: 'top', horizontal: 'right' }}
    {...menu}
  />
)
