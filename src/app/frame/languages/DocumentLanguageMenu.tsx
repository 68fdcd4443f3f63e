import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import Divider from '@mui/material/Divider'
import { useShallow } from 'zustand/react/shallow'
import { languagesOfDocument, showDocumentLanguage } from '../../../hooks/documents/documentLanguages.ts'
import { isSongDocument } from '../../../hooks/documents/songHolders.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { EditorDocument, LanguageOption } from '../../../model/records.ts'
import { TranslationService } from '../../../services/translation/translationService.ts'
import { ChoiceMenu, ChoiceRows } from '../../../ui/menus/ChoiceMenu.tsx'
import { removeTranslation, translateDocumentInto } from './documentLanguageChoice.ts'
import { translationRun } from './languageChoice.ts'
import { Progress } from './LanguageMenu.tsx'
import { LanguageRow } from './LanguageRow.tsx'

interface Props {
  document: EditorDocument
  shownCode: string
  anchor: HTMLElement
  onClose: () => void
}

/** The languages of the open document or song, and the way to further ones. */
export default function DocumentLanguageMenu({ document, shownCode, anchor, onClose }: Props) {
  const codes = useEditorStore(useShallow((state) => languagesOfDocument(state, document)))
  const isBusy = translationRun.use().progress !== null
  const all = TranslationService.getSupportedLanguages()
  const used = codes.map((code) => all.find((one) => one.code === code) ?? { code, name: code, nativeName: code })
  const closing = (act: () => unknown) => () => {
    onClose()
    void act()
  }
  // The slides of a song keep their English.
  const canGo = ({ code }: LanguageOption) => code !== 'en' || !isSongDocument(document)
  const removal = (language: LanguageOption) => ({
    label: `Delete ${language.name}`,
    icon: <DeleteOutlined sx={{ fontSize: 17 }} />,
    run: closing(() => removeTranslation(document, language)),
  })
  return (
    <ChoiceMenu name="Languages" anchor={anchor} onClose={onClose}>
      <Progress />
      <ChoiceRows title="Languages of this document">
        {used.map((language, at) => (
          <LanguageRow
            key={language.code}
            language={language}
            isActive={language.code === shownCode}
            isDisabled={isBusy}
            pick={closing(() => showDocumentLanguage(document.id, language.code))}
            actions={at && canGo(language) ? [removal(language)] : []}
          />
        ))}
      </ChoiceRows>
      <Divider sx={{ my: 0.75 }} />
      <ChoiceRows title="Translate into">
        {all
          .filter(({ code }) => !codes.includes(code))
          .map((language) => (
            <LanguageRow
              key={language.code}
              language={language}
              isDisabled={isBusy}
              pick={() => void translateDocumentInto(document, language).then((isDone) => isDone && onClose())}
              actions={[]}
            />
          ))}
      </ChoiceRows>
    </ChoiceMenu>
  )
}
