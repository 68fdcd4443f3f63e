import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import { motionMessage } from '../../../motion/editing/messages.ts'
import type { TimelineModel } from '../../../motion/editing/timelineModel.ts'
import { findTransitionPreset } from '../../../motion/transitionPresets.ts'
import { FieldButton } from '../../../ui/fields/FieldButton.tsx'
import { sideColors } from '../rows/SideEditor.tsx'
import { shareOf, useTimeDrag, type TimeAxis } from './timeDrag.ts'
import { barLook, Lane, nameLook, type TimelineLayout } from './TimelineRowView.tsx'

/** Of the change into the next slide. */
export interface OverlapView {
  valueMs: number | undefined
  transitionPreset: string
  /** Absent where no transition can be written. */
  writerLabel: string | undefined
  incomingInMs: number
  onChange: (valueMs: number | undefined, commit: boolean) => void
}

/** Why there can be no overlap: in short, and in full. */
export function overlapBlock({ transitionPreset, writerLabel }: OverlapView, { longestOutMs }: TimelineModel) {
  const { recede, label } = findTransitionPreset(transitionPreset)
  if (recede) return { note: 'Swipe: no overlap', reason: motionMessage('recede', { transition: label }) }
  if (!longestOutMs) return { note: 'No Out to overlap', reason: motionMessage('noOutHere') }
  const reason = 'Overlap is saved on a presentation’s transitions. Open this slide in a presentation.'
  return writerLabel ? null : { note: 'Overlap is set where the transition lives', reason }
}

const handleLook = {
  ...barLook,
  insetBlock: 1,
  width: 10,
  ml: '-5px',
  pl: 0,
  bgcolor: 'var(--accent-main)',
  cursor: 'ew-resize',
}

interface Props {
  model: TimelineModel
  overlap: OverlapView
  axis: TimeAxis
  layout: TimelineLayout
}

/** When the text of the next slide comes. Its handle is the overlap. */
export function NextSlideLane({ model, overlap, axis, layout }: Props) {
  const { valueMs, writerLabel, incomingInMs, onChange } = overlap
  const block = overlapBlock(overlap, model)
  const maxMs = Math.max(model.longestOutMs, valueMs ?? 0)
  const drag = useTimeDrag({ axis, valueMs: valueMs ?? 0, maxMs, snapsMs: [0, model.longestOutMs], onChange })
  const isOn = valueMs !== undefined && !block
  const valueText = block?.reason ?? (isOn ? motionMessage('overlap', { ms: valueMs / 1000 }) : 'Off')
  const tip = block || isOn ? valueText : 'Overlap off: drag so new text starts while old text is still leaving.'
  const left = shareOf(axis.triggerMs + (valueMs ?? 0), axis)
  const label = (
    <>
      <Box sx={{ ...nameLook, color: 'text.secondary', lineHeight: '22px' }}>Next slide</Box>
      {block && (
        <Box title={block.reason} sx={{ fontSize: 'var(--font-size-xs)', color: 'text.secondary' }}>
          {block.note}
        </Box>
      )}
      {isOn && (
        <FieldButton name="Turn Overlap off" title="Overlap off" onClick={() => onChange(undefined, true)}>
          <Close />
        </FieldButton>
      )}
    </>
  )
  return (
    <Lane {...{ layout, axis, label }}>
      <Box
        sx={{
          ...barLook,
          ml: '8px',
          lineHeight: '15px',
          color: sideColors.in,
          border: `1px ${isOn ? 'solid' : 'dashed'}`,
        }}
        title="Incoming In"
        style={{ left, width: shareOf(incomingInMs, axis) }}
      >
        Incoming In
      </Box>
      <Box
        {...(block ? { role: 'slider', 'aria-disabled': true } : drag)}
        aria-label="Overlap"
        aria-valuetext={valueText}
        title={writerLabel ? `${tip}\n${motionMessage('overlapWriter', { writer: writerLabel })}` : tip}
        sx={{ ...handleLook, ...(block && { bgcolor: 'text.disabled', cursor: 'default' }) }}
        style={{ left }}
      />
    </Lane>
  )
}
