import BlurOn from '@mui/icons-material/BlurOn'
import FormatItalic from '@mui/icons-material/FormatItalic'
import Opacity from '@mui/icons-material/Opacity'
import OpenWith from '@mui/icons-material/OpenWith'
import RotateRight from '@mui/icons-material/RotateRight'
import ZoomOutMap from '@mui/icons-material/ZoomOutMap'
import type { ComponentType, ReactNode } from 'react'
import type { BuildParams } from '../../../motion/buildCharacteristics.ts'
import {
  positionPatch,
  readPosition,
  type MotionProperty,
  type Position,
  type Side,
} from '../../../motion/editing/buildParams.ts'
import { motionMessage } from '../../../motion/editing/messages.ts'
import { numberOr } from '../../../motion/resolveTransition.ts'
import { easingOptions } from '../../../motion/textBuildPresets.ts'
import { Pair } from '../../../ui/fields/fieldLayout.tsx'
import { NumberField } from '../../../ui/fields/NumberField.tsx'
import { formatNumber } from '../../../ui/fields/numbers.ts'
import { ResettableNumberField } from '../../../ui/fields/ResettableNumberField.tsx'
import { RowCard, type RowCardProps } from '../../../ui/fields/RowCard.tsx'
import { SegmentedControl, segmentsOf } from '../../../ui/fields/SegmentedControl.tsx'
import { optionsOf, SelectField } from '../../../ui/fields/SelectField.tsx'
import { InspectorCheckbox } from '../../../ui/fields/InspectorCheckbox.tsx'

interface BodyProps {
  side: Side
  /** The row's own keys, as they are called on the In side. */
  values: BuildParams
  /** Of the Look that the build is: a reset goes back there. */
  look: BuildParams | undefined
  /** Of one piece. */
  durationMs: number
  emPx: number
  onEdit: (patch: BuildParams, commit: boolean) => void
  onCommit: () => void
}

const degrees = {
  rest: 0,
  times: 1,
  min: -360,
  max: 360,
  step: 1,
  decimals: 2,
  suffix: '°',
  summary: 'degreeSummary',
} as const
const percent = { times: 100, min: 0, step: 1, decimals: 0, suffix: '%', summary: 'percentSummary' } as const
const starts = {
  opacity: { ...percent, key: 'c.alpha.from', rest: 0, max: 100 },
  scale: { ...percent, key: 'c.scale.from', rest: 1, max: 1000 },
  rotation: { ...degrees, key: 'c.rotation.fromDeg' },
  lean: { ...degrees, key: 'c.skewX.fromDeg' },
  blur: {
    key: 'c.blur.fromPx',
    rest: 0,
    times: 1,
    min: 0,
    max: 40,
    step: 0.5,
    decimals: 1,
    suffix: 'px',
    summary: 'pxSummary',
  },
} as const
type Start = (typeof starts)[keyof typeof starts]
const shownStart = ({ key, rest, times, decimals }: Start, values: BuildParams) =>
  Number(formatNumber(numberOr(values[key], rest) * times, decimals))

function StartField({ start, side, values, look, onEdit }: BodyProps & { start: Start }) {
  const { key, times, min, max, step, decimals, suffix } = start
  const original = look && key in look ? look : values
  const defaultValue = shownStart(start, original)
  // The exact value, or the build would not be its Look again after a reset.
  const stored = (shown: number) => (shown === defaultValue ? (original[key] ?? shown / times) : shown / times)
  return (
    <ResettableNumberField
      {...{ min, max, step, decimals, suffix, defaultValue }}
      label={side === 'in' ? 'Start' : 'End'}
      value={shownStart(start, values)}
      onChange={(shown) => onEdit({ [key]: shown / times }, false)}
      onChangeCommitted={(shown) => onEdit({ [key]: stored(shown) }, true)}
    />
  )
}

const origins = { below: 'Below', above: 'Above', left: 'Left', right: 'Right', spread: 'Center', gather: 'Both sides' }
const distances = { em: { max: 20, step: 0.05, decimals: 2 }, px: { max: 4000, step: 1, decimals: 0 } }

