import SyncAlt from '@mui/icons-material/SyncAlt'
import Box from '@mui/material/Box'
import type { ReactNode } from 'react'
import type { Side } from '../../../motion/editing/buildParams.ts'
import { formatSeconds } from '../../../motion/editing/labels.ts'
import type { RowEdit, StartOption, TimelineRow } from '../../../motion/editing/timelineModel.ts'
import { FieldButton } from '../../../ui/fields/FieldButton.tsx'
import { SelectField } from '../../../ui/fields/SelectField.tsx'
import { sideColors, sideLabels } from '../rows/SideEditor.tsx'
import { shareOf, useTimeDrag, type TimeAxis } from './timeDrag.ts'

export type TimelineLayout = 'wide' | 'stacked'

interface LaneProps {
  layout: TimelineLayout
  axis: TimeAxis
  label?: ReactNode
  children: ReactNode
}
const labelLook = {
  display: 'flex',
  alignItems: 'center',
  gap: 0.5,
  minWidth: 0,
  '& > label': { flex: 'none', width: 128, height: 22 },
}
export const nameLook = {
  flex: 1,
  minWidth: 0,
  overflow: 'hidden',
  textOverflow: 'ellipsis',
  whiteSpace: 'nowrap',
} as const

/** One line of the chart: its name beside it or above it, and the change of slides drawn through it. */
export const Lane = ({ layout, axis, label, children }: LaneProps) => (
  <Box
    sx={{
      display: 'grid',
      gridTemplateColumns: layout === 'wide' ? '270px minmax(0, 1fr)' : 'minmax(0, 1fr)',
      columnGap: 2,
      px: 1,
    }}
  >
    <Box sx={labelLook}>{label}</Box>
    <Box data-lane sx={{ position: 'relative', height: 26 }}>
      <Box
        sx={{ position: 'absolute', insetBlock: 0, borderLeft: '1px solid var(--text-disabled)' }}
        style={{ left: shareOf(axis.triggerMs, axis) }}
      />
      {children}
    </Box>
  </Box>
)

export const barLook = {
  position: 'absolute',
  insetBlock: 4,
  minWidth: 4,
  pl: 0.5,
  fontSize: 10,
  lineHeight: '17px',
  whiteSpace: 'nowrap',
  overflow: 'hidden',
  borderRadius: '3px',
  boxSizing: 'border-box',
  touchAction: 'none',
  userSelect: 'none',
  '&:focus-visible, & :focus-visible': { outline: '2px solid #fff', outlineOffset: -2 },
} as const
const endLook = { position: 'absolute', insetBlock: 0, right: 0, width: 7, cursor: 'ew-resize', bgcolor: '#0004' }

interface RowProps {
  row: TimelineRow
  previous: TimelineRow | undefined
  axis: TimeAxis
  /** Whether its way out will be seen. */
  outPlays: boolean
  onEdit: (edit: RowEdit, commit: boolean) => void
}

function Bar({ side, row, previous, axis, outPlays, onEdit }: RowProps & { side: Side }) {
  const isIn = side === 'in'
  const [delayMs, lengthMs] = isIn ? [row.inStartMs, row.inLengthMs] : [row.outDelayMs, row.outLengthMs]
  const write = (key: RowEdit['key']) => (value: number, commit: boolean) => onEdit({ key, value }, commit)
  const snapsMs = isIn && previous ? [0, previous.inStartMs, previous.inEndMs] : [0]
  const start = useTimeDrag({ axis, valueMs: delayMs, snapsMs, onChange: write(isIn ? 'delayMs' : 'outDelayMs') })
  const end = useTimeDrag({ axis, valueMs: lengthMs, minMs: 50, onChange: write(isIn ? 'inLengthMs' : 'outLengthMs') })
  const name = `${sideLabels[side]} of ${row.name}`
  const cutMs = isIn ? undefined : row.overrunAfterMs
  const notes = [
    `${formatSeconds(lengthMs)}, after ${formatSeconds(delayMs)}`,
    !isIn && !outPlays && 'plays only with an overlap into the next slide',
    cutMs && `cut off after ${formatSeconds(cutMs)}`,
  ]
  return (
    <Box
      {...start}
      data-part={side}
      aria-label={name}
      title={`${name}: ${notes.filter(Boolean).join('; ')}`}
      sx={{
        ...barLook,
        color: '#111',
        cursor: 'grab',
        bgcolor: cutMs ? 'error.light' : sideColors[side],
        opacity: isIn || outPlays ? 1 : 0.45,
      }}
      style={{ left: shareOf(delayMs + (isIn ? 0 : axis.triggerMs), axis), width: shareOf(lengthMs, axis) }}
    >
      {sideLabels[side]}
      <Box {...end} data-part={`${side}-end`} aria-label={`Length of ${name}`} sx={endLook} />
    </Box>
  )
}

const startLabels: Record<StartOption, string> = {
  'with-slide': 'With the slide',
  'with-previous': 'With previous',
  'after-previous': 'After previous',
  'on-click': 'On click',
}

interface Props extends RowProps {
  layout: TimelineLayout
  isSelected: boolean
  onChooseStart: (option: StartOption) => void
}

/** One text box: how it is started, when it comes and when it goes. */
export function TimelineRowView({ layout, isSelected, onChooseStart, ...bar }: Props) {
  const { row, previous, axis, onEdit } = bar
  const { name, stale, buildStep } = row
  const options = (Object.entries(startLabels) as [StartOption, string][])
    .filter(([option]) => previous || !option.endsWith('previous'))
    .map(([option, label]) => [option, option === 'on-click' && buildStep ? `${label} ${buildStep}` : label] as const)
  const label = (
    <>
      <Box sx={nameLook}>{name}</Box>
      {stale && (
        <FieldButton
          name={`Snap ${name} back to “${startLabels[stale.option]}”`}
          isOn
          onClick={() => onEdit({ key: 'delayMs', value: stale.snapDelayMs }, true)}
        >
          <SyncAlt />
        </FieldButton>
      )}
      <SelectField
        label={`Start of ${name}`}
        showsLabel={false}
        value={row.start}
        options={options}
        onChange={onChooseStart}
      />
    </>
  )
  return (
    <Box
      data-timeline-row={row.id}
      sx={{ pt: layout === 'stacked' ? 0.5 : 0, bgcolor: isSelected ? 'rgba(74, 158, 255, 0.12)' : undefined }}
    >
      <Lane {...{ layout, axis, label }}>
        {row.hasIn && <Bar side="in" {...bar} />}
        {row.hasOut && <Bar side="out" {...bar} />}
      </Lane>
    </Box>
  )
}
