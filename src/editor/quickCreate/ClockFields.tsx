import Box from '@mui/material/Box'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { Fragment, useState } from 'react'
import { clockPlacesOf, type ClockChoice, type ClockPlace } from '../../content/quickCreate/clocks.ts'
import { newClock } from '../../hooks/quickCreate/slideClocks.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import {
  changeTimerKind,
  formatDuration,
  formatTimeOfDay,
  parseDurationText,
  parseTimeOfDay,
  timerKindLabels,
  type TimerKind,
} from '../../services/timers/localTimer.ts'
import type { QuickCreateForm } from './useQuickCreateForm.ts'

const pair = { display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 1.5 }

/** Shows what was typed, and tells only of what can be read. */
function ReadField({
  label,
  initial,
  read,
  onChange,
}: {
  label: string
  initial: string
  read: (text: string) => number | null
  onChange: (value: number) => void
}) {
  const [typed, setTyped] = useState(initial)
  const type = (text: string) => {
    setTyped(text)
    const value = read(text)
    if (value !== null) onChange(value)
  }
  return (
    <TextField
      size="small"
      label={label}
      value={typed}
      error={read(typed) === null}
      helperText={read(typed) === null && `Write it like ${initial}.`}
      onChange={(event) => type(event.target.value)}
    />
  )
}

function ClockFields({
  place: { base, label, defaultName, isOptional },
  form,
}: {
  place: ClockPlace
  form: QuickCreateForm
}) {
  const timers = useEditorStore((state) => state.localTimers)
  const { clocks = {} } = form.options
  const clock = clocks[base]
  const put = (next: ClockChoice | null) => form.setOptions({ clocks: { ...clocks, [base]: next } })
  const source = !clock ? 'none' : timers.some(({ id }) => id === clock.id) ? clock.id : 'new'
  const choose = (chosen: string) =>
    put(chosen === 'new' ? newClock(defaultName) : (timers.find(({ id }) => id === chosen) ?? null))
  return (
    <Box role="group" aria-label={label} sx={pair}>
      <TextField
        select
        size="small"
        label={label}
        value={source}
        onChange={(event) => choose(event.target.value)}
        sx={{ gridColumn: clock ? undefined : 'span 2' }}
      >
        {isOptional && <MenuItem value="none">No clock</MenuItem>}
        <MenuItem value="new">A new clock</MenuItem>
        {timers.map(({ id, name }) => (
          <MenuItem key={id} value={id}>
            {name}
          </MenuItem>
        ))}
      </TextField>
      {clock && (
        <Fragment key={clock.id}>
          <TextField
            size="small"
            label="Clock name"
            value={clock.name}
            onChange={(event) => put({ ...clock, name: event.target.value })}
          />
          <TextField
            select
            size="small"
            label="Counts"
            value={clock.kind}
            onChange={(event) =>
              put({
                ...clock,
                ...changeTimerKind({ startedAt: null, accumulatedMs: 0, ...clock }, event.target.value as TimerKind),
              })
            }
          >
            {Object.entries(timerKindLabels).map(([kind, name]) => (
              <MenuItem key={kind} value={kind}>
                {name}
              </MenuItem>
            ))}
          </TextField>
          {['countdown', 'elapsed'].includes(clock.kind) && (
            <ReadField
              label="Duration"
              initial={formatDuration(clock.durationMs)}
              read={parseDurationText}
              onChange={(durationMs) => put({ ...clock, durationMs })}
            />
          )}
          {clock.kind === 'untilTime' && (
            <ReadField
              label="Until"
              initial={formatTimeOfDay(clock.targetMinutes)}
              read={parseTimeOfDay}
              onChange={(targetMinutes) => put({ ...clock, targetMinutes })}
            />
          )}
        </Fragment>
      )}
    </Box>
  )
}

const unitChoices = new Map([
  ['scoreboard', { label: 'Teams', counts: [2, 3, 4, 5, 6] }],
  ['leaderboard', { label: 'Rows shown', counts: [3, 5, 8, 10] }],
])

/** The clocks of a countdown or a board, and how many places the board has. */
export function ScoreboardFields({ form }: { form: QuickCreateForm }) {
  const { role } = form.submission
  const units = unitChoices.get(role)
  return (
    <>
      {clockPlacesOf(role).map((place) => (
        <ClockFields key={place.base} place={place} form={form} />
      ))}
      {units && (
        <TextField
          select
          size="small"
          label={units.label}
          value={form.options.unitCount ?? 0}
          onChange={(event) => form.setOptions({ unitCount: Number(event.target.value) || undefined })}
        >
          <MenuItem value={0}>As the template has</MenuItem>
          {units.counts.map((count) => (
            <MenuItem key={count} value={count}>
              {count}
            </MenuItem>
          ))}
        </TextField>
      )}
    </>
  )
}
