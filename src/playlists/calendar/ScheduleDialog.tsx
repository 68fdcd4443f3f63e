import Alert from '@mui/material/Alert'
import Autocomplete from '@mui/material/Autocomplete'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Checkbox from '@mui/material/Checkbox'
import FormControlLabel from '@mui/material/FormControlLabel'
import MenuItem from '@mui/material/MenuItem'
import Switch from '@mui/material/Switch'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { describeTimeAgo } from '../../projects/cards/projectTexts.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { addDays, clockOf, dayKeyOf, localTime, parseTime } from '../../services/calendar/dates.ts'
import { recurrenceFormToRule, ruleToRecurrenceForm } from '../../services/calendar/recurrenceForm.ts'
import { expandScheduleOccurrences, type Schedule, type ScheduleRun } from '../../services/calendar/schedules.ts'
import { deleteSchedule, saveSchedule } from '../../services/calendar/scheduleStore.ts'
import { ensureLibraryReady } from '../../services/projectFolder/library/libraryReady.ts'
import { useLibraryRevision } from '../../services/projectFolder/library/useLibraryProjects.ts'
import { generateUuid } from '../../model/ids.ts'
import { searchLibrary } from '../adding/quickEntry.ts'
import { QuestionDialog } from '../QuestionDialog.tsx'
import { useAnswer } from '../useAnswer.ts'
import { usePlaylists } from '../usePlaylists.ts'
import { MainButton } from '../../ui/dialogs/buttons.tsx'
import { Field, FieldRow, useDialogWork } from './formParts.tsx'
import { RecurrenceFields } from './RecurrenceFields.tsx'

function draftOf(schedule: Schedule | undefined, day: string) {
  const start = parseTime(schedule?.start)
  const outputs = useEditorStore.getState().ovcWorkspace?.destinations
  return {
    name: schedule?.name ?? '',
    enabled: schedule?.enabled ?? true,
    content: schedule?.content,
    day: start ? dayKeyOf(start) : day,
    // A new one that is saved as it comes must not go on air at once.
    time: start ? clockOf(start) : '',
    minutes: schedule ? String(schedule.durationMinutes ?? '') : '30',
    recurrence: ruleToRecurrenceForm(schedule?.rrule),
    // One that was removed has no box to untick.
    armDestinationIds: (schedule?.armDestinationIds ?? []).filter(
      (id) => !outputs || outputs.some((output) => output.id === id),
    ),
    endAction: schedule?.endAction === 'hold' ? ('hold' as const) : ('clear' as const),
  }
}
type Draft = ReturnType<typeof draftOf>
interface DraftProps {
  draft: Draft
  change: (fields: Partial<Draft>) => void
}

/** Null while something is missing, and for one that would never play: no day of the calendar would lead back to it. */
function scheduleOf(
  { name, content, day, time, minutes, recurrence, ...rest }: Draft,
  before?: Schedule,
): Schedule | null {
  const start = time ? localTime(day, time) : null
  if (!name.trim() || !content || !start) return null
  const rrule = recurrenceFormToRule(recurrence)
  // A rule that the form can't show in full stays until the form is changed.
  const isRuleKept = rrule === recurrenceFormToRule(ruleToRecurrenceForm(before?.rrule))
  const schedule = {
    ...before,
    ...rest,
    id: before?.id ?? generateUuid(),
    name: name.trim(),
    content,
    start: `${day}T${time}`,
    durationMinutes: minutes.trim() ? Number(minutes) : null,
    rrule: isRuleKept ? before?.rrule : rrule,
  }
  return expandScheduleOccurrences(schedule, { start, end: addDays(start, 400) }).length ? schedule : null
}

function ContentField({ draft, change }: DraftProps) {
  useAnswer(ensureLibraryReady)
  useLibraryRevision()
  const options = [
    ...usePlaylists().map(({ id, name }) => ({ kind: 'playlist' as const, projectId: '', fileId: id, label: name })),
    ...searchLibrary('').map(({ id, projectId, name }) => ({
      kind: 'presentation' as const,
      projectId,
      fileId: id,
      label: name,
    })),
  ]
  const chosen = options.find(({ fileId }) => fileId === draft.content?.fileId) ?? null
  const isLost = draft.content !== undefined && !chosen
  return (
    <Autocomplete
      options={options}
      value={chosen}
      autoHighlight
      getOptionKey={({ projectId, fileId }) => `${projectId} ${fileId}`}
      groupBy={({ kind }) => (kind === 'playlist' ? 'Playlists' : 'Presentations')}
      isOptionEqualToValue={(a, b) => a.fileId === b.fileId}
      onChange={(_event, option) => {
        if (!option) return change({ content: undefined })
        const { label, ...content } = option
        change({ content, name: draft.name || label })
      }}
      renderInput={(input) => (
        <TextField
          {...input}
          size="small"
          label="What plays"
          error={isLost}
          helperText={isLost && 'Not found in the library'}
        />
      )}
    />
  )
}

