import type { Swatch } from '../../fills/swatchRef.ts'
import { characteristicsToParams, type BuildParams } from '../buildCharacteristics.ts'
import type { EasingName } from '../easings.ts'
import type { TextBuildCharacteristics } from '../resolved.ts'
import { isPlayableTextBuild, textBuildParamsOf, type TextBuildRecord } from '../resolveTextBuild.ts'
import { textBuildPresetTable } from '../textBuildPresets.ts'
import {
  keptKeys,
  parkingPrefix,
  resolveBuild,
  rowOrderKey,
  toEditedBuild,
  toStoredBuild,
  type EditedBuild,
} from './buildParams.ts'
import { granularityLabels, inheritedLabel, textBuildLabel, type InheritanceNote } from './labels.ts'
import { motionMessage } from './messages.ts'

export interface LookValue {
  kind: 'build'
  /** A preset of the builds. */
  base: string
  params: BuildParams
}
/** A build with a name. Those that a person saves are swatches of the project. */
export interface Look {
  id: string
  name: string
  value: LookValue
}
export type LookRef = { kind: 'row'; name: string } | { kind: 'swatch'; id: string }

function look(
  slug: string,
  name: string,
  [base, durationMs, staggerMs, easing]: [base: string, durationMs: number, staggerMs: number, easing: EasingName],
  characteristics: TextBuildCharacteristics,
  more: BuildParams = {},
): Look {
  const params = { durationMs, staggerMs, easing, ...characteristicsToParams(characteristics), ...more }
  return { id: `look-${slug}`, name, value: { kind: 'build', base, params } }
}
const fade = (capMs?: number, easing?: EasingName) => ({ fade: { from: 0, capMs, easing } })
const move = (direction: string, distancePx: number) => ({ move: { direction, distancePx } })
const [block, line, word, char] = [
  { granularity: 'block' },
  { granularity: 'line' },
  { granularity: 'word' },
  { granularity: 'char' },
]

const builtInLooks: readonly Look[] = [
  look(
    'fade-through',
    'Fade In and Out',
    ['fade', 500, 0, 'easeOutCubic'],
    { ...block, ...fade() },
    {
      'out.durationMs': 400,
      'out.c.granularity': 'block',
      'out.c.alpha.from': 0,
    },
  ),
  look('typewriter', 'Typewriter · per char', ['cascade-char', 60, 45, 'linear'], {
    ...char,
    ...fade(undefined, 'step'),
  }),
  look('scale-bounce', 'Scale Bounce · per char', ['pop-word', 520, 35, 'easeOutBack'], {
    ...char,
    ...fade(160, 'easeOutCubic'),
    scale: { from: 0 },
  }),
  look('letter-spread', 'Letter Spread · per char', ['tracking-char', 900, 0, 'easeOutQuint'], {
    ...char,
    ...fade(500, 'easeOutCubic'),
    ...move('from-center', 14),
  }),
  look('slide-across', 'Slide Across · per word', ['rise-word', 520, 70, 'easeOutQuint'], {
    ...word,
    ...fade(300),
    ...move('left', 60),
  }),
  look('skewed-arrivals', 'Skewed Arrivals · per word', ['rise-word', 480, 80, 'easeOutCubic'], {
    ...word,
    ...fade(240),
    ...move('left', 36),
    skew: { fromDeg: -18 },
    pivot: 'bottom',
  }),
  look('scatter', 'Scatter · per char', ['cascade-char', 380, 26, 'easeOutCubic'], {
    ...char,
    ...fade(),
    ...move('up', 12),
    scale: { from: 0.9 },
    order: 'random',
    seed: 797,
  }),
  look('blur-in', 'Blur In · per word', ['rise-word', 650, 90, 'easeOutCubic'], {
    ...word,
    ...fade(450),
    blur: { fromPx: 18 },
  }),
  look('mask-rise-line', 'Mask Rise · per line', ['rise-line', 650, 140, 'easeOutQuint'], {
    ...line,
    mask: 'line',
    move: { direction: 'up', distanceEm: 1.35 },
    ...fade(140, 'easeOutCubic'),
  }),
  look('soft-focus', 'Soft Focus · per char', ['cascade-char', 520, 30, 'easeOutCubic'], {
    ...char,
    ...fade(320),
    ...move('up', 10),
    blur: { fromPx: 10 },
  }),
  look('swoosh-in', 'Swoosh In · per word', ['rise-word', 480, 60, 'easeOutQuint'], {
    ...word,
    ...fade(160),
    ...move('left', 260),
    motionBlur: { shutterDeg: 180, samples: 6 },
  }),
]

