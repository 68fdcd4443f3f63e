import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import EditOutlined from '@mui/icons-material/EditOutlined'
import Translate from '@mui/icons-material/Translate'
import Box from '@mui/material/Box'
import Divider from '@mui/material/Divider'
import LinearProgress from '@mui/material/LinearProgress'
import Typography from '@mui/material/Typography'
import { useShallow } from 'zustand/react/shallow'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { LanguageOption } from '../../../model/records.ts'
import { ChoiceMenu, ChoiceRows } from '../../../ui/menus/ChoiceMenu.tsx'
import type { ChoiceAction } from '../../../ui/menus/ChoiceRow.tsx'
import {
  addByHand,
  countUntranslated,
  languageChoices,
  removeWithQuestion,
  translateInto,
  translationRun,
} from './languageChoice.ts'
import { LanguageRow } from './LanguageRow.tsx'

const get = useEditorStore.getState
const translateAndClose = async (language: LanguageOption, onClose: () => void): Promise<void> => {
  if (await translateInto(get, language)) onClose()
}
const icon = { fontSize: 17 }

export function Progress() {
  const { progress } = translationRun.use()
  if (!progress) return null
  const { current, total, message } = progress
  return (
    <Box role="status" sx={{ px: 1.5, pt: 1.25 }}>
      <Typography variant="caption" noWrap sx={{ display: 'block', pb: 0.5 }}>
        {message}
      </Typography>
      <LinearProgress
        aria-label="Translation"
        {...(total ? { variant: 'determinate', value: (100 * current) / total } : {})}
      />
    </Box>
  )
}

function actionsOf(language: LanguageOption, missing: number, onClose: () => void): ChoiceAction[] {
  const { code, name } = language
  const translate: ChoiceAction = {
    label: `Translate ${missing} new ${missing === 1 ? 'slide' : 'slides'} into ${name}`,
    icon: <Translate sx={icon} />,
    run: () => void translateAndClose(language, onClose),
  }
  const remove: ChoiceAction = {
    label: `Delete ${name}`,
    icon: <DeleteOutlined sx={icon} />,
    run: () => {
      onClose()
      void removeWithQuestion(get, language)
    },
  }
  return [...(missing ? [translate] : []), ...(code === 'en' ? [] : [remove])]
}

function UsedLanguages({ onClose }: { onClose: () => void }) {
  const used = useEditorStore(useShallow((state) => languageChoices(state).used))
  const missing = useEditorStore(useShallow((state) => used.map((language) => countUntranslated(state, language))))
  const active = useEditorStore((state) => state.activeLanguageCode)
  const isBusy = translationRun.use().progress !== null
  return (
    <ChoiceRows title="Languages of this presentation">
      {used.map((language, index) => (
        <LanguageRow
          key={language.code}
          language={language}
          isActive={language.code === active}
          isDisabled={isBusy}
          pick={() => {
            get().setActiveLanguageCode(language.code)
            onClose()
          }}
          actions={used.length > 1 ? actionsOf(language, missing[index]!, onClose) : []}
        />
      ))}
    </ChoiceRows>
  )
}

function FurtherLanguages({ onClose }: { onClose: () => void }) {
  const further = useEditorStore(useShallow((state) => languageChoices(state).further))
  const isBusy = translationRun.use().progress !== null
  return (
    <ChoiceRows title="Translate into">
      {further.map((language) => (
        <LanguageRow
          key={language.code}
          language={language}
          isDisabled={isBusy}
          pick={() => void translateAndClose(language, onClose)}
          actions={[
            {
              label: `Add ${language.name} and translate by hand`,
              icon: <EditOutlined sx={icon} />,
              run: () => {
                addByHand(get, language)
                onClose()
              },
            },
          ]}
        />
      ))}
    </ChoiceRows>
  )
}

/** The languages of the presentation, and the ways to further ones. */
export const LanguageMenu = ({ anchor, onClose }: { anchor: HTMLElement; onClose: () => void }) => (
  <ChoiceMenu name="Languages" anchor={anchor} onClose={onClose}>
    <Progress />
    <UsedLanguages onClose={onClose} />
    <Divider sx={{ my: 0.75 }} />
    <FurtherLanguages onClose={onClose} />
  </ChoiceMenu>
)
