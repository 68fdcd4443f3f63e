import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import type { ReactNode } from 'react'

export const panelInsetPx = 12

interface BottomAction {
  label: string
  icon?: ReactNode
  onClick: () => void
  variant?: 'add-slide' | 'edit-presentation'
  disabled?: boolean
  visible?: boolean
}
interface Props {
  isOpen: boolean
  onClose: () => void
  title: string
  headerActions?: ReactNode
  subtitle?: ReactNode
  bannerAbove?: ReactNode
  emptyState?: ReactNode
  bottomAction?: BottomAction
  width?: number
  zIndex?: number
  suppressTransition?: boolean
  resizeHandle?: ReactNode
  children?: ReactNode
}

const looks = {
  'add-slide': {
    color: 'text.secondary',
    border: '1px dashed var(--border-strong)',
    '&:hover': { borderColor: 'primary.main', '& svg': { color: 'primary.main' } },
    '&.Mui-disabled': { color: 'text.disabled' },
  },
  'edit-presentation': {
    color: '#ffffff',
    fontWeight: 700,
    bgcolor: 'primary.main',
    '&:hover': { bgcolor: 'primary.dark' },
    '&.Mui-disabled': { bgcolor: 'action.disabledBackground', color: 'text.disabled' },
  },
}

const BottomButton = ({ label, icon, onClick, variant = 'add-slide', disabled = false }: BottomAction) => (
  <Box sx={{ p: 1.25, borderTop: '1px solid var(--border-default)' }}>
    <ButtonBase
      disabled={disabled}
      onClick={onClick}
      sx={{
        width: '100%',
        height: 36,
        gap: 0.75,
        borderRadius: 'var(--radius-md)',
        fontSize: 'var(--font-size-md)',
        '&:focus-visible': { outline: '2px solid var(--accent-main)', outlineOffset: 1 },
        ...looks[variant],
        ...(disabled && { cursor: 'not-allowed', pointerEvents: 'auto' }),
      }}
    >
      {icon}
      {label}
    </ButtonBase>
  </Box>
)

/** The frame of the panels at the canvas's left edge. */
export function SlidesPanelShell(props: Props) {
  const { isOpen, onClose, title, subtitle, emptyState, bottomAction, children, width = 240, zIndex = 8 } = props
  const isEmpty = children === undefined || children === false || (Array.isArray(children) && !children.length)
  return (
    <Box
      component="section"
      aria-label={title}
      // Else the keys would still lead into the closed panel.
      inert={!isOpen}
      sx={{
        position: 'absolute',
        left: panelInsetPx,
        top: panelInsetPx,
        bottom: panelInsetPx,
        width,
        zIndex,
        display: 'flex',
        flexDirection: 'column',
        overflow: 'hidden',
        bgcolor: 'var(--bg-paper)',
        border: '1px solid var(--border-default)',
        borderRadius: 'var(--radius-lg)',
        boxShadow: 'var(--shadow-panel)',
        transform: isOpen ? 'none' : `translateX(-${width + panelInsetPx}px)`,
        visibility: isOpen ? 'visible' : 'hidden',
        transition: props.suppressTransition
          ? 'none'
          : `transform 0.25s cubic-bezier(0.4, 0, 0.2, 1), visibility 0s ${isOpen ? '0s' : '0.25s'}`,
        '@media (prefers-reduced-motion: reduce)': { transition: 'none' },
      }}
    >
      {props.resizeHandle}
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.5, pl: 1.75, pr: 0.75, py: 0.75 }}>
        <Typography component="h2" sx={{ flex: 1, fontWeight: 700, fontSize: 13, color: 'text.secondary' }}>
          {title}
        </Typography>
        {props.headerActions}
        <IconButton size="small" aria-label={`Close ${title}`} onClick={onClose}>
          <Close sx={{ fontSize: 18 }} />
        </IconButton>
      </Box>
      {typeof subtitle === 'string' ? (
        <Typography variant="caption" sx={{ px: 1.75, pb: 0.75, color: 'text.disabled' }} noWrap>
          {subtitle}
        </Typography>
      ) : (
        subtitle
      )}
      {props.bannerAbove}
      <Box sx={{ flex: 1, minHeight: 0, overflowY: 'auto', px: 1.25, pb: 1.25 }}>{isEmpty ? emptyState : children}</Box>
      {bottomAction && bottomAction.visible !== false && <BottomButton {...bottomAction} />}
    </Box>
  )
}
