import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import EditOutlined from '@mui/icons-material/EditOutlined'
import Translate from '@mui/icons-material/Translate'
import Box from '@mui/material/Box'
import Divider from '@mui/material/Divider'
import LinearProgress from '@mui/material/LinearProgress'
import Popover from '@mui/material/Popover'
import Typography from '@mui/material/Typography'
import type { KeyboardEvent, ReactNode } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { LanguageOption } from '../../../services/projectFolder/model/records.ts'
import {
  addByHand,
  countUntranslated,
  languageChoices,
  removeWithQuestion,
  translateInto,
  translationRun,
} from './languageChoice.ts'
import { LanguageRow, type LanguageAction } from './LanguageRow.tsx'

const get = useEditorStore.getState
const translateAndClose = async (language: LanguageOption, onClose: () => void): Promise<void> => {
  if (await translateInto(get, language)) onClose()
}
const icon = { fontSize: 17 }

/** Up and down between the rows, besides Tab. */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  if (!step) return
  const rows = Array.from(event.currentTarget.querySelectorAll<HTMLElement>('[data-language-row]'))
  rows.at((rows.indexOf(document.activeElement as HTMLElement) + step) % rows.length)?.focus()
  event.preventDefault()
}

const Rows = ({ title, children }: { title: string; children: ReactNode }) => (
  <>
    <Typography
      component="h2"
      variant="caption"
      sx={{ display: 'block', px: 1.5, pt: 1, pb: 0.5, color: 'var(--text-secondary)', fontWeight: 600 }}
    >
      {title}
    </Typography>
    <Box component="ul" aria-label={title} sx={{ listStyle: 'none', m: 0, p: 0 }}>
      {children}
    </Box>
  </>
)

function Progress() {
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

function actionsOf(language: LanguageOption, missing: number, onClose: () => void): LanguageAction[] {
  const { code, name } = language
  const translate: LanguageAction = {
    label: `Translate ${missing} new ${missing === 1 ? 'slide' : 'slides'} into ${name}`,
    icon: <Translate sx={icon} />,
    run: () => void translateAndClose(language, onClose),
  }
  const remove: LanguageAction = {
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
    <Rows title="Languages of this presentation">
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
    </Rows>
  )
}

function FurtherLanguages({ onClose }: { onClose: () => void }) {
  const further = useEditorStore(useShallow((state) => languageChoices(state).further))
  const isBusy = translationRun.use().progress !== null
  return (
    <Rows title="Translate into">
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
    </Rows>
  )
}

/** The languages of the presentation, and the ways to further ones. */
export const LanguageMenu = ({ anchor, onClose }: { anchor: HTMLElement; onClose: () => void }) => (
  <Popover
    open
    anchorEl={anchor}
    onClose={onClose}
    transitionDuration={0}
    anchorOrigin={{ vertical: 'bottom', horizontal: 'left' }}
    slotProps={{
      paper: {
        role: 'dialog',
        'aria-label': 'Languages',
        sx: {
          mt: 0.5,
          width: 300,
          maxHeight: 480,
          pb: 0.5,
          border: '1px solid var(--border-default)',
          borderRadius: 'var(--radius-lg)',
          boxShadow: 'var(--shadow-dropdown)',
        },
      },
    }}
  >
    <Box onKeyDown={moveFocus}>
      <Progress />
      <UsedLanguages onClose={onClose} />
      <Divider sx={{ my: 0.75 }} />
      <FurtherLanguages onClose={onClose} />
    </Box>
  </Popover>
)
