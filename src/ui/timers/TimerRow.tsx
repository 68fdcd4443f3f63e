import DeleteOutlinedIcon from '@mui/icons-material/DeleteOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import { useState, type CSSProperties, type ReactNode } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import {
  changeTimerKind,
  DEFAULT_WARN_AT_MS,
  formatDuration,
  formatTimeOfDay,
  isTimerRunning,
  parseDurationText,
  parseTimeOfDay,
  timerColors,
  timerDisplay,
  timerKindLabels,
  timerState,
  type LocalTimer,
  type TimerKind,
} from '../../services/timers/localTimer.ts'
import { FieldButton } from '../fields/FieldButton.tsx'
import { focusRing } from '../fields/fieldLook.ts'
import { SelectField } from '../fields/SelectField.tsx'

const { getState } = useEditorStore

interface EditableProps {
  label: string
  title?: string
  /** What the field begins with. */
  text: string
  type?: 'text' | 'time'
  onEnter: (text: string) => void
  look?: CSSProperties
  children: ReactNode
}

const wordsLook = {
  minWidth: 0,
  height: 28,
  px: 0.5,
  font: 'inherit',
  color: 'inherit',
  borderRadius: 'var(--radius-sm)',
} as const

/** Words that a click turns into a field. Leaving it keeps what was typed; Escape doesn't. */
function Editable({ label, title = label, text, type = 'text', onEnter, look, children }: EditableProps) {
  const [typed, setTyped] = useState<string | null>(null)
  if (typed === null)
    return (
      <ButtonBase
        title={title}
        aria-label={label}
        onClick={() => setTyped(text)}
        style={look}
        sx={{
          ...wordsLook,
          ...focusRing,
          display: 'block',
          textAlign: 'left',
          overflow: 'hidden',
          textOverflow: 'ellipsis',
          whiteSpace: 'nowrap',
          '&:hover': { bgcolor: 'action.hover' },
        }}
      >
        {children}
      </ButtonBase>
    )
  return (
    <Box
      component="input"
      autoFocus
      type={type}
      aria-label={label}
      value={typed}
      onFocus={({ currentTarget }) => currentTarget.select()}
      onChange={({ currentTarget }) => setTyped(currentTarget.value)}
      onBlur={() => {
        setTyped(null)
        if (typed !== text) onEnter(typed)
      }}
      onKeyDown={(event) => {
        event.stopPropagation()
        if (event.key === 'Enter') event.currentTarget.blur()
        if (event.key === 'Escape') setTyped(null)
      }}
      sx={{
        ...wordsLook,
        width: 96,
        flex: look?.flex,
        bgcolor: 'var(--bg-elevated)',
        border: '1px solid var(--accent-main)',
        outline: 0,
      }}
    />
  )
}

/** What can't be read leaves the timer as it is. */
const enterAs =
  ({ id }: LocalTimer, field: 'durationMs' | 'warnAtMs' | 'targetMinutes') =>
  (text: string) => {
    const value = field === 'targetMinutes' ? parseTimeOfDay(text) : parseDurationText(text)
    if (value !== null) getState().ltUpdateTimer(id, { [field]: value })
  }

interface Props {
  timer: LocalTimer
  now: number
}

function Value({ timer, now }: Props) {
  const state = timerState(timer, now)
  const look = {
    flex: 1,
    fontFamily: 'monospace',
    fontSize: 17,
    fontWeight: 700,
    color: timerColors[state],
    opacity: state === 'stopped' ? 0.65 : 1,
  }
  const shown = timerDisplay(timer, now)
  if (timer.kind === 'clock')
    return (
      <Box style={look} sx={{ px: 0.5 }}>
        {shown}
      </Box>
    )
  const target = formatTimeOfDay(timer.targetMinutes)
  const field: Omit<EditableProps, 'children'> =
    timer.kind === 'untilTime'
      ? {
          label: `Target time for ${timer.name}`,
          title: `Counts down to ${target} — click to change`,
          type: 'time',
          text: target,
          onEnter: enterAs(timer, 'targetMinutes'),
        }
      : {
          label: `Duration of ${timer.name}`,
          title: 'Click to set duration (e.g. 5, 4:30, 1:00:00)',
          text: formatDuration(timer.durationMs),
          onEnter: enterAs(timer, 'durationMs'),
        }
  return (
    <Editable {...field} look={look}>
      {shown}
    </Editable>
  )
}

const Action = ({
  word,
  timer,
  run,
}: {
  word: string
  timer: LocalTimer
  run: 'ltStartTimer' | 'ltPauseTimer' | 'ltResetTimer'
}) => (
  <Button
    size="small"
    color={word === 'Start' ? 'primary' : 'inherit'}
    aria-label={`${word} ${timer.name}`}
    onClick={() => getState()[run](timer.id)}
    sx={{ minWidth: 0, px: 0.75 }}
  >
    {word}
  </Button>
)

const line = { display: 'flex', alignItems: 'center', gap: 0.25, minHeight: 28 } as const

/** One timer, with everything that can be set of it. */
export function TimerRow({ timer, now }: Props) {
  const { id, name, kind } = timer
  const warnAt = formatDuration(timer.warnAtMs ?? DEFAULT_WARN_AT_MS)
  return (
    <Box
      role="group"
      aria-label={name}
      sx={{
        p: 0.5,
        fontSize: 'var(--font-size-sm)',
        border: '1px solid var(--border-default)',
        borderRadius: 'var(--radius-md)',
      }}
    >
      <Box sx={line}>
        <Editable
          label={`Name of ${name}`}
          text={name}
          look={{ flex: 1 }}
          onEnter={(text) => text.trim() && getState().ltUpdateTimer(id, { name: text.trim() })}
        >
          {name}
        </Editable>
        <Box sx={{ width: 116 }}>
          <SelectField
            label={`Kind of ${name}`}
            showsLabel={false}
            value={kind}
            options={Object.entries(timerKindLabels) as [TimerKind, string][]}
            onChange={(next) => getState().ltUpdateTimer(id, changeTimerKind(timer, next))}
          />
        </Box>
        <FieldButton name={`Remove ${name}`} title="Remove" isDestructive onClick={() => getState().ltRemoveTimer(id)}>
          <DeleteOutlinedIcon />
        </FieldButton>
      </Box>
      <Box sx={{ ...line, flexWrap: 'wrap' }}>
        <Value timer={timer} now={now} />
        {(kind === 'countdown' || kind === 'untilTime') && (
          <Editable
            label={`Warning threshold for ${name}`}
            title="Warning threshold — the timer turns amber on stage screens this far from zero. Click to change."
            text={warnAt}
            look={{ color: timerColors.warning, opacity: 0.8 }}
            onEnter={enterAs(timer, 'warnAtMs')}
          >
            {`⚠ ${warnAt}`}
          </Editable>
        )}
        {kind !== 'clock' &&
          (isTimerRunning(timer) ? (
            <Action word="Pause" timer={timer} run="ltPauseTimer" />
          ) : (
            <Action word="Start" timer={timer} run="ltStartTimer" />
          ))}
        {kind !== 'clock' && <Action word="Reset" timer={timer} run="ltResetTimer" />}
      </Box>
    </Box>
  )
}
