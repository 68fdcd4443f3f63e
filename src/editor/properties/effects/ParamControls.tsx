import Waves from '@mui/icons-material/Waves'
import Button from '@mui/material/Button'
import { Fragment, useState, type ReactNode } from 'react'
import { isParamShown, type EffectParamDef } from '../../../fills/effectParams.ts'
import type { ParamDrift } from '../../../fills/fill.ts'
import type { SwatchRef } from '../../../fills/swatchRef.ts'
import { ColorRow } from '../../../ui/colors/ColorRow.tsx'
import { AngleKnob, wrapDegrees } from '../../../ui/fields/AngleKnob.tsx'
import { FieldButton } from '../../../ui/fields/FieldButton.tsx'
import { FieldRow, Pair } from '../../../ui/fields/fieldLayout.tsx'
import { LabeledSlider } from '../../../ui/fields/LabeledSlider.tsx'
import { NumberField } from '../../../ui/fields/NumberField.tsx'
import { SegmentedControl } from '../../../ui/fields/SegmentedControl.tsx'
import { SelectField } from '../../../ui/fields/SelectField.tsx'
import { InspectorCheckbox } from '../../../ui/fields/InspectorCheckbox.tsx'
import { patched } from './editedLayer.ts'

export interface EditorProps {
  values: Readonly<Record<string, unknown>>
  /** Each new value, also while somebody drags. A field that is undefined is to be taken away. */
  onChange: (patch: Record<string, unknown>) => void
  /** Once at the end of an edit. */
  onCommit: () => void
}
type Of<Kind> = Omit<EditorProps, 'values'> & { param: Extract<EffectParamDef, { kind: Kind }> }
type Drifts = Record<string, ParamDrift>

/** Beside each colour stands the swatch that it follows. */
export const colorRefKey = (key: string): string => (key === 'stroke' ? 'strokeColorRef' : `${key}Ref`)

function SliderControl({
  param,
  value,
  action,
  onChange,
  onCommit,
}: Of<'slider'> & { value: number; action: ReactNode }) {
  const { key, label, min, max, step, suffix, shownTimes = 1 } = param
  return (
    <LabeledSlider
      {...{ label, min, max, step, action, onCommit }}
      showsReset
      unit={suffix}
      value={value * shownTimes}
      defaultValue={param.default * shownTimes}
      onChange={(shown) => onChange({ [key]: shown / shownTimes })}
    />
  )
}

function ChoiceControl({
  param: { label, options },
  value,
  choose,
}: Pick<Of<'choice'>, 'param'> & { value: unknown; choose: (value: unknown) => void }) {
  // Older versions stored numbers as text.
  const chosen = options.find(([one]) => String(one) === String(value))?.[0] ?? String(value)
  const fitsInRow = options.length < 4 && options.map(([, text]) => text).join('').length < 16
  if (!fitsInRow) return <SelectField {...{ label, options }} value={chosen} onChange={choose} />
  const segments = options.map(([one, text]) => ({ value: one, label: text }))
  return (
    <FieldRow label={label}>
      <SegmentedControl
        label={label}
        value={chosen}
        options={segments}
        onChange={(next) => next !== chosen && choose(next)}
      />
    </FieldRow>
  )
}

function ColorParamControl({
  param: { key, label, default: fallback },
  values,
  onSetNone,
  onChange,
  onCommit,
}: Of<'color'> & Pick<ControlProps, 'values' | 'onSetNone'>) {
  const color = values[key]
  return (
    <ColorRow
      {...{ label, onSetNone }}
      color={typeof color === 'string' ? color : fallback}
      colorRef={values[colorRefKey(key)] as SwatchRef | undefined}
      onChange={(next, colorRef) => onChange({ [key]: next, [colorRefKey(key)]: colorRef })}
      onChangeComplete={onCommit}
    />
  )
}

function AngleParamControl({
  param: { key, label, unit },
  value,
  onChange,
  onCommit,
}: Of<'angle'> & { value: number }) {
  const perDegree = unit === 'rad' ? Math.PI / 180 : 1
  return (
    <AngleKnob
      label={label}
      value={wrapDegrees(value / perDegree)}
      onChange={(degrees) => onChange({ [key]: degrees * perDegree })}
      onChangeCommitted={onCommit}
    />
  )
}

interface ControlProps extends EditorProps {
  param: EffectParamDef
  action?: ReactNode
  onSetNone?: (() => void) | undefined
}

