import Divider from '@mui/material/Divider'
import type { ComponentType } from 'react'
import { REPEATER_DEFAULTS } from '../../../fills/createFill.ts'
import { getEffectEntry, mergeEffectParams, type EffectCatalogEntry } from '../../../fills/effectCatalog.ts'
import { angle, choice, signed, slider, toggle, type EffectParamDef } from '../../../fills/effectParams.ts'
import { findActiveEffectPreset, getEffectPresets } from '../../../fills/effectPresets.ts'
import type { Fill, ParamMap, RepeaterSettings } from '../../../fills/fill.ts'
import { isRecord } from '../../../model/equality.ts'
import { Hint } from '../../../ui/fields/fieldLayout.tsx'
import { SegmentedControl, segmentsOf } from '../../../ui/fields/SegmentedControl.tsx'
import { InspectorCheckbox } from '../../../ui/fields/InspectorCheckbox.tsx'
import { PresetButtons } from '../../../ui/presets/PresetButtons.tsx'
import { patched } from '../../properties/effects/editedLayer.ts'
import { colorRefKey, ParamControls } from '../../properties/effects/ParamControls.tsx'
import {
  CurvesEditor,
  GradientMapEditor,
  LevelsEditor,
  type ToneEditorProps,
} from '../../properties/effects/toneEditors.tsx'
import type { FillEditorProps } from './fillStack.ts'

type Values = Record<string, unknown>

/** As the controls read them: each colour as text, with the swatch that it follows beside it. */
export function effectValues(fill: Fill, { type, record }: EffectCatalogEntry): Values {
  const stored = Object.entries(mergeEffectParams(type, fill.effect?.params)).flatMap(
    ([key, value]): [string, unknown][] =>
      isRecord(value) && 'color' in value
        ? [
            [key, value['color']],
            [colorRefKey(key), value['colorRef']],
          ]
        : [[key, value]],
  )
  return { ...Object.fromEntries(stored), ...(record && (fill[record] as Values | undefined)) }
}

/** Some filters still read the older record of their effect, so both are written. */
export function withEffectValues(fill: Fill, entry: EffectCatalogEntry, patch: Values): Partial<Fill> {
  const values = patched(effectValues(fill, entry), patch)
  const bound = entry.params
    .filter(({ kind, key }) => kind === 'color' && values[colorRefKey(key)])
    .flatMap(({ key }): [string, unknown][] => [
      [key, { color: values[key], colorRef: values[colorRefKey(key)] }],
      [colorRefKey(key), undefined],
    ])
  const params = patched(values, Object.fromEntries(bound)) as ParamMap
  return { effect: { ...fill.effect, type: entry.type, params }, ...(entry.record && { [entry.record]: values }) }
}

const toneEditors: Record<string, ComponentType<ToneEditorProps>> = {
  levels: LevelsEditor,
  curves: CurvesEditor,
  'gradient-map': GradientMapEditor,
}
const paramsOf = ({ type, params }: EffectCatalogEntry) =>
  type === 'hue-saturation' && !params.some(({ key }) => key === 'vibrance')
    ? params.toSpliced(2, 0, signed('vibrance', 'Vibrance'))
    : params

function ToneRow({
  Editor,
  entry: { record },
  fill,
  layer,
  onUpdate,
  onCommit,
}: FillEditorProps & { Editor: ComponentType<ToneEditorProps>; entry: EffectCatalogEntry }) {
  const valuesOf = (now: Fill) => (now[record!] ?? {}) as Values
  const write = (patch: Values) => onUpdate((now) => ({ [record!]: patched(valuesOf(now), patch) }))
  return <Editor layerId={layer?.id} values={valuesOf(fill)} onChange={write} onCommit={onCommit} />
}

/** Drawn from what the catalogue says of an effect, so that a new one needs no editor. */
export function EffectParamsEditor(props: FillEditorProps) {
  const { fill, onUpdate, onCommit } = props
  const entry = getEffectEntry(fill.type)
  const Editor = toneEditors[fill.type]
  if (!entry) return null
  if (Editor) return <ToneRow {...{ ...props, Editor, entry }} />
  const values = effectValues(fill, entry)
  const write = (patch: Values, commit = false) => onUpdate((now) => withEffectValues(now, entry, patch), commit)
  const withDrift = (now: Fill, drift: unknown) => ({
    effect: patched(withEffectValues(now, entry, {}).effect, { drift }),
  })
  const applyPreset = ({ params }: { params: ParamMap }) => {
    const unbound = Object.fromEntries(Object.keys(params).map((key) => [colorRefKey(key), undefined]))
    onUpdate(
      (now) => withDrift({ ...now, ...withEffectValues(now, entry, { ...unbound, ...params }) }, undefined),
      true,
    )
  }
  const presets = getEffectPresets(fill.type)
  const activeName = findActiveEffectPreset(fill.type, values as ParamMap)?.name
  // The filters of older records know no time.
  const drift = entry.record
    ? undefined
    : { values: fill.effect?.drift, onChange: (next: unknown) => onUpdate((now) => withDrift(now, next)) }
  return (
    <>
      {!entry.params.length && <Hint>Toggle visibility to enable/disable.</Hint>}
      <PresetButtons presets={presets} active={presets.find(({ name }) => name === activeName)} onApply={applyPreset} />
      <ParamControls {...{ values, drift, onCommit }} params={paramsOf(entry)} onChange={write} />
      {fill.type === 'blur' && (
        <InspectorCheckbox
          label="Repeat edge pixels"
          checked={values['edgeMode'] === 'repeat'}
          onChange={(isOn) => write({ edgeMode: isOn ? 'repeat' : 'none' }, true)}
        />
      )}
    </>
  )
}

