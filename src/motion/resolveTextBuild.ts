import { characteristicsToParams, paramsToCharacteristics, type BuildParams } from './buildCharacteristics.ts'
import { isEasingName } from './easings.ts'
import type { ResolvedTextBuild, TextBuildCharacteristics, TextBuildRequest } from './resolved.ts'
import { numberOr } from './resolveTransition.ts'
import { textBuildPresetTable, type TextBuildPreset } from './textBuildPresets.ts'

/** As layers, slides, presentations and the console store it; `duration` is the older name. */
export interface TextBuildRecord {
  type?: string
  durationMs?: number
  duration?: unknown
  params?: BuildParams
}
interface TextBuildSources {
  variant?: { textBuild?: TextBuildRecord | null } | null
  presentationDefault?: TextBuildRecord | null
  globalDefault?: TextBuildRecord | null
}

const noTextBuild: ResolvedTextBuild = Object.freeze({
  preset: 'none',
  known: true,
  durationMs: 0,
  staggerMs: 0,
  granularity: 'block',
  easing: 'linear',
  holdMs: 0,
  outDurationMs: 0,
  riseEm: 0,
  masked: false,
  params: {},
  characteristics: { granularity: 'block' },
})

export const isPlayableTextBuild = (build: ResolvedTextBuild | null | undefined): build is ResolvedTextBuild =>
  !!build && build.known && build.preset !== 'none'

const atLeastZero = (...values: unknown[]) =>
  Math.max(0, values.map((value) => numberOr(value, undefined)).find((value) => value !== undefined) ?? 0)

/** A random order must be the same on every screen, and the same again when the slide comes back. */
function seedOf(name: string): number {
  let seed = 2_166_136_261
  for (const character of name) seed = Math.imul(seed ^ character.codePointAt(0)!, 16_777_619)
  return seed >>> 0
}

function resolveCharacteristics(preset: TextBuildPreset, params: BuildParams) {
  const chosen = paramsToCharacteristics(params) ?? preset.characteristics
  const riseEm = atLeastZero(params['riseEm'], chosen.move?.distanceEm)
  const isRandom = chosen.order === 'random' && chosen.seed === undefined
  const isInEm = chosen.move && (chosen.move.distanceEm !== undefined || numberOr(params['riseEm'], null) !== null)
  const characteristics: TextBuildCharacteristics = {
    ...chosen,
    ...(isInEm && { move: { direction: chosen.move!.direction, distanceEm: riseEm } }),
    ...(isRandom && { seed: seedOf(preset.name) }),
  }
  return { characteristics, riseEm }
}

type OutBuild = NonNullable<ResolvedTextBuild['out']>

/** A way out of its own, when the record says what moves on it. */
export function resolveOutBuild(
  params: BuildParams,
  inBuild: Pick<ResolvedTextBuild, 'durationMs' | 'staggerMs' | 'staggerFitMs' | 'granularity'>,
): OutBuild | undefined {
  const own = Object.fromEntries(
    Object.entries(params)
      .filter(([key]) => key.startsWith('out.'))
      .map(([key, value]) => [key.slice(4), value]),
  )
  if (!Object.keys(own).some((key) => key.startsWith('c.') && key !== 'c.granularity')) return undefined
  const characteristics = paramsToCharacteristics({ ...own, 'c.granularity': inBuild.granularity })
  if (!characteristics) return undefined
  const durationMs = numberOr(own['durationMs'], 0)
  const ownStagger = numberOr(own['staggerMs'], undefined)
  const fit = numberOr(own['staggerFitMs'], ownStagger === undefined ? inBuild.staggerFitMs : undefined)
  return {
    durationMs: durationMs > 0 ? durationMs : inBuild.durationMs,
    staggerMs: atLeastZero(ownStagger, inBuild.staggerMs),
    ...(fit !== undefined && fit >= 0 && { staggerFitMs: fit }),
    characteristics,
  }
}

