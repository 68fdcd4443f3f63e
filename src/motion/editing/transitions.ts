import type { Layer } from '../../layers/layer.ts'
import type { StoredTransition } from '../../model/records.ts'
import type { ResolvedTextBuild } from '../resolved.ts'
import { resolveTextBuild } from '../resolveTextBuild.ts'
import { numberOr, resolveSlideTransition, type TransitionRecord } from '../resolveTransition.ts'
import { easingOptions, type TimingControl } from '../textBuildPresets.ts'
import { ambientPresetTable, findTransitionPreset } from '../transitionPresets.ts'
import { withKeys } from './buildParams.ts'
import { transitionLabel } from './labels.ts'
import { motionMessage } from './messages.ts'

type Params = Record<string, unknown>
/** A transition as the editors hand it on. */
export interface TransitionSpec {
  type: string
  durationMs: number
  params?: Params
}

export const maxOverlapMs = 5000
/** Of a leaving overlay: what the operator took off must be gone soon, however slowly it was designed to leave. */
export const overlayLeaveLimit = 3000

/** A name that this version doesn't know stays. */
export function toTransitionSpec(record: TransitionRecord): TransitionSpec {
  const { preset, durationMs } = resolveSlideTransition({ globalDefault: record })
  const { type = 'cut', params } = record
  return { type: type === 'push' ? preset : type, durationMs, ...(params && { params }) }
}
/** As the settings of a presentation keep it. */
export const toStoredTransition = ({ durationMs, ...spec }: TransitionSpec): StoredTransition => ({
  ...spec,
  duration: durationMs,
})

export function transitionParamDefs(name: string): TimingControl[] {
  const { durationMs, inEasing, continueMotion } = findTransitionPreset(name)
  if (!durationMs) return []
  const { scalePerSecond } = ambientPresetTable['forward-zoom']!
  const zoom: TimingControl = {
    key: 'ambientRatePerSec',
    label: 'Zooms on by',
    kind: 'slider',
    min: 0,
    max: 0.1,
    step: 0.001,
    suffix: '%/s',
    decimals: 1,
    default: scalePerSecond,
  }
  return [
    {
      key: 'durationMs',
      label: 'Duration',
      kind: 'slider',
      min: 50,
      max: 5000,
      step: 50,
      suffix: 's',
      decimals: 2,
      default: durationMs,
    },
    { key: 'easing', label: 'Feel', kind: 'select', options: easingOptions, default: inEasing },
    ...(continueMotion ? [zoom] : []),
  ]
}

/** Of a preset and its settings, the duration among them. */
export function transitionSpecOf(type: string, { durationMs, ...params }: Params): TransitionSpec {
  const usual = findTransitionPreset(type).durationMs
  return { type, durationMs: usual && numberOr(durationMs, usual), ...(Object.keys(params).length > 0 && { params }) }
}

export const overlapOf = (params: Params | undefined): number | undefined => numberOr(params?.['overlapMs'], undefined)
export const withOverlap = (params: Params | undefined, overlapMs: number | undefined): Params =>
  withKeys(params ?? {}, { overlapMs })

/** One of the places where a slide's transition may stand, the nearest first. */
export interface OverlapLevel {
  scope: 'slide' | 'presentation' | 'global'
  spec?: TransitionRecord | null | undefined
  /** Absent where the editor may not write. */
  commit?: (spec: TransitionSpec) => void
}
export type OverlapWriter = NonNullable<ReturnType<typeof pickOverlapWriter>>
const scopeLabels = {
  slide: 'this slide’s transition',
  presentation: 'the presentation’s transition',
  global: 'the global transition',
}

/** An overlap lives on a transition: on the slide's own where it has one, else on that of all slides. */
export function pickOverlapWriter(levels: readonly OverlapLevel[] = [], labels: Partial<typeof scopeLabels> = {}) {
  const writable = levels.filter(({ commit }) => commit)
  const own = levels[0]?.spec && levels[0].commit ? levels[0] : undefined
  const writer = own ?? writable.find(({ scope }) => scope === 'presentation') ?? writable[0]
  if (!writer) return undefined
  const { scope } = writer
  const spec = toTransitionSpec(
    levels.slice(levels.indexOf(writer)).find((level) => level.spec)?.spec ?? { type: 'cut' },
  )
  return {
    scope,
    spec,
    valueMs: overlapOf(spec.params),
    writes: `${labels[scope] ?? scopeLabels[scope]} (${transitionLabel(spec)})`,
    specWith: (overlapMs: number | undefined): TransitionSpec => ({
      ...spec,
      params: withOverlap(spec.params, overlapMs),
    }),
    commit: writer.commit!,
  }
}

const plainBlends = new Set([undefined, 'normal', 'source-over'])
/** Leaving text can be lifted above the next slide only from under layers that don't mix with it. */
export const staysApartFromText = (layer: Layer | undefined): boolean =>
  !!layer && layer.type !== 'adjustment' && plainBlends.has(layer.blendMode)
export const hasOutSide = (build: ResolvedTextBuild | undefined): boolean => (build?.out?.durationMs ?? 0) > 0

interface OverlapScene {
  preset: string
  /** Of the slide that leaves. */
  layers?: readonly Layer[] | undefined
  outgoingBuild?: ResolvedTextBuild | undefined
}

/** Why an overlap that is set won't be seen. */
export function overlapHint({ preset, layers = [], outgoingBuild }: OverlapScene): string | undefined {
  const { recede, label } = findTransitionPreset(preset)
  if (recede) return motionMessage('recede', { transition: label })
  const texts = layers.filter(({ type, visible }) => type === 'text' && visible)
  if (!texts.length) return undefined
  const leaving = texts.filter((text) =>
    hasOutSide(text.textBuild?.type ? resolveTextBuild({ variant: text }) : outgoingBuild),
  )
  if (!leaving.length) return motionMessage(outgoingBuild ? 'noOut' : 'noOutHere')
  const grouped = leaving.find(({ parentId }) => parentId)
  if (grouped) return motionMessage('grouped', { name: grouped.name })
  const stack = layers
    .filter(({ visible, parentId }) => visible && !parentId)
    .toSorted((one, other) => one.zIndex - other.zIndex)
  const top = stack.findLastIndex((layer) => leaving.includes(layer))
  return stack.slice(top + 1).every(staysApartFromText)
    ? undefined
    : motionMessage('blendAbove', { name: stack[top]!.name })
}
