import Box from '@mui/material/Box'
import Chip from '@mui/material/Chip'
import { useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { Section } from '../../ui/dialogs/Section.tsx'
import { toggled } from './useFormatChoices.ts'

/** Begins with the language that is being edited. */
export function useLanguageChoice() {
  const offered = useEditorStore((state) => state.availableLanguages)
  const [codes, setCodes] = useState(() => [useEditorStore.getState().activeLanguageCode || 'en'])
  return { offered, codes, toggle: (code: string) => setCodes(toggled(codes, code)) }
}

export function LanguageChoice({ offered, codes, toggle }: ReturnType<typeof useLanguageChoice>) {
  if (offered.length < 2) return null
  return (
    <Section title="Languages">
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
        {offered.map(({ code, name }) => (
          <Chip
            key={code}
            size="small"
            label={name || code}
            color={codes.includes(code) ? 'primary' : 'default'}
            aria-pressed={codes.includes(code)}
            onClick={() => toggle(code)}
          />
        ))}
      </Box>
    </Section>
  )
}
