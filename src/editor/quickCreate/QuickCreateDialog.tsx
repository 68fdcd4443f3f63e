import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import { Suspense, useState, type KeyboardEvent } from 'react'
import { canCreateFromKindState } from '../../content/quickCreate/kindState.ts'
import {
  buildAddSlideOptions,
  opensQuickCreate,
  phoneFormType,
  plainDesignType,
  sourceKindOf,
} from '../../content/quickCreate/slideTypes.ts'
import { hasContent, type QuickCreateSubmission } from '../../content/quickCreate/submission.ts'
import { listDesignRoles } from '../../services/projectFolder/library/roles/rolesRegistry.ts'
import { ThemeChip, ThemeChooserDialog, themeOfProject, useChosenTheme } from '../../themes/index.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { framePorts } from '../../ui/requests/framePorts.ts'
import { CallAndResponseEditor } from './CallAndResponseEditor.tsx'
import { ScoreboardFields } from './ClockFields.tsx'
import { EventSource } from './EventSource.tsx'
import { FormatSizePicker } from './FormatSizePicker.tsx'
import { FormSource } from './FormSource.tsx'
import { PassageSource } from './PassageSource.tsx'
import { GamePicker } from './GamePicker.tsx'
import { QuestionFields } from './QuestionFields.tsx'
import { QuickCreateFieldRow } from './QuickCreateFieldRow.tsx'
import { QuickCreatePreview } from './QuickCreatePreview.tsx'
import { QuickCreateTypePicker } from './QuickCreateTypePicker.tsx'
import { SongSource } from './SongSource.tsx'
import { keepClocks } from '../../hooks/quickCreate/slideClocks.ts'
import { useQuickCreateForm, type InitialDetails, type QuickCreateForm } from './useQuickCreateForm.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'

export interface QuickCreateDialogProps extends InitialDetails {
  initialType: string
  /** The slides lie over whatever is shown. */
  tier?: 'overlay'
  initialThemeId: string | null
  /** Of the file that takes the slides, the primary one first. Without them the user chooses sizes. */
  formatIds?: string[]
  title: string
  submitLabel: string
  onClose: () => void
  /** Its failure is shown, and the dialog keeps all that was entered. */
  onCreate: (submission: QuickCreateSubmission) => Promise<unknown> | void
  /** Adds the type's slide with its template's own words. */
  onSkip?: (submission: QuickCreateSubmission) => Promise<unknown>
}

function QuickCreateSourcePanel({ form, isForOpenFile }: { form: QuickCreateForm; isForOpenFile: boolean }) {
  const kind = sourceKindOf(form.submission.role)
  if (form.kindState?.kind === 'form')
    return <FormSource selectedFormId={form.kindState.formId} onPickForm={(formId) => form.setKindState({ formId })} />
  if (form.kindState) return <QuestionFields form={form} />
  if (form.submission.role === 'game') return <GamePicker form={form} />
  if (kind === 'song') return <SongSource form={form} />
  if (kind === 'passage') return <PassageSource form={form} />
  if (kind === 'reading') return <CallAndResponseEditor form={form} />
  if (form.submission.role === plainDesignType.id)
    return (
      <Typography color="textSecondary">
        Nothing to fill in: choose a theme and sizes, and design the rest on the canvas.
      </Typography>
    )
  const rows = form.fields.map((field, index) => (
    <QuickCreateFieldRow
      key={field.key}
      field={field}
      form={form}
      isForOpenFile={isForOpenFile}
      autoFocus={index === 0}
    />
  ))
  return (
    <>
      {kind === 'event' && <EventSource form={form} />}
      {rows.slice(0, 2)}
      <ScoreboardFields form={form} />
      {rows.slice(2)}
    </>
  )
}

function ThemeChoice({ themeId, onChange }: { themeId: string | null; onChange: (themeId: string | null) => void }) {
  const [isChoosing, setChoosing] = useState(false)
  // A project comes as its path, and becomes a theme first.
  const pick = async (id: string) =>
    onChange(useEditorStore.getState().getThemeById(id) ? id : await themeOfProject(id))
  return (
    <>
      <Suspense fallback={<Box sx={{ height: 48 }} />}>
        <ThemeChip themeId={themeId} onClick={() => setChoosing(true)} />
      </Suspense>
      <Suspense fallback={null}>
        {isChoosing && (
          <ThemeChooserDialog
            open
            allowClear
            selectedProjectId={themeId}
            onPick={(id) => void pick(id).catch(() => toastService.error('This project can’t be used as a theme.'))}
            onClear={() => onChange(null)}
            onClose={() => setChoosing(false)}
          />
        )}
      </Suspense>
    </>
  )
}

const discardQuestion = {
  title: 'Discard what you entered?',
  body: 'No slides have been made of it yet.',
  confirmLabel: 'Discard',
  cancelLabel: 'Keep editing',
  isCancelFocused: true,
  confirmColor: 'error',
} as const

