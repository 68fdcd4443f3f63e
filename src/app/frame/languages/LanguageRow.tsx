import Check from '@mui/icons-material/Check'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import type { ReactNode } from 'react'
import type { LanguageOption } from '../../../services/projectFolder/model/records.ts'

export interface LanguageAction {
  label: string
  icon: ReactNode
  run: () => void
}
interface LanguageRowProps {
  language: LanguageOption
  isActive?: boolean
  isDisabled: boolean
  pick: () => void
  actions: LanguageAction[]
}

export const LanguageRow = ({ language, isActive, isDisabled, pick, actions }: LanguageRowProps) => (
  <Box
    component="li"
    sx={{
      display: 'flex',
      alignItems: 'center',
      mx: 0.5,
      pr: 0.5,
      borderRadius: 'var(--radius-sm)',
      '&:hover, &:focus-within': { bgcolor: 'var(--bg-elevated)' },
    }}
  >
    <ButtonBase
      disableRipple
      data-language-row
      disabled={isDisabled}
      aria-current={isActive ? 'true' : undefined}
      onClick={pick}
      sx={{
        flex: 1,
        justifyContent: 'flex-start',
        gap: 1,
        minWidth: 0,
        px: 1,
        py: 0.75,
        borderRadius: 'var(--radius-sm)',
        fontSize: 'var(--font-size-md)',
        '&:focus-visible': { outline: '2px solid var(--accent-main)', outlineOffset: -2 },
        '&.Mui-disabled': { opacity: 0.5 },
      }}
    >
      <Box component="span" sx={{ display: 'flex', width: 18 }}>
        {isActive && <Check sx={{ fontSize: 18, color: 'var(--accent-main)' }} />}
      </Box>
      {language.name}
      {language.nativeName !== language.name && (
        <Box component="span" lang={language.code} sx={{ color: 'var(--text-secondary)' }}>
          {language.nativeName}
        </Box>
      )}
    </ButtonBase>
    {actions.map(({ label, icon, run }) => (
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