const refOf = (key: string): LookRef =>
  textBuildPresetTable.has(key) ? { kind: 'row', name: key } : { kind: 'swatch', id: `look-${key}` }
const category = (key: string, label: string, looks: string) => ({ key, label, refs: looks.split(' ').map(refOf) })
export const lookCategories = [
  category('gentle', 'Gentle', 'none fade fade-through rise-line rise-word blur-in soft-focus mask-rise-line'),
  category('lively', 'Lively', 'pop-word slide-across skewed-arrivals swoosh-in scale-bounce'),
  category('letters', 'Letters', 'cascade-char tracking-char typewriter letter-spread scatter'),
]

export const savedLooksOf = (swatches: Readonly<Record<string, Swatch>>): Look[] =>
  Object.values(swatches).flatMap(({ id, name, value }) => {
    const { kind, base, params = {} } = (value ?? {}) as Partial<LookValue>
    return kind === 'build' && typeof base === 'string' ? { id, name, value: { kind, base, params } } : []
  })
export const allLooksWith = (saved: readonly Look[]): Look[] => [...builtInLooks, ...saved]

export const lookRefKey = (ref: LookRef): string => (ref.kind === 'row' ? ref.name : ref.id)
const findLook = (id: string, looks: readonly Look[]) => looks.find((one) => one.id === id)
export const lookName = (ref: LookRef, looks: readonly Look[]): string =>
  ref.kind === 'row' ? textBuildLabel({ type: ref.name }) : (findLook(ref.id, looks)?.name ?? ref.id)

/** Nothing for one that this version can't play. */
export function resolveLook(ref: LookRef, looks: readonly Look[]): EditedBuild | undefined {
  const value = ref.kind === 'row' ? { base: ref.name, params: {} } : findLook(ref.id, looks)?.value
  return value && textBuildPresetTable.has(value.base)
    ? toEditedBuild({ type: value.base, params: value.params })
    : undefined
}

const isDelay = (key: string) => key === 'delayMs' || key === 'outDelayMs'
const isOfOut = (key: string) => key.startsWith('out.') || key.startsWith(`${parkingPrefix}out.`)
const hasOut = (params: BuildParams) => Object.keys(params).some(isOfOut)

/** When a box starts belongs to its slide, not to a Look. */
export const lookValueOf = (build: EditedBuild): LookValue => ({
  kind: 'build',
  base: build.type,
  params: keptKeys(toStoredBuild(build).params ?? {}, (key) => !isDelay(key)),
})

/** The box keeps its delays, and its way out unless the Look brings one. */
export function combineLook(chosen: EditedBuild, working: EditedBuild | undefined): EditedBuild {
  if (chosen.type === 'none' || !working) return chosen
  const kept = keptKeys(working.params, (key) => isDelay(key) || (isOfOut(key) && !hasOut(chosen.params)))
  return { type: chosen.type, params: { ...chosen.params, ...kept } }
}

export type LookMatch = { kind: 'look'; ref: LookRef; speed: number; granularityChanged: boolean } | { kind: 'custom' }