function EffectParamControl({ param, values, action, onSetNone, ...edit }: ControlProps) {
  const { key, label } = param
  const { onChange, onCommit } = edit
  const stored = <Value,>(otherwise: Value) =>
    typeof values[key] === typeof otherwise ? (values[key] as Value) : otherwise
  const choose = (chosen: unknown) => {
    onChange({ [key]: chosen })
    onCommit()
  }
  if (param.kind === 'slider') return <SliderControl {...{ param, action, ...edit }} value={stored(param.default)} />
  if (param.kind === 'toggle')
    return <InspectorCheckbox label={label} checked={stored(param.default)} onChange={choose} />
  if (param.kind === 'choice')
    return <ChoiceControl param={param} value={values[key] ?? param.default} choose={choose} />
  if (param.kind === 'color') return <ColorParamControl {...{ param, values, onSetNone, ...edit }} />
  return <AngleParamControl {...{ param, ...edit }} value={stored(param.default)} />
}

interface Props extends EditorProps {
  params: readonly EffectParamDef[]
  /** With it, the advanced numbers can be made to swing over time. It is absent, not empty, while none does. */
  drift?: { values: Drifts | undefined; onChange: (drifts: Drifts | undefined) => void } | undefined
  /** Offers "None" in every colour picker. */
  onSetNone?: () => void
}

interface DriftProps {
  drift: ParamDrift | undefined
  onChange: (drift: ParamDrift | undefined) => void
  onCommit: () => void
}

function DriftToggle({ param: { key, label }, drift, onChange, onCommit }: DriftProps & Pick<ControlProps, 'param'>) {
  const toggle = () => {
    onChange(drift ? undefined : { amount: 0.1, period: 4 })
    onCommit()
  }
  return (
    <FieldButton
      name={`Drift ${label}`}
      testId={`drift-toggle-${key}`}
      title={drift ? 'Remove drift' : 'Drift this value over time'}
      isOn={!!drift}
      onClick={toggle}
    >
      <Waves />
    </FieldButton>
  )
}

/** How far the value swings, and how long each swing takes. */
function DriftEditor({ drift, onChange, onCommit }: DriftProps & { drift: ParamDrift }) {
  const shared = { clamps: true, onCommit }
  return (
    <Pair>
      <NumberField
        {...shared}
        label="Amount"
        min={0}
        max={1}
        step={0.01}
        decimals={2}
        value={drift.amount}
        onChange={(amount) => onChange({ ...drift, amount })}
      />
      <NumberField
        {...shared}
        label="Period"
        min={0.5}
        max={30}
        step={0.5}
        decimals={1}
        endAdornment="s"
        value={drift.period}
        onChange={(period) => onChange({ ...drift, period })}
      />
    </Pair>
  )
}

function DriftingControl({ param, drift: all, ...editor }: ControlProps & { drift: NonNullable<Props['drift']> }) {
  const drift = all.values?.[param.key]
  const write = (next: ParamDrift | undefined) => {
    const drifts = patched(all.values, { [param.key]: next })
    all.onChange(Object.keys(drifts).length ? drifts : undefined)
  }
  const own = { onChange: write, onCommit: editor.onCommit }
  return (
    <>
      <EffectParamControl {...{ param, ...editor }} action={<DriftToggle {...{ param, drift }} {...own} />} />
      {drift && <DriftEditor drift={drift} {...own} />}
    </>
  )
}

/** One control for each parameter; the advanced ones on request. */
export function ParamControls({ params, drift, ...editor }: Props) {
  const [showsAll, setShowsAll] = useState(false)
  const offered = params.filter((param) => isParamShown(param, editor.values))
  const advanced = offered.filter(({ tier }) => tier === 'advanced')
  const controlOf = (param: EffectParamDef) => (
    <Fragment key={param.key}>
      {drift && param.kind === 'slider' && param.tier === 'advanced' ? (
        <DriftingControl {...{ param, drift, ...editor }} />
      ) : (
        <EffectParamControl param={param} {...editor} />
      )}
    </Fragment>
  )
  return (
    <>
      {offered.filter((param) => !advanced.includes(param)).map(controlOf)}
      {advanced.length > 0 && (
        <Button size="small" onClick={() => setShowsAll(!showsAll)} sx={{ justifySelf: 'start' }}>
          {showsAll ? 'Simple' : 'All settings'}
        </Button>
      )}
      {showsAll && advanced.map(controlOf)}
    </>
  )
}