const column = {
  display: 'grid',
  gridTemplateColumns: 'minmax(0, 1fr)',
  alignContent: 'start',
  overflowY: 'auto',
  px: 3,
  py: 2,
}
const toggled = (ids: string[], id: string) =>
  ids.includes(id) && ids.length > 1 ? ids.filter((one) => one !== id) : [...new Set([...ids, id])]
function listTypes({ hasPhones, isNewFile }: { hasPhones: boolean; isNewFile: boolean }) {
  const types = buildAddSlideOptions(listDesignRoles()).filter(({ id }) => id === 'generic' || opensQuickCreate(id))
  return [...types, ...(hasPhones ? [phoneFormType] : []), ...(isNewFile ? [plainDesignType] : [])]
}

/** A type and a few details, or a source, become slides. Mount it anew for each opening. */
export function QuickCreateDialog(props: QuickCreateDialogProps) {
  const { title, submitLabel, onClose, onSkip } = props
  const [role, setRole] = useState(props.initialType)
  const [themeId, setThemeId] = useChosenTheme(props.initialThemeId)
  const [formatIds, setFormatIds] = useState(props.formatIds ?? ['hd'])
  const [progress, setProgress] = useState<{ isBusy?: boolean; error?: string }>({})
  const [wasTypedIn, setTypedIn] = useState(false)
  const form = useQuickCreateForm({ role, themeId, formatIds, tier: props.tier }, props)
  const { submission } = form
  const canCreate =
    (form.kindState ? canCreateFromKindState(form.kindState) : hasContent(submission)) && !progress.isBusy
  const { phoneForms } = framePorts.use()
  const isForm = role === phoneFormType.id
  const isNewFile = props.formatIds === undefined
  const onCreate = async () => {
    if (submission.request?.kind !== 'form') {
      await props.onCreate(submission)
      // A new file is not made yet: it may still be called off.
      if (!isNewFile) keepClocks(submission.options.clocks)
      return
    }
    await phoneForms!.ovOpenForm(submission.request.formId)
    toastService.success('The form is on the phones now.')
    onClose()
  }
  const finish = async (action: QuickCreateDialogProps['onCreate']) => {
    setProgress({ isBusy: true })
    try {
      await action(submission)
      setProgress({})
    } catch (error) {
      setProgress({
        error: (error instanceof Error && error.message) || 'Nothing could be created from those details.',
      })
    }
  }
  // Escape is pressed in passing, as to close a list of suggestions; "Cancel" is meant.
  const mayClose = async () => {
    if (!(wasTypedIn && hasContent(submission)) || (await confirmService.confirm(discardQuestion))) onClose()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // The keys of a dialog above come through here too.
    const isOwn = event.currentTarget.contains(event.target as Node)
    if (isOwn && event.key === 'Enter' && (event.ctrlKey || event.metaKey) && canCreate) void finish(onCreate)
  }
  return (
    <DialogFrame
      title={title}
      beside={
        <Box sx={{ flex: 1, minWidth: 0, pl: 1.5 }}>
          <QuickCreateTypePicker
            options={listTypes({ hasPhones: phoneForms !== null, isNewFile })}
            value={role}
            onChange={setRole}
          />
        </Box>
      }
      isBare
      maxWidth={false}
      ignoresBackdrop
      onClose={() => void mayClose()}
      onInput={() => setTypedIn(true)}
      onKeyDown={onKeyDown}
      paperSx={{ maxWidth: 1040, height: 660, m: 2, width: 'calc(100% - 32px)', maxHeight: 'calc(100% - 32px)' }}
      actions={
        <>
          {onSkip && !isForm && (
            <QuietButton disabled={progress.isBusy} onClick={() => void finish(onSkip)} sx={{ mr: 'auto' }}>
              Add without details
            </QuietButton>
          )}
          <QuietButton onClick={onClose}>Cancel</QuietButton>
          <MainButton disabled={!canCreate} onClick={() => void finish(onCreate)}>
            {isForm ? 'Open on phones' : submitLabel}
          </MainButton>
        </>
      }
    >
      <Box sx={{ flex: 1, minHeight: 0, display: 'grid', gridTemplateColumns: 'minmax(0, 1fr) minmax(0, 1fr)' }}>
        <Box
          key={role}
          component="section"
          aria-label="Details"
          sx={{ ...column, gap: 2, borderRight: 1, borderColor: 'divider' }}
        >
          <QuickCreateSourcePanel form={form} isForOpenFile={!isNewFile} />
        </Box>
        {isForm ? (
          <Typography color="textSecondary" sx={{ p: 3 }}>
            A form makes no slide: it opens on the phones of everybody who has joined.
          </Typography>
        ) : (
          <Box sx={{ ...column, gap: 1 }}>
            <QuickCreatePreview key={role} submission={submission} />
            <ThemeChoice themeId={themeId} onChange={setThemeId} />
            {isNewFile && role !== 'lyrics' && (
              <FormatSizePicker submission={submission} onToggle={(id) => setFormatIds(toggled(formatIds, id))} />
            )}
          </Box>
        )}
      </Box>
      {progress.error && <Alert severity="error">{progress.error}</Alert>}
    </DialogFrame>
  )
}
