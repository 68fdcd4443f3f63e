import Check from '@mui/icons-material/Check'
import Box from '@mui/material/Box'
import type { ComponentProps } from 'react'
import type { LanguageOption } from '../../../model/records.ts'
import { ChoiceRow } from '../../../ui/menus/ChoiceRow.tsx'

interface LanguageRowProps extends Omit<ComponentProps<typeof ChoiceRow>, 'children'> {
  language: LanguageOption
}
export const LanguageRow = ({ language: { code, name, nativeName }, ...row }: LanguageRowProps) => (
  <ChoiceRow {...row}>
    <Box component="span" sx={{ display: 'flex', width: 18 }}>
      {row.isActive && <Check sx={{ fontSize: 18, color: 'var(--accent-main)' }} />}
    </Box>
    {name}
    {nativeName !== name && (
      <Box component="span" lang={code} sx={{ color: 'var(--text-secondary)' }}>
        {nativeName}
      </Box>
    )}
  </ChoiceRow>
)