const isTime = (key: string) => /^(out\.)?(durationMs|staggerMs|staggerFitMs|c\.alpha\.capMs)$/.test(key)
/** Times are stored in whole milliseconds, and that of the duration sets the ratio for all. */
const isNear = (value: number, wanted: number) => Math.abs(value - wanted) <= 1 + wanted * 0.01
const comparable = (type: string, params: BuildParams) =>
  keptKeys(
    textBuildParamsOf(resolveBuild({ type, params })),
    (key) =>
      !isDelay(key) && !key.startsWith(parkingPrefix) && !key.endsWith(rowOrderKey) && key !== 'out.c.granularity',
  )

function compare(whole: BuildParams, candidate: BuildParams) {
  const addsOut = hasOut(whole) && !hasOut(candidate)
  const build = addsOut ? keptKeys(whole, (key) => !isOfOut(key)) : whole
  const ratio = Number(build['durationMs']) / Number(candidate['durationMs'])
  if (!(ratio >= 0.25 && ratio <= 4)) return null
  const agrees = (key: string) => {
    const [own, wanted] = [build[key], candidate[key]]
    if (isTime(key) && typeof own === 'number' && typeof wanted === 'number') return isNear(own, wanted * ratio)
    return own === wanted || key === 'c.granularity'
  }
  if (!Object.keys({ ...build, ...candidate }).every(agrees)) return null
  const granularityChanged = build['c.granularity'] !== candidate['c.granularity']
  const score = Math.abs(Math.log(ratio)) + (granularityChanged ? 10 : 0) + (addsOut ? 5 : 0)
  return { speed: 1 / ratio, granularityChanged, score }
}

/** The Look that a build is, perhaps faster, slower, in other pieces or with a way out of its own. */
export function classifyAsLook(type: string, params: BuildParams, looks: readonly Look[]): LookMatch {
  if (!isPlayableTextBuild(resolveBuild({ type, params }))) return { kind: 'custom' }
  const build = comparable(type, params)
  const candidates: [LookRef, BuildParams][] = [
    [{ kind: 'row', name: type }, {}],
    ...looks
      .filter(({ value }) => value.base === type)
      .map(({ id, value }): [LookRef, BuildParams] => [{ kind: 'swatch', id }, value.params]),
  ]
  const [best] = candidates
    .flatMap(([ref, own]) => {
      const match = compare(build, comparable(type, own))
      return match ? { ...match, ref } : []
    })
    .toSorted((one, other) => one.score - other.score)
  return best
    ? { kind: 'look', ref: best.ref, speed: best.speed, granularityChanged: best.granularityChanged }
    : { kind: 'custom' }
}

export function currentLookOf(build: EditedBuild | undefined, looks: readonly Look[]): LookRef | undefined {
  if (build?.type === 'none') return { kind: 'row', name: 'none' }
  const match = build && classifyAsLook(build.type, build.params, looks)
  return match?.kind === 'look' ? match.ref : undefined
}

interface Described {
  value: TextBuildRecord | null | undefined
  allLooks: readonly Look[]
  /** The one that was last picked while the editor is open. */
  picked?: LookRef | undefined
  inherit?: InheritanceNote | undefined
}

export function describeTextBuild({ value, allLooks, picked, inherit }: Described): string {
  if (!value) return inherit ? inheritedLabel(inherit) : 'None'
  const build = toEditedBuild(value)
  if (!build || build.type === 'none') return 'None'
  if (!textBuildPresetTable.has(build.type)) return build.type
  const match = classifyAsLook(build.type, build.params, allLooks)
  if (match.kind === 'custom')
    return motionMessage(picked?.kind === 'swatch' ? 'custom' : 'customFrom', { look: textBuildLabel(build) })
  const { ref, speed, granularityChanged } = match
  const values = {
    look: lookName(ref, allLooks),
    speed,
    granularity: granularityLabels[resolveBuild(build).granularity],
  }
  const isAtSpeed = Math.abs(speed - 1) > 0.02
  if (granularityChanged) return motionMessage(isAtSpeed ? 'lookAtSpeedByGranularity' : 'lookByGranularity', values)
  return isAtSpeed ? motionMessage('lookAtSpeed', values) : values.look
}
