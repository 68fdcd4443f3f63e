import { useFonts } from '../../../services/fonts/useFonts.ts'
import { getAvailableWeights } from '../../../services/fonts/webFonts.ts'
import { SelectField } from '../../../ui/fields/SelectField.tsx'

/** The weight that a family has for the one that is wanted: itself, else the usual one, else its first. */
export function offeredWeight(family: string, wanted: number | string | undefined): number {
  const weights = getAvailableWeights(family).map(({ value }) => value)
  return [wanted === 'bold' ? 700 : Number(wanted), 400].find((weight) => weights.includes(weight)) ?? weights[0]!
}

interface Props {
  label: string
  family: string
  weight: number | string | undefined
  onChange: (weight: number) => void
}

export function WeightField({ label, family, weight, onChange }: Props) {
  // More weights become known as the lists of fonts arrive.
  useFonts()
  const options = getAvailableWeights(family).map(({ value, label: name }) => [value, name] as const)
  return <SelectField label={label} value={offeredWeight(family, weight)} options={options} onChange={onChange} />
}