const share = (key: string, label: string, range: [number, number], initial: number) => ({
  ...slider(key, label, range, initial, '%'),
  shownTimes: 100,
})
const spacings = (min: number) =>
  ['X', 'Y'].map((axis) => slider(`spacing.${axis.toLowerCase()}`, `Spacing ${axis}`, [min, 300], 120, '%'))
const count = slider('count', 'Count', [1, 48], 6)
const layoutParams = ({ layout, rings }: RepeaterSettings): EffectParamDef[] => {
  if (layout === 'linear') return [count, ...spacings(-300)]
  if (layout !== 'radial')
    return [slider('columns', 'Columns', [1, 12], 3), slider('rows', 'Rows', [1, 12], 3), ...spacings(0)]
  return [
    count,
    slider('rings', 'Rings', [1, 8], 1),
    slider('radius', 'Radius', [0, 400], 150, '%'),
    ...(rings > 1 ? [slider('radiusStep', 'Ring Step', [0, 200], 0, '%')] : []),
    angle('startAngle', 'Start', 0),
    slider('sweep', 'Sweep', [0, 360], 360, '°'),
    toggle('orientToCenter', 'Orient to center', false),
  ]
}
const copyParams: Record<string, EffectParamDef[]> = {
  ramps: [
    share('step.scale', 'Scale ramp', [-50, 50], 0),
    slider('step.rotation', 'Spin ramp', [-90, 90], 0, '°'),
    share('opacity.start', 'Fade start', [0, 100], 1),
    share('opacity.end', 'Fade end', [0, 100], 1),
  ],
  jitter: [
    slider('jitter.position', 'Jitter pos', [0, 100], 0, '%'),
    share('jitter.scale', 'Jitter scale', [0, 100], 0),
    slider('jitter.rotation', 'Jitter spin', [0, 180], 0, '°'),
    slider('seed', 'Seed', [1, 999], 1),
  ],
  stacking: [
    toggle('clipToSource', 'Clip to shape', false),
    choice('composite', 'Copies', { below: 'Below', above: 'Above' }),
  ],
}
const layouts = segmentsOf({ grid: 'Grid', linear: 'Linear', radial: 'Radial' })
const wholeKeys = ['columns', 'rows', 'count', 'rings', 'seed']

/** With the fields of inner records as "record.field". */
const flattened = (record: object = {}): Values =>
  Object.fromEntries(
    Object.entries(record).flatMap(([key, value]) =>
      isRecord(value) ? Object.entries(value).map(([inner, own]) => [`${key}.${inner}`, own]) : [[key, value]],
    ),
  )
export function repeaterWith(stored: Partial<RepeaterSettings> | undefined, patch: Values = {}): RepeaterSettings {
  const record: Values = {}
  for (const [path, value] of Object.entries({ ...flattened(REPEATER_DEFAULTS), ...flattened(stored), ...patch })) {
    const [key, inner] = path.split('.') as [string, string?]
    if (inner) record[key] = { ...(record[key] as object | undefined), [inner]: value }
    else record[key] = wholeKeys.includes(key) ? Math.round(Number(value)) : value
  }
  return record as unknown as RepeaterSettings
}

export function RepeaterControls({ fill, onUpdate, onCommit }: FillEditorProps) {
  const repeater = repeaterWith(fill.repeater)
  const write = (patch: Values, commit = false) =>
    onUpdate((now) => ({ repeater: repeaterWith(now.repeater, patch) }), commit)
  const editor = { values: flattened(repeater), onChange: write, onCommit }
  return (
    <>
      <SegmentedControl
        label="Layout"
        value={repeater.layout}
        options={layouts}
        onChange={(layout) => write({ layout }, true)}
      />
      <ParamControls params={layoutParams(repeater)} {...editor} />
      {Object.entries(copyParams).flatMap(([name, params]) => [
        <Divider key={`${name} line`} />,
        <ParamControls key={name} params={params} {...editor} />,
      ])}
    </>
  )
}
