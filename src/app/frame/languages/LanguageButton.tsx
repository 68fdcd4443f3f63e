import Translate from '@mui/icons-material/Translate'
import CircularProgress from '@mui/material/CircularProgress'
import { lazy } from 'react'
import { primaryLanguageOf, useShownTranslations } from '../../../hooks/documents/documentLanguages.ts'
import { findDocument } from '../../../hooks/documents/documentSlides.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { ChoiceButton } from '../../../ui/menus/ChoiceButton.tsx'
import { hasLanguageMenu, languageOfCode, translationRun } from './languageChoice.ts'

const LanguageMenu = lazy(async () => ({ default: (await import('./LanguageMenu.tsx')).LanguageMenu }))
const DocumentLanguageMenu = lazy(() => import('./DocumentLanguageMenu.tsx'))

/** Which language's words are being edited. */
export function LanguageButton() {
  const isShown = useEditorStore(hasLanguageMenu)
  const document = useEditorStore((state) =>
    state.editorMode === 'document' ? findDocument(state, state.activeDocumentId) : undefined,
  )
  const translation = useShownTranslations((shown) => document && shown[document.id])
  const code = useEditorStore((state) =>
    document ? (translation ?? primaryLanguageOf(state, document)) : state.activeLanguageCode,
  )
  const name = useEditorStore((state) => languageOfCode(state, code).name)
  const { progress } = translationRun.use()
  if (!isShown && !document) return null
  return (
    <ChoiceButton
      name={`Language: ${name}`}
      hint={progress?.message ?? name}
      isBusy={progress !== null}
      menu={(anchor, close) =>
        document ? (
          <DocumentLanguageMenu document={document} shownCode={code} anchor={anchor} onClose={close} />
        ) : (
          <LanguageMenu anchor={anchor} onClose={close} />
        )
      }
    >
      {progress ? <CircularProgress size={14} color="inherit" /> : <Translate sx={{ fontSize: 16 }} />}
      {code.toUpperCase()}
    </ChoiceButton>
  )
}