function PositionBody({ side, values, emPx, onEdit, onCommit }: BodyProps) {
  const position = readPosition(values)
  if (!position) return null
  const { from, distance, unit } = position
  const write = (change: Partial<Position>, commit: boolean) =>
    onEdit(positionPatch({ ...position, ...change }), commit)
  const convert = (to: Position['unit']) => {
    const converted = Number(formatNumber(to === 'em' ? distance / emPx : distance * emPx, distances[to].decimals))
    if (to !== unit) write({ unit: to, distance: Math.min(distances[to].max, converted) }, true)
  }
  return (
    <>
      <Pair>
        <SelectField<string>
          label={side === 'in' ? 'From' : 'To'}
          value={from}
          options={optionsOf(origins)}
          onChange={(next) => write({ from: next }, true)}
        />
        <SegmentedControl label="Unit" value={unit} options={segmentsOf({ px: 'px', em: 'em' })} onChange={convert} />
      </Pair>
      <NumberField
        {...distances[unit]}
        label="Distance"
        min={0}
        clamps
        value={distance}
        endAdornment={from === 'spread' || from === 'gather' ? `${unit} each` : unit}
        onChange={(next) => write({ distance: next }, false)}
        onCommit={onCommit}
      />
    </>
  )
}

const fadeFeels = [
  ['', 'Same as Feel'],
  ...easingOptions.map(({ value, label }) => [value, label] as const),
  ['step', 'At once'],
] as const

function OpacityBody(props: BodyProps) {
  const { side, values, durationMs, onEdit, onCommit } = props
  const easing = values['c.alpha.easing']
  return (
    <>
      <StartField {...props} start={starts.opacity} />
      <NumberField
        label={side === 'in' ? 'Fully visible after' : 'Fully gone after'}
        endAdornment="ms"
        min={0}
        max={20_000}
        step={10}
        value={numberOr(values['c.alpha.capMs'], durationMs)}
        onChange={(capMs) => onEdit({ 'c.alpha.capMs': capMs >= durationMs ? undefined : Math.round(capMs) }, false)}
        onCommit={onCommit}
      />
      {side === 'in' && (
        <SelectField<string>
          label="Fade feel"
          value={typeof easing === 'string' ? easing : ''}
          options={fadeFeels}
          onChange={(chosen) => onEdit({ 'c.alpha.easing': chosen || undefined }, true)}
        />
      )}
    </>
  )
}

const turnBody = (start: Start, pattern: string) => (props: BodyProps) => (
  <>
    <StartField {...props} start={start} />
    <InspectorCheckbox
      label="Every other piece tilts the other way"
      checked={props.values[pattern] === 'alternate'}
      onChange={(isOn) => props.onEdit({ [pattern]: isOn ? 'alternate' : undefined }, true)}
    />
  </>
)

export const propertyKinds: Record<MotionProperty, { label: string; icon: ReactNode; Body: ComponentType<BodyProps> }> =
  {
    position: { label: 'Position', icon: <OpenWith />, Body: PositionBody },
    opacity: { label: 'Opacity', icon: <Opacity />, Body: OpacityBody },
    scale: { label: 'Scale', icon: <ZoomOutMap />, Body: (props) => <StartField {...props} start={starts.scale} /> },
    rotation: { label: 'Rotation', icon: <RotateRight />, Body: turnBody(starts.rotation, 'c.rotation.pattern') },
    lean: { label: 'Lean', icon: <FormatItalic />, Body: turnBody(starts.lean, 'c.skewX.pattern') },
    blur: { label: 'Blur', icon: <BlurOn />, Body: (props) => <StartField {...props} start={starts.blur} /> },
  }

function summaryOf(property: MotionProperty, values: BuildParams): string {
  if (property !== 'position')
    return motionMessage(starts[property].summary, { value: shownStart(starts[property], values) })
  const position = readPosition(values)
  return position
    ? motionMessage('positionSummary', { ...position, from: origins[position.from as keyof typeof origins] })
    : ''
}

interface Props extends BodyProps {
  property: MotionProperty
  card: Omit<RowCardProps, 'label' | 'icon' | 'summary'>
}

/** One thing that changes while text comes or goes. */
export function MotionPropertyRow({ property, card, ...body }: Props) {
  const { label, icon, Body } = propertyKinds[property]
  const summary = summaryOf(property, body.values)
  return (
    <RowCard {...{ ...card, label, icon }} summary={card.isVisible ? summary : motionMessage('parked', { summary })}>
      <Body {...body} />
    </RowCard>
  )
}
