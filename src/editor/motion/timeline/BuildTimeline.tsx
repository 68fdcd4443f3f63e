import Box from '@mui/material/Box'
import { useState, type KeyboardEvent } from 'react'
import {
  buildTimelineModel,
  deriveStart,
  referenceMs,
  type Band,
  type RememberedStarts,
  type RowEdit,
  type StartOption,
  type TimelineInput,
  type TimelineRow,
} from '../../../motion/editing/timelineModel.ts'
import { Caption } from '../../../ui/fields/fieldLayout.tsx'
import { NextSlideLane, overlapBlock, type OverlapView } from './NextSlideLane.tsx'
import { shareOf, type TimeAxis } from './timeDrag.ts'
import { Lane, TimelineRowView, type TimelineLayout } from './TimelineRowView.tsx'

interface Props {
  band: Band
  inputs: readonly TimelineInput[]
  onRowEdit: (layerId: string, edit: RowEdit, commit: boolean) => void
  selectedId: string
  layout: TimelineLayout
  overlap: OverlapView | undefined
  title: string
}

function Ticks({ axis, band, layout }: { axis: TimeAxis; band: Band; layout: TimelineLayout }) {
  // More numbers than this would run into each other.
  const everyMs = 500 * Math.ceil(axis.spanMs / 500 / (layout === 'wide' ? 16 : 8))
  const ticksMs = Array.from({ length: Math.ceil(axis.spanMs / everyMs) }, (_, at) => at * everyMs)
  const markLook = { position: 'absolute', fontSize: 10, lineHeight: '13px', whiteSpace: 'nowrap' }
  return (
    <Lane layout={layout} axis={axis}>
      {ticksMs.map((ms) => (
        <Box
          key={ms}
          sx={{
            ...markLook,
            bottom: 0,
            pl: '2px',
            color: 'text.secondary',
            borderLeft: '1px solid var(--border-strong)',
          }}
          style={{ left: shareOf(ms, axis) }}
        >
          {ms / 1000}
        </Box>
      ))}
      <Box
        sx={{ ...markLook, top: 0, pr: 0.5, fontWeight: 700, transform: 'translateX(-100%)' }}
        style={{ left: shareOf(axis.triggerMs, axis) }}
      >
        {band === 'overlay' ? 'Taken down' : 'Slide change'}
      </Box>
    </Lane>
  )
}

/** Up and down go to the same part of the next row. */
function moveBetweenRows(event: KeyboardEvent<HTMLElement>): void {
  const target = event.target as HTMLElement
  const part = target.dataset['part']
  if (!part || (event.key !== 'ArrowUp' && event.key !== 'ArrowDown')) return
  event.preventDefault()
  const row = target.closest('[data-timeline-row]')!
  const next = event.key === 'ArrowUp' ? row.previousElementSibling : row.nextElementSibling
  const partOf = (name: string) => next?.querySelector<HTMLElement>(`[data-part=${name}]`)
  ;(partOf(part) ?? partOf('in'))?.focus()
}

const startsOf = (rows: readonly TimelineRow[]): RememberedStarts =>
  Object.fromEntries(rows.map(({ id, start, inStartMs, refMs }) => [id, { option: start, relMs: inStartMs - refMs }]))

/** When the texts of one slide come and go. */
export function BuildTimeline({ band, inputs, onRowEdit, selectedId, layout, overlap, title }: Props) {
  const [remembered, setRemembered] = useState(() => startsOf(buildTimelineModel(band, inputs).rows))
  const [held, setHeld] = useState<Omit<TimeAxis, 'hold'> | null>(null)
  const model = buildTimelineModel(band, inputs, remembered)
  const { rows, triggerMs } = model
  const spanMs = Math.max(model.endMs, overlap ? triggerMs + (overlap.valueMs ?? 0) + overlap.incomingInMs + 300 : 0)
  const axis: TimeAxis = {
    ...(held ?? { spanMs, triggerMs }),
    hold: (isHeld) => setHeld(isHeld ? { spanMs, triggerMs } : null),
  }
  const outPlays = band === 'overlay' || (overlap?.valueMs !== undefined && !overlapBlock(overlap, model))
  const rowOf = (row: TimelineRow, at: number) => {
    const previous = rows[at - 1]
    const remember = (option: StartOption, delayMs: number) =>
      setRemembered((starts) => ({ ...starts, [row.id]: { option, relMs: delayMs - referenceMs(option, previous) } }))
    const onEdit = (edit: RowEdit, commit: boolean) => {
      onRowEdit(row.id, edit, commit)
      const isSnap = edit.value === row.stale?.snapDelayMs
      if (commit && edit.key === 'delayMs' && !isSnap)
        remember(deriveStart(edit.value, row.buildStep, previous), edit.value)
    }
    const onChooseStart = (option: StartOption) => {
      const delayMs = Math.round(referenceMs(option, previous))
      const lastStep = Math.max(...rows.map(({ buildStep }) => buildStep))
      remember(option, delayMs)
      if (option === 'on-click')
        return onRowEdit(row.id, { key: 'buildStep', value: row.buildStep || lastStep + 1 }, true)
      if (row.buildStep) onRowEdit(row.id, { key: 'buildStep', value: 0 }, false)
      onRowEdit(row.id, { key: 'delayMs', value: delayMs }, true)
    }
    return (
      <TimelineRowView
        key={row.id}
        {...{ row, previous, axis, layout, outPlays, onEdit, onChooseStart }}
        isSelected={row.id === selectedId}
      />
    )
  }
  return (
    <>
      <Caption>{title}</Caption>
      <Box
        role="group"
        aria-label={title}
        onKeyDown={moveBetweenRows}
        sx={{
          pb: 0.5,
          overflow: 'clip',
          fontSize: 'var(--font-size-sm)',
          bgcolor: 'var(--bg-default)',
          borderRadius: 'var(--radius-sm)',
        }}
      >
        <Ticks {...{ axis, band, layout }} />
        {rows.map(rowOf)}
        {overlap && <NextSlideLane {...{ model, overlap, axis, layout }} />}
      </Box>
    </>
  )
}
