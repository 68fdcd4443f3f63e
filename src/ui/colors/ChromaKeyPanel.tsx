import { LabeledSlider } from '../fields/LabeledSlider.tsx'
import { InspectorCheckbox } from '../fields/InspectorCheckbox.tsx'
import { ColorRow } from './ColorRow.tsx'

/** The strengths run from 0 to 1. */
export type ChromaKey = { color: string; threshold: number; spill: number; edge: number }

const defaultKey: ChromaKey = { color: '#00ff00', threshold: 0.4, spill: 0.5, edge: 0.1 }
const strengths = [
  ['threshold', 'Threshold'],
  ['spill', 'Spill'],
  ['edge', 'Edge'],
] as const

interface Props {
  value: Partial<ChromaKey> | undefined
  /** The whole record; nothing when the key is switched off. */
  onChange: (key: ChromaKey | undefined) => void
  onCommit: () => void
}

/** Which colour of a clip or a camera is made see-through. */
export function ChromaKeyPanel({ value, onChange, onCommit }: Props) {
  const key = { ...defaultKey, ...value }
  const toggle = (isOn: boolean) => {
    onChange(isOn ? { ...defaultKey } : undefined)
    onCommit()
  }
  return (
    <>
      <InspectorCheckbox
        label={value ? 'Removing key color' : 'Off'}
        name="Chroma key"
        checked={!!value}
        onChange={toggle}
      />
      {value && (
        <ColorRow
          label="Key color"
          hasEyedropper
          color={key.color}
          onChange={(color) => onChange({ ...key, color })}
          onChangeComplete={onCommit}
        />
      )}
      {value &&
        strengths.map(([field, label]) => (
          <LabeledSlider
            key={field}
            {...{ label, onCommit }}
            min={0}
            max={1}
            step={0.01}
            value={key[field]}
            defaultValue={defaultKey[field]}
            onChange={(strength) => onChange({ ...key, [field]: strength })}
          />
        ))}
    </>
  )
}
