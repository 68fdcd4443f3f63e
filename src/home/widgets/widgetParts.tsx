import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Typography from '@mui/material/Typography'
import type { ReactNode } from 'react'
import type { WidgetConfig } from '../../hooks/home/layoutTree.ts'

export interface WidgetProps {
  config: WidgetConfig
}
export const limitOf = ({ limit }: WidgetConfig): number => (typeof limit === 'number' && limit >= 1 ? limit : 8)
export const focusLook = { '&:focus-visible': { outline: '2px solid var(--accent-main)', outlineOffset: -2 } }

/** A caption with its buttons, above content that scrolls. */
export const WidgetBody = ({ title, tools, children }: { title: string; tools?: ReactNode; children: ReactNode }) => (
  <>
    <Box sx={{ display: 'flex', alignItems: 'center', flex: '0 0 30px', pl: 1, whiteSpace: 'nowrap' }}>
      <Typography
        component="h2"
        noWrap
        color="textSecondary"
        sx={{ flex: 1, fontSize: 11, fontWeight: 600, letterSpacing: '0.06em', textTransform: 'uppercase' }}
      >
        {title}
      </Typography>
      {tools}
    </Box>
    <Box sx={{ flex: 1, minHeight: 0, display: 'flex', flexDirection: 'column', overflowY: 'auto' }}>{children}</Box>
  </>
)

/** What stands in the place of a list. */
export const WidgetNote = ({ children }: { children: ReactNode }) => (
  <Typography
    component="div"
    color="textSecondary"
    sx={{ m: 'auto', px: 1, pb: 1, display: 'grid', justifyItems: 'center', gap: 1, textAlign: 'center' }}
  >
    {children}
  </Typography>
)

interface RowProps {
  picture?: ReactNode
  title: string
  text: string
  /** Where the title alone doesn't say what a click does. */
  label?: string
  tooltip?: string
  onClick: () => void
}
export const WidgetRow = ({ picture, title, text, label, tooltip, onClick }: RowProps) => (
  <ButtonBase
    aria-label={label}
    title={tooltip}
    onClick={onClick}
    sx={{
      flexShrink: 0,
      gap: 1.5,
      px: 1,
      py: 0.625,
      textAlign: 'left',
      borderRadius: 'var(--radius-md)',
      '&:hover': { bgcolor: 'var(--bg-elevated)' },
      ...focusLook,
    }}
  >
    {picture}
    <Box component="span" sx={{ flex: 1, display: 'grid' }}>
      <Typography component="span" noWrap sx={{ fontWeight: 500 }}>
        {title}
      </Typography>
      <Typography component="span" variant="caption" noWrap color="textSecondary">
        {text}
      </Typography>
    </Box>
  </ButtonBase>
)
