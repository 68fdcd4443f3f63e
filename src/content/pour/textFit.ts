import type { Layer } from '../../layers/layer.ts'
import { roleCategoryOf, type TextKind } from './roles.ts'
import { measureInSlot, slotCapacity, usableBox, type Measurer, type TextSlot } from './textSlots.ts'

export const textFitTuning = {
  /** Share of a box's height up to which a slide is filled. */
  packThreshold: 0.88,
  /** Down to this share of its size, and up to this excess of length, a text shrinks rather than splits. */
  shrinkShare: 0.85,
  shrinkExcess: 0.08,
}
type Limits = [points: number, shareOfHeight: number, maxLines: number]
const [large, running, small]: [Limits, Limits, Limits] = [
  [40, 0.045, 3],
  [28, 0.025, 6],
  [24, 0.022, 2],
]
const limits: Partial<Record<string, Limits>> = {
  title: large,
  subtitle: large,
  reference: small,
  attribution: small,
  lowerThird: small,
}
/** The smallest size that is still read from the back of a room. */
export function legibilityFloor(kind: TextKind, canvasHeight: number): number {
  const [points, share] = limits[kind] ?? running
  return Math.max(points, Number.isFinite(canvasHeight) ? share * canvasHeight : 0)
}
export const maxLinesForKind = (kind: TextKind): number => (limits[kind] ?? running)[2]
export const snapToHalfPoint = (value: number): number => Math.round(value * 2) / 2

export function textFitsBox(
  text: string,
  slot: TextSlot,
  size: number,
  measure: Measurer,
  maxLines = Infinity,
): boolean {
  if (!text) return true
  const { w, h } = usableBox(slot)
  const { inkWidth, inkHeight, lines } = measureInSlot(text, slot, measure, size)
  const isWithin = (ink: number, room: number) => snapToHalfPoint(ink) <= snapToHalfPoint(room)
  return lines <= maxLines && isWithin(inkHeight, h) && isWithin(inkWidth, w)
}

/** The largest whole number in a range that passes a test which all below it pass too; `lowest - 1` when none does. */
export function largestPassing(lowest: number, highest: number, passes: (value: number) => boolean): number {
  let [low, high] = [lowest, highest]
  while (low <= high) {
    const middle = Math.ceil((low + high) / 2)
    if (passes(middle)) low = middle + 1
    else high = middle - 1
  }
  return high
}

/** In steps of half a point; null when the text doesn't fit at the smallest size either. */
export function autofitFontSize(
  text: string,
  slot: TextSlot,
  measure: Measurer,
  { min, max, maxLines }: { min: number; max: number; maxLines?: number },
): number | null {
  const fits = (halves: number) => textFitsBox(text, slot, halves / 2, measure, maxLines)
  const [low, high] = [Math.round(Math.min(min, max) * 2), Math.round(max * 2)]
  if (fits(high)) return high / 2
  return fits(low) ? largestPassing(low + 1, high - 1, fits) / 2 : null
}
export function largestFittingFontSize(text: string, slot: TextSlot, measure: Measurer, lowest: number): number {
  if (!text) return slot.fontSize
  const min = Math.min(lowest, slot.fontSize)
  return autofitFontSize(text, slot, measure, { min, max: slot.fontSize }) ?? snapToHalfPoint(min)
}

/** One factor for all boxes of a flow, so that they shrink alike. */
export function sharedSlotScale(
  slots: readonly TextSlot[],
  texts: Readonly<Record<string, string>>,
  measure: Measurer,
): number {
  const filled = slots.filter(({ slotKey }) => texts[slotKey])
  const ratios = filled.map((slot) => largestFittingFontSize(texts[slot.slotKey]!, slot, measure, 0.5) / slot.fontSize)
  const lead = filled[0]
  return lead ? snapToHalfPoint(lead.fontSize * Math.min(1, ...ratios)) / lead.fontSize : 1
}

/** What becomes of the words that are left for the last box of a flow. */
export function decideLastBoxOverflow(input: {
  residualText: string
  lastBox: TextSlot
  flow: { overflow: string }
  canvasHeight: number
  measure: Measurer
}): 'shrink' | 'truncate' | 'split' {
  const { residualText, lastBox, flow, measure } = input
  if (flow.overflow === 'truncate') return 'truncate'
  const best = largestFittingFontSize(residualText, lastBox, measure, 1)
  // A box that was designed smaller than the floor is no reason to cut words that fit it.
  const floor = Math.min(legibilityFloor(roleCategoryOf(lastBox.role), input.canvasHeight), lastBox.fontSize)
  const isLegible = best >= snapToHalfPoint(floor)
  if (flow.overflow === 'shrink') return isLegible ? 'shrink' : 'truncate'
  if (!isLegible) return 'split'
  if (best >= snapToHalfPoint(lastBox.fontSize)) return 'shrink'
  const { inkWidth, lines } = measureInSlot(residualText, lastBox, measure)
  const excess = (inkWidth * Math.max(1, lines)) / slotCapacity(lastBox) - 1
  const isNear = best >= snapToHalfPoint(textFitTuning.shrinkShare * lastBox.fontSize)
  return isNear && excess <= textFitTuning.shrinkExcess ? 'shrink' : 'split'
}

const overflows = ['next-slide', 'shrink', 'truncate'] as const
const breakPreferences = ['verse', 'sentence', 'line', 'word'] as const
const unbreakables = ['truncate', 'overflow-slide', 'clip'] as const
export type BreakPreference = (typeof breakPreferences)[number]
/** How words may be packed into one box. */
export interface PackConstraints {
  autofitMin: number
  autofitMax: number
  maxLines: number
  overflow: (typeof overflows)[number]
  /** A slide of fewer lines is folded into its neighbour. */
  minTrailingUnits: number
  breakPreference?: BreakPreference
  /** What happens to a word that is wider than the box. */
  unbreakableToken: (typeof unbreakables)[number]
  packThreshold: number
}
/** What a template says about that, in its text's `reflow`. */
export type ReflowRules = Partial<Omit<PackConstraints, 'autofitMin' | 'autofitMax'>> & {
  autofitRange?: { min?: number; max?: number }
}

const numberOr = (value: unknown, otherwise: number, isValid: (value: number) => boolean = () => true) =>
  typeof value === 'number' && Number.isFinite(value) && isValid(value) ? value : otherwise
export function resolveTextReflowOptions(
  layer: Layer,
  kind: TextKind,
  canvasHeight: number,
  baseFontSize = layer.text?.fontSize || 16,
): PackConstraints {
  const rules = (layer.text?.['reflow'] ?? {}) as ReflowRules
  const autofitMax = Math.max(1, numberOr(rules.autofitRange?.max, baseFontSize))
  const min = Math.max(1, numberOr(rules.autofitRange?.min, legibilityFloor(kind, canvasHeight)))
  const breakPreference = breakPreferences.find((one) => one === rules.breakPreference)
  return {
    autofitMin: Math.min(min, autofitMax),
    autofitMax,
    maxLines: Math.floor(numberOr(rules.maxLines, maxLinesForKind(kind), (lines) => lines >= 1)),
    overflow: overflows.find((one) => one === rules.overflow) ?? 'next-slide',
    minTrailingUnits: Math.floor(numberOr(rules.minTrailingUnits, 0, (units) => units > 0)),
    ...(breakPreference && { breakPreference }),
    unbreakableToken: unbreakables.find((one) => one === rules.unbreakableToken) ?? 'truncate',
    packThreshold: numberOr(rules.packThreshold, textFitTuning.packThreshold, (share) => share > 0 && share <= 1),
  }
}
