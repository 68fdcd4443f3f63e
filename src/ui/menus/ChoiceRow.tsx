import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import type { ReactNode } from 'react'

export interface ChoiceAction {
  label: string
  icon: ReactNode
  run: () => void
}
interface ChoiceRowProps {
  isActive?: boolean | undefined
  isDisabled?: boolean
  pick: () => void
  actions?: ChoiceAction[]
  /** In place of the row while it is being changed. */
  editor?: ReactNode
  children: ReactNode
}
/** One thing to choose, and what else can be done with it. */
export const ChoiceRow = ({ isActive, isDisabled = false, pick, actions = [], editor, children }: ChoiceRowProps) => (
  <Box
    component="li"
    sx={{
      display: 'flex',
      alignItems: 'center',
      mx: 0.5,
      pr: 0.5,
      borderRadius: 'var(--radius-sm)',
      '&:hover, &:focus-within': { bgcolor: 'var(--bg-elevated)' },
      '& .MuiIconButton-root': { opacity: 0 },
      '&:hover .MuiIconButton-root, &:focus-within .MuiIconButton-root': { opacity: 1 },
    }}
  >
    {editor ?? (
      <ButtonBase
        disableRipple
        data-choice-row
        disabled={isDisabled}
        aria-current={isActive ? 'true' : undefined}
        onClick={pick}
        sx={{
          flex: 1,
          justifyContent: 'flex-start',
          gap: 1.25,
          minWidth: 0,
          px: 1,
          py: 0.75,
          borderRadius: 'var(--radius-sm)',
          fontSize: 'var(--font-size-md)',
          textAlign: 'left',
          '&:focus-visible': { outline: '2px solid var(--accent-main)', outlineOffset: -2 },
          '&.Mui-disabled': { opacity: 0.5 },
        }}
      >
        {children}
      </ButtonBase>
    )}
    {!editor &&
      actions.map(({ label, icon, run }) => (
        <Tooltip key={label} title={label}>
          <span>
            <IconButton size="small" aria-label={label} disabled={isDisabled} onClick={run}>
              {icon}
            </IconButton>
          </span>
        </Tooltip>
      ))}
  </Box>
)
