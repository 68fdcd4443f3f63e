import Translate from '@mui/icons-material/Translate'
import CircularProgress from '@mui/material/CircularProgress'
import { lazy } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { ChoiceButton } from '../choices/ChoiceButton.tsx'
import { activeLanguage, hasLanguageMenu, translationRun } from './languageChoice.ts'

const LanguageMenu = lazy(async () => ({ default: (await import('./LanguageMenu.tsx')).LanguageMenu }))

/** Which language's words are being edited. */
export function LanguageButton() {
  const isShown = useEditorStore(hasLanguageMenu)
  const name = useEditorStore((state) => activeLanguage(state).name)
  const code = useEditorStore((state) => state.activeLanguageCode)
  const { progress } = translationRun.use()
  if (!isShown) return null
  return (
    <ChoiceButton
      name={`Language: ${name}`}
      hint={progress?.message ?? name}
      isBusy={progress !== null}
      menu={(anchor, close) => <LanguageMenu anchor={anchor} onClose={close} />}
    >
      {progress ? <CircularProgress size={14} color="inherit" /> : <Translate sx={{ fontSize: 16 }} />}
      {code.toUpperCase()}
    </ChoiceButton>
  )
}
