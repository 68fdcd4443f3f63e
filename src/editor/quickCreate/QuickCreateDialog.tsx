import Close from '@mui/icons-material/Close'
import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import { Suspense, useState, type KeyboardEvent } from 'react'
import { buildAddSlideOptions, opensQuickCreate, sourceKindOf } from '../../content/quickCreate/slideTypes.ts'
import { hasContent, type QuickCreateSubmission, type SourceOptions } from '../../content/quickCreate/submission.ts'
import { listDesignRoles } from '../../services/projectFolder/library/roles/rolesRegistry.ts'
import { ThemeChip, ThemeChooserDialog } from '../../themes/index.ts'
import { CallAndResponseEditor } from './CallAndResponseEditor.tsx'
import { EventSource } from './EventSource.tsx'
import { FormatSizePicker } from './FormatSizePicker.tsx'
import { PassageSource } from './PassageSource.tsx'
import { QuickCreateFieldRow } from './QuickCreateFieldRow.tsx'
import { QuickCreatePreview } from './QuickCreatePreview.tsx'
import { QuickCreateTypePicker } from './QuickCreateTypePicker.tsx'
import { SongSource } from './SongSource.tsx'
import { useQuickCreateForm, type QuickCreateForm } from './useQuickCreateForm.ts'

export interface QuickCreateDialogProps {
  initialType: string
  initialOptions?: SourceOptions | undefined
  initialValues?: Record<string, string> | undefined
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

function Details({ form, isForOpenFile }: { form: QuickCreateForm; isForOpenFile: boolean }) {
  const kind = sourceKindOf(form.submission.role)
  if (kind === 'song') return <SongSource form={form} />
  if (kind === 'passage') return <PassageSource form={form} />
  if (kind === 'reading') return <CallAndResponseEditor form={form} />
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
      {rows}
    </>
  )
}

function ThemeChoice({ themeId, onChange }: { themeId: string | null; onChange: (themeId: string | null) => void }) {
  const [isChoosing, setChoosing] = useState(false)
  return (
    <>
      <Suspense fallback={<Box sx={{ height: 48 }} />}>
        <ThemeChip themeId={themeId} onClick={() => setChoosing(true)} />
      </Suspense>
      <Suspense fallback={null}>
        {isChoosing && (
          <ThemeChooserDialog
            open
            onlyThemes
            allowClear
            selectedProjectId={themeId}
            onPick={onChange}
            onClear={() => onChange(null)}
            onClose={() => setChoosing(false)}
          />
        )}
      </Suspense>
    </>
  )
}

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
const listTypes = () =>
  buildAddSlideOptions(listDesignRoles()).filter(({ id }) => id === 'generic' || opensQuickCreate(id))

/** A type and a few details, or a source, become slides. Mount it anew for each opening. */
export function QuickCreateDialog(props: QuickCreateDialogProps) {
  const { title, submitLabel, onClose, onCreate, onSkip } = props
  const [role, setRole] = useState(props.initialType)
  const [themeId, setThemeId] = useState(props.initialThemeId)
  const [formatIds, setFormatIds] = useState(props.formatIds ?? ['hd'])
  const [progress, setProgress] = useState<{ isBusy?: boolean; error?: string }>({})
  const form = useQuickCreateForm({ role, themeId, formatIds }, props.initialOptions, props.initialValues)
  const { submission } = form
  const canCreate = hasContent(submission) && !progress.isBusy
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
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Enter' && (event.ctrlKey || event.metaKey) && canCreate) void finish(onCreate)
  }
  return (
    <Dialog
      open
      fullWidth
      maxWidth={false}
      aria-labelledby="quick-create"
      // A click beside it must not cost the words that were typed.
      onClose={(_event, reason) => reason !== 'backdropClick' && onClose()}
      onKeyDown={onKeyDown}
      slotProps={{
        paper: {
          sx: { maxWidth: 1040, height: 660, m: 2, width: 'calc(100% - 32px)', maxHeight: 'calc(100% - 32px)' },
        },
      }}
    >
      <Box
        sx={{
          display: 'flex',
          alignItems: 'center',
          gap: 3,
          pl: 3,
          pr: 1.5,
          pt: 2,
          pb: 1.5,
          borderBottom: 1,
          borderColor: 'divider',
        }}
      >
        <Typography id="quick-create" variant="h4" component="h2">
          {title}
        </Typography>
        <QuickCreateTypePicker options={listTypes()} value={role} onChange={setRole} />
        <IconButton aria-label="Close" onClick={onClose} sx={{ ml: 'auto' }}>
          <Close fontSize="small" />
        </IconButton>
      </Box>
      <Box sx={{ flex: 1, minHeight: 0, display: 'grid', gridTemplateColumns: 'minmax(0, 1fr) minmax(0, 1fr)' }}>
        <Box
          key={role}
          component="section"
          aria-label="Details"
          sx={{ ...column, gap: 2, borderRight: 1, borderColor: 'divider' }}
        >
          <Details form={form} isForOpenFile={props.formatIds !== undefined} />
        </Box>
        <Box sx={{ ...column, gap: 1 }}>
          <QuickCreatePreview key={role} submission={submission} />
          <ThemeChoice themeId={themeId} onChange={setThemeId} />
          {!props.formatIds && role !== 'lyrics' && (
            <FormatSizePicker submission={submission} onToggle={(id) => setFormatIds(toggled(formatIds, id))} />
          )}
        </Box>
      </Box>
      {progress.error && <Alert severity="error">{progress.error}</Alert>}
      <DialogActions sx={{ borderTop: 1, borderColor: 'divider', pt: 1.5 }}>
        {onSkip && (
          <Button color="inherit" disabled={progress.isBusy} onClick={() => void finish(onSkip)} sx={{ mr: 'auto' }}>
            Add without details
          </Button>
        )}
        <Button color="inherit" onClick={onClose}>
          Cancel
        </Button>
        <Button variant="contained" disabled={!canCreate} onClick={() => void finish(onCreate)}>
          {submitLabel}
        </Button>
      </DialogActions>
    </Dialog>
  )
}