function OutputChoices({ draft: { armDestinationIds: chosen }, change }: DraftProps) {
  const all = useEditorStore((state) => state.ovcWorkspace?.destinations)
  const outputs = all?.filter(({ kind }) => kind !== 'broadcast') ?? []
  const choose = (id: string, isOn: boolean) =>
    change({ armDestinationIds: isOn ? [...chosen, id] : chosen.filter((other) => other !== id) })
  return (
    <Box role="group" aria-label="Outputs to turn on">
      <Typography variant="body2" color="textSecondary">
        {outputs.length
          ? 'Outputs to turn on. Those that are on already show it too.'
          : 'There are no outputs yet. Add one on the Present screen.'}
      </Typography>
      {outputs.map(({ id, label }) => (
        <FormControlLabel
          key={id}
          label={label}
          checked={chosen.includes(id)}
          onChange={(_event, isOn) => choose(id, isOn)}
          control={<Checkbox size="small" sx={{ py: 0.5 }} />}
        />
      ))}
    </Box>
  )
}

const ScheduleFields = ({ draft, change }: DraftProps) => (
  <>
    <ContentField draft={draft} change={change} />
    <FieldRow>
      <Field label="Name" value={draft.name} onText={(name) => change({ name })} />
      <FormControlLabel
        label="Enabled"
        checked={draft.enabled}
        onChange={(_event, enabled) => change({ enabled })}
        control={<Switch />}
        sx={{ mr: 0 }}
      />
    </FieldRow>
    <FieldRow>
      <Field type="date" label="First day" value={draft.day} onText={(day) => change({ day })} />
      <Field type="time" label="Start time" value={draft.time} onText={(time) => change({ time })} />
      <Field
        type="number"
        label="Minutes"
        placeholder="No end"
        value={draft.minutes}
        onText={(minutes) => change({ minutes })}
      />
    </FieldRow>
    <RecurrenceFields form={draft.recurrence} startDay={draft.day} onChange={(recurrence) => change({ recurrence })} />
    <Field
      select
      label="At the end"
      value={draft.endAction}
      onText={(next) => change({ endAction: next as Draft['endAction'] })}
    >
      <MenuItem value="clear">Clear the screens, and turn off the outputs that it turned on</MenuItem>
      <MenuItem value="hold">Keep showing it</MenuItem>
    </Field>
    <OutputChoices draft={draft} change={change} />
  </>
)

const outcomes = { ok: ['success', 'Played'], skipped: ['info', 'Skipped'], error: ['error', 'Failed'] } as const
function LastRun({ run: { at, outcome, detail } }: { run: ScheduleRun }) {
  const [severity, word] = outcomes[outcome] ?? outcomes.ok
  // Nobody knows an output by its id.
  const isOutputGone = detail?.startsWith('Missing destinations: ')
  const words = isOutputGone ? 'An output that it should have turned on is not there any more.' : detail
  return (
    <Alert severity={isOutputGone ? 'warning' : severity} sx={{ py: 0 }}>
      {[word, describeTimeAgo(Date.parse(at)), words].filter(Boolean).join(' · ')}
    </Alert>
  )
}

const confirmDelete = ({ name }: Schedule) =>
  confirmService.confirm({
    title: 'Delete this schedule?',
    body: `"${name}" will no longer play automatically. This can't be undone.`,
    confirmLabel: 'Delete',
    confirmColor: 'error',
  })

/** Without a schedule: a new one on `day`. */
export function ScheduleDialog({ schedule, day, onClose }: { schedule?: Schedule; day: string; onClose: () => void }) {
  const [draft, setDraft] = useState(() => draftOf(schedule, day))
  const { isBusy, problem, run } = useDialogWork(onClose)
  const ready = scheduleOf(draft, schedule)
  const remove = async (gone: Schedule) =>
    (await confirmDelete(gone)) && run(() => deleteSchedule(gone.id), 'Could not delete this schedule.')
  const confirm = (
    <MainButton
      disabled={!ready}
      loading={isBusy}
      onClick={() => void run(() => saveSchedule(ready!), 'Could not save this schedule.')}
    >
      Save
    </MainButton>
  )
  const aside = schedule && (
    <Button color="error" disabled={isBusy} onClick={() => void remove(schedule)}>
      Delete
    </Button>
  )
  return (
    <QuestionDialog isWide title="Schedule playback" {...{ confirm, aside, isBusy }} onCancel={onClose}>
      {problem && <Alert severity="error">{problem}</Alert>}
      {schedule?.lastRun && <LastRun run={schedule.lastRun} />}
      <ScheduleFields draft={draft} change={(fields) => setDraft({ ...draft, ...fields })} />
      <Typography variant="body2" color="textSecondary">
        It plays only while Hesk Editor is running on this computer.
      </Typography>
    </QuestionDialog>
  )
}
