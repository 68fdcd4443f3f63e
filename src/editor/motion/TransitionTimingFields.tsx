import { numberOr } from '../../motion/resolveTransition.ts'
import type { TimingControl } from '../../motion/textBuildPresets.ts'
import { ResettableNumberField } from '../../ui/fields/ResettableNumberField.tsx'
import { SelectField } from '../../ui/fields/SelectField.tsx'

interface Props {
  controls: readonly TimingControl[]
  values: Readonly<Record<string, unknown>>
  onChange: (key: string, value: number | string, commit: boolean) => void
}

/** What one stored unit is as it is shown. */
const shownTimes: Record<string, number> = { s: 1 / 1000, '%/s': 100 }
const tidy = (value: number) => Number(value.toPrecision(10))

function TimingField({ control, values, onChange }: Omit<Props, 'controls'> & { control: TimingControl }) {
  const { key, label } = control
  if (control.kind === 'select') {
    const value = typeof values[key] === 'string' ? values[key] : control.default
    const options = control.options.map((option) => [option.value, option.label] as const)
    return <SelectField<string> {...{ label, value, options }} onChange={(chosen) => onChange(key, chosen, true)} />
  }
  const times = shownTimes[control.suffix] ?? 1
  const shown = (stored: number) => tidy(stored * times)
  const write = (commit: boolean) => (typed: number) => onChange(key, tidy(typed / times), commit)
  return (
    <ResettableNumberField
      label={label}
      suffix={control.suffix}
      decimals={control.decimals}
      value={shown(numberOr(values[key], control.default))}
      defaultValue={shown(control.default)}
      min={shown(control.min)}
      max={shown(control.max)}
      step={shown(control.step)}
      onChange={write(false)}
      onChangeCommitted={write(true)}
    />
  )
}

/** The timing of a transition or of one side of a build. */
export const TransitionTimingFields = ({ controls, ...field }: Props) =>
  controls.map((control) => <TimingField key={control.key} control={control} {...field} />)
