import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useRef } from 'react'
import type { BuildParams } from '../../../motion/buildCharacteristics.ts'
import * as edit from '../../../motion/editing/buildParams.ts'
import { textBuildPresetTable, textBuildTimingControls } from '../../../motion/textBuildPresets.ts'
import { AddMenuButton } from '../../../ui/fields/AddMenuButton.tsx'
import { Caption, Disclosure, Hint, Pair, stackLook } from '../../../ui/fields/fieldLayout.tsx'
import { NumberField } from '../../../ui/fields/NumberField.tsx'
import { useExpandedRows } from '../../../ui/fields/RowCard.tsx'
import { useListDrag } from '../../../ui/fields/useListDrag.ts'
import { TransitionTimingFields } from '../TransitionTimingFields.tsx'
import { MotionPropertyRow, propertyKinds } from './MotionPropertyRow.tsx'

export const sideColors = { in: '#5fc98b', out: '#f0a35e' }
export const sideLabels = { in: 'In', out: 'Out' }

export interface SideProps {
  side: edit.Side
  build: edit.EditedBuild
  look: BuildParams | undefined
  /** Of the pieces that move. */
  count: number
  emPx: number
  onChange: (params: BuildParams, commit: boolean) => void
  onCommit: () => void
}

const seconds = { endAdornment: 's', decimals: 2, step: 0.05, max: 30, clamps: true }

function SideTiming({ side, build, look, count, onChange, onCommit, timing }: SideProps & { timing: edit.SideTiming }) {
  const { type, params } = build
  const baseline = useRef<edit.SideTiming | null>(null)
  const delayKey = side === 'in' ? 'delayMs' : 'outDelayMs'
  const fit = (length: number) => {
    baseline.current ??= timing
    onChange(edit.fitSideTiming(params, side, baseline.current, count, length * 1000), false)
  }
  const endFit = () => {
    baseline.current = null
    onCommit()
  }
  const controls = textBuildTimingControls(textBuildPresetTable.get(type)!)
    .filter(({ key }) => key === 'durationMs' || key === 'staggerMs' || (key === 'easing' && side === 'in'))
    .map((control) => ({
      ...control,
      ...(control.key === 'easing' && { label: 'Feel' }),
      default: (look?.[control.key] ?? control.default) as never,
    }))
  return (
    <>
      <Pair>
        <NumberField
          {...seconds}
          label={`${sideLabels[side]} length`}
          shortLabel="Takes"
          min={0.05}
          value={edit.sideLengthMs(timing, count) / 1000}
          onChange={fit}
          onCommit={endFit}
        />
        <NumberField
          {...seconds}
          label={`${sideLabels[side]} delay`}
          shortLabel="Delay"
          min={0}
          value={Number(params[delayKey] ?? 0) / 1000}
          onChange={(delay) =>
            onChange(edit.withKeys(params, { [delayKey]: Math.round(delay * 1000) || undefined }), false)
          }
          onCommit={onCommit}
        />
      </Pair>
      <Disclosure title="Timing of each piece" name={`${sideLabels[side]} timing`}>
        <TransitionTimingFields
          controls={controls}
          values={{ ...timing, easing: params['easing'] }}
          onChange={(key, value, commit) =>
            onChange(edit.withKeys(params, { [key]: value }, edit.sidePrefix(side)), commit)
          }
        />
      </Disclosure>
    </>
  )
}

/** What moves while the text comes, or while it goes. */
export function SideEditor(props: SideProps) {
  const { side, build, look, emPx, onChange, onCommit } = props
  const { params } = build
  const expanded = useExpandedRows()
  const rows = edit.rowsOfSide(params, side)
  const timing = edit.timingBaseline(edit.resolveBuild(build))[side]
  const dragOf = useListDrag({
    onMove: (moved, target) =>
      onChange(
        edit.reorderPropertyKeys(
          params,
          side,
          moved as edit.MotionProperty,
          rows.indexOf(target as edit.MotionProperty),
        ),
        false,
      ),
    onEnd: onCommit,
  })
  const rowOf = (property: edit.MotionProperty) => {
    const row = { side, property }
    const card = {
      ...expanded.propsOf(property),
      accent: sideColors[side],
      drag: dragOf(property),
      isVisible: !edit.isParked(params, row),
      onToggleVisibility: () => onChange(edit.toggleParked(params, row), true),
      onDelete: () => onChange(edit.removeRow(params, row), true),
    }
    return (
      <MotionPropertyRow
        key={property}
        {...{ side, property, card, look, emPx, onCommit }}
        values={edit.readRow(params, row)}
        durationMs={timing?.durationMs ?? Number(params['durationMs'])}
        onEdit={(patch, commit) => onChange(edit.writeRow(params, row, patch), commit)}
      />
    )
  }
  const offers = edit.motionProperties
    .filter((property) => !rows.includes(property))
    .map((property) => ({
      ...propertyKinds[property],
      key: property,
      choose: () => {
        onChange(edit.addRow(params, { side, property }), true)
        expanded.open(property)
      },
    }))
  return (
    <Box role="group" aria-label={sideLabels[side]} sx={stackLook}>
      <Caption>{sideLabels[side]}</Caption>
      {timing && <SideTiming {...props} timing={timing} />}
      {rows.map(rowOf)}
      {!rows.length && <Hint>{side === 'in' ? 'The text fades in.' : 'The text leaves with its slide.'}</Hint>}
      <Box sx={{ display: 'flex', justifyContent: 'space-between' }}>
        <AddMenuButton label={`Add to ${sideLabels[side]}`} rows={offers} />
        {side === 'out' && (
          <Button size="small" color="inherit" onClick={() => onChange(edit.mirrorInToOut(params), true)}>
            Copy In to Out
          </Button>
        )}
      </Box>
    </Box>
  )
}
