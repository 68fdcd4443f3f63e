import { Fragment } from 'react'
import { createInkBleedSource, scaleInkBleed, type InkBleedSource } from '../../../layers/layerMasks.ts'
import { Caption, Disclosure, Pair } from '../../../ui/fields/fieldLayout.tsx'
import { NumberField } from '../../../ui/fields/NumberField.tsx'
import { PresetPicker } from '../../../ui/presets/PresetPicker.tsx'
import { createPresetStore } from '../../../ui/presets/presetStore.ts'
import { usePresets } from '../../../ui/presets/usePresets.ts'

/** Presets hold their lengths for letters of this size. */
const presetSizePx = 100
const builtIn = (name: string, changes: InkBleedSource) => ({
  id: `ink-${name}`,
  name,
  value: { ...createInkBleedSource(presetSizePx), ...changes },
})
const inkPresets = createPresetStore({
  storageKey: 'hesk-ink-bleed-presets',
  idPrefix: 'ink',
  builtIns: [
    builtIn('Ink on paper', {}),
    builtIn('Letterpress', { soften: 0.8, edgeAmt: 0.6, crust: 0.5, erode: 0.4, pool: 0.45, deboss: 0.6 }),
    builtIn('Rubber stamp', { edgeAmt: 2, crust: 1.6, erode: 4, erodeSize: 18, grain: 0.5, pool: 0.5, warp: 1.6 }),
    builtIn('Wet ink', { soften: 3, spread: 2, edgeAmt: 2.6, crust: 0.3, erode: 0, halo: 0.55, haloSize: 14 }),
    builtIn('Worn print', { spread: -0.6, crust: 2, erode: 6, grain: 0.7, pool: 0, misreg: 2 }),
  ],
})

/** Those whose label ends in "%" are stored as fractions. */
type Field = readonly [key: string, label: string, min: number, max: number]
const masters: Field[] = [
  ['amount', 'Amount %', 0, 300],
  ['roughness', 'Roughness %', 0, 300],
]
const groups: Record<string, Field[]> = {
  Edge: [
    ['soften', 'Soften', 0, 80],
    ['spread', 'Spread', -40, 40],
    ['edgeAmt', 'Wander', 0, 60],
    ['edgeSize', 'Wander Size', 2, 400],
    ['crust', 'Crust', 0, 40],
    ['crustSize', 'Crust Size', 1, 60],
  ],
  Plate: [
    ['warp', 'Warp', 0, 80],
    ['warpSize', 'Warp Size', 4, 600],
  ],
  Ink: [
    ['erode', 'Erosion', 0, 60],
    ['erodeSize', 'Erosion Size', 2, 400],
    ['grain', 'Grain %', 0, 100],
    ['grainSize', 'Grain Size', 1, 40],
    ['pool', 'Pooling %', 0, 100],
    ['poolW', 'Pooling Width', 1, 80],
  ],
  'Paper & Press': [
    ['halo', 'Wick %', 0, 100],
    ['haloSize', 'Wick Distance', 1, 200],
    ['deboss', 'Deboss %', 0, 100],
    ['misreg', 'Misregister', 0, 80],
    ['seed', 'Seed', 0, 999],
  ],
}

const isMaster = (key: string) => masters.some(([one]) => one === key)
/** However strongly it is applied. */
const isSameInk = (preset: InkBleedSource, source: InkBleedSource) =>
  Object.entries(preset).every(
    ([key, value]) => isMaster(key) || value === source[key] || Math.abs(Number(value) - Number(source[key])) < 1e-4,
  )

interface Props {
  source: InkBleedSource
  /** Of the letters, in pixels. */
  typeSize: number
  onChange: (patch: InkBleedSource) => void
  onCommit: () => void
}

export function InkBleedSettings({ source, typeSize, onChange, onCommit }: Props) {
  const { presets, addPreset, deletePreset } = usePresets(inkPresets)
  const forLetters = (value: InkBleedSource) => scaleInkBleed(value, typeSize / presetSizePx)
  const fieldOf = ([key, label, min, max]: Field) => {
    const times = label.endsWith('%') ? 100 : 1
    const value = Number(source[key] ?? (isMaster(key) ? 1 : 0)) * times
    return (
      <NumberField
        key={key}
        {...{ label, min, max, value, onCommit }}
        clamps
        decimals={times === 1 && key !== 'seed' ? 1 : 0}
        onChange={(typed) => onChange({ [key]: typed / times })}
      />
    )
  }
  return (
    <>
      <PresetPicker
        label="Preset"
        presets={presets}
        activeId={presets.findLast(({ value }) => isSameInk(forLetters(value), source))?.id}
        onApply={({ value }) => {
          onChange(forLetters(value))
          onCommit()
        }}
        onSave={(name) => addPreset(name, scaleInkBleed(source, presetSizePx / typeSize))}
        onDelete={deletePreset}
      />
      {masters.map(fieldOf)}
      <Disclosure title="Advanced" name="Toggle advanced ink bleed settings">
        {Object.entries(groups).map(([name, fields]) => (
          <Fragment key={name}>
            <Caption>{name}</Caption>
            <Pair>{fields.map(fieldOf)}</Pair>
          </Fragment>
        ))}
      </Disclosure>
    </>
  )
}