/** The first that is set: the text's or slide's own, the presentation's, the console's. */
export function resolveTextBuild(sources: TextBuildSources): ResolvedTextBuild {
  const stored = sources.variant?.textBuild ?? sources.presentationDefault ?? sources.globalDefault
  if (!stored?.type || stored.type === 'none') return noTextBuild
  const { type, params = {} } = stored
  const preset = textBuildPresetTable.get(type)
  if (!preset) return { ...noTextBuild, preset: type, known: false, params }
  const chosen = numberOr(stored.durationMs ?? stored.duration ?? params['durationMs'], 0)
  const fit = numberOr(params['staggerFitMs'], -1)
  const { characteristics, riseEm } = resolveCharacteristics(preset, params)
  const [delayMs, outDelayMs] = [atLeastZero(params['delayMs']), atLeastZero(params['outDelayMs'])]
  const timing = {
    durationMs: chosen > 0 ? chosen : preset.durationMs,
    staggerMs: atLeastZero(params['staggerMs'], preset.staggerMs),
    ...(fit >= 0 && { staggerFitMs: fit }),
    granularity: characteristics.granularity,
  }
  const out = resolveOutBuild(params, timing)
  return {
    ...timing,
    preset: preset.name,
    known: true,
    easing: isEasingName(params['easing']) ? params['easing'] : preset.easing,
    holdMs: atLeastZero(params['holdMs'], preset.holdMs),
    outDurationMs: atLeastZero(params['outDurationMs'], preset.outDurationMs),
    riseEm,
    masked: characteristics.mask !== undefined,
    params,
    characteristics,
    ...(delayMs > 0 && { delayMs }),
    ...(outDelayMs > 0 && { outDelayMs }),
    ...(out && { out }),
  }
}

const isRewritten = (key: string) =>
  /^(out\.)?(c\.|durationMs$|staggerMs$|staggerFitMs$)/.test(key) ||
  ['easing', 'holdMs', 'outDurationMs', 'riseEm', 'delayMs', 'outDelayMs'].includes(key)

/** The flat record with everything in it that the build plays, so that two equal builds read alike. */
export function textBuildParamsOf(build: ResolvedTextBuild): BuildParams {
  const { durationMs, staggerMs, staggerFitMs, easing, holdMs, outDurationMs, delayMs, outDelayMs, out } = build
  if (!build.known || build.preset === 'none') return build.params
  const outParams: BuildParams = out
    ? {
        durationMs: out.durationMs,
        staggerMs: out.staggerMs,
        ...(out.staggerFitMs !== undefined && { staggerFitMs: out.staggerFitMs }),
        ...characteristicsToParams(out.characteristics),
      }
    : {}
  return {
    ...Object.fromEntries(Object.entries(build.params).filter(([key]) => !isRewritten(key))),
    durationMs,
    staggerMs,
    ...(staggerFitMs !== undefined && { staggerFitMs }),
    easing,
    ...(outDurationMs > 0 && { holdMs, outDurationMs }),
    ...characteristicsToParams(build.characteristics),
    ...(delayMs && { delayMs }),
    ...(outDelayMs && { outDelayMs }),
    ...Object.fromEntries(Object.entries(outParams).map(([key, value]) => [`out.${key}`, value])),
  }
}

const movesSideways = (characteristics: TextBuildCharacteristics | undefined) =>
  ['left', 'right'].includes(characteristics?.move?.direction ?? '')

/** What the engine must know of a build before it lays text out; null when nothing moves. */
export function textBuildRequestFor(build: ResolvedTextBuild | null | undefined): TextBuildRequest | null {
  if (!isPlayableTextBuild(build)) return null
  const { characteristics, masked, granularity, out } = build
  const mask = characteristics.mask ?? (masked ? 'line' : undefined)
  const blurPx = Math.max(characteristics.blur?.fromPx ?? 0, out?.characteristics.blur?.fromPx ?? 0)
  return {
    granularity,
    ...(mask && { mask }),
    ...(masked && (movesSideways(characteristics) || movesSideways(out?.characteristics)) && { maskX: true }),
    ...(characteristics.pivot && { pivot: characteristics.pivot }),
    ...(blurPx > 0 && { blurPx }),
    ...((characteristics.motionBlur || out?.characteristics.motionBlur) && { motionBlur: true }),
  }
}
