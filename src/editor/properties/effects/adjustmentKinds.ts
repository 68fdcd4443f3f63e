import { createFill } from '../../../fills/createFill.ts'
import { getEffectParamDefs } from '../../../fills/effectCatalog.ts'
import { pixels, type EffectParamDef } from '../../../fills/effectParams.ts'
import type { Adjustment, AdjustmentId } from '../../../layers/adjustments.ts'

const groups = ['Color', 'Blur', 'Stylize'] as const

interface AdjustmentKind {
  label: string
  hint: string
  group: (typeof groups)[number]
  params: readonly EffectParamDef[]
  /** What it begins with beside the defaults of its controls. */
  start?: () => Adjustment | undefined
}

const paramsOf = (...types: string[]) =>
  types.flatMap((type) => getEffectParamDefs(type) ?? []).filter(({ key }) => key !== 'animated')

export const adjustmentKinds: Record<AdjustmentId, AdjustmentKind> = {
  colorAdjust: {
    label: 'Color Adjustment',
    hint: 'Brightness, contrast, hue, saturation',
    group: 'Color',
    params: paramsOf('brightness-contrast', 'hue-saturation'),
  },
  levels: {
    label: 'Levels',
    hint: 'Set black, white and midtones',
    group: 'Color',
    params: [],
    start: () => createFill('levels').levels,
  },
  curves: {
    label: 'Curves',
    hint: 'Reshape the tones',
    group: 'Color',
    params: [],
    start: () => createFill('curves').curves,
  },
  threshold: { label: 'Threshold', hint: 'Pure black and white', group: 'Color', params: paramsOf('threshold') },
  gradientMap: {
    label: 'Gradient Map',
    hint: 'Recolor from dark to light',
    group: 'Color',
    params: [],
    start: () => createFill('gradient-map').gradientMap,
  },
  gaussianBlur: {
    label: 'Gaussian Blur',
    hint: 'Soften evenly',
    group: 'Blur',
    params: [pixels('amount', 'Amount', 5)],
  },
  motionBlur: { label: 'Motion Blur', hint: 'Streak in one direction', group: 'Blur', params: paramsOf('motion-blur') },
  radialBlur: { label: 'Radial Blur', hint: 'Spin around a point', group: 'Blur', params: paramsOf('radial-blur') },
  sharpen: { label: 'Sharpen', hint: 'Crisper edges', group: 'Blur', params: paramsOf('sharpen') },
  noise: { label: 'Noise', hint: 'Film grain', group: 'Stylize', params: paramsOf('noise') },
  pixelate: { label: 'Pixelate', hint: 'Large square pixels', group: 'Stylize', params: paramsOf('pixelate') },
  vignette: { label: 'Vignette', hint: 'Darken the edges', group: 'Stylize', params: paramsOf('vignette') },
}

/** Takes up the strengths of an earlier use; a stored 0 counts as none. */
export function startAdjustment(id: AdjustmentId, earlier: Adjustment = {}): Adjustment {
  const { params, start } = adjustmentKinds[id]
  const values = params.map(({ key, default: initial }) => {
    const isKept = typeof earlier[key] === 'number' && earlier[key] !== 0 && !key.startsWith('center')
    return [key, isKept ? earlier[key] : initial]
  })
  return { enabled: true, ...start?.(), ...Object.fromEntries(values) }
}

/** Those whose label or hint holds the query, by group. */
export function findAdjustments(offered: readonly AdjustmentId[], query: string) {
  const wanted = query.trim().toLowerCase()
  const matches = ({ label, hint }: AdjustmentKind) => [label, hint].some((text) => text.toLowerCase().includes(wanted))
  const found = offered.filter((id) => matches(adjustmentKinds[id]))
  return groups
    .map((group) => ({ group, ids: found.filter((id) => adjustmentKinds[id].group === group) }))
    .filter(({ ids }) => ids.length > 0)
}
