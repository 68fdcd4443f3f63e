import { roleSlotsOf } from '../../fills/resolveValue.ts'
import type { SwatchMap } from '../../fills/swatches.ts'
import type { Swatch, SwatchKind } from '../../fills/swatchRef.ts'
import type { StoreSlide } from '../../model/records.ts'
import type { Layer } from '../layer.ts'
import { buildEphemeralLiteralSwatches, collectSwatchUsage, findSwatchesMatchingLiterals } from './swatchUsage.ts'

/** What a swatch can stand for in a theme, in the order in which they are listed. */
export const themeRoleSlots: readonly { id: string; label: string; kind: SwatchKind }[] = [
  { id: 'background', label: 'Background', kind: 'color' },
  { id: 'text', label: 'Text', kind: 'color' },
  { id: 'accent', label: 'Accent', kind: 'color' },
  { id: 'fontTitle', label: 'Title font', kind: 'font' },
  { id: 'fontSubtitle', label: 'Subtitle font', kind: 'font' },
  { id: 'fontBody', label: 'Body font', kind: 'font' },
]
export const roleSlotLabel = (slot: string): string => themeRoleSlots.find(({ id }) => id === slot)?.label ?? slot
const slotPosition = (swatch: Swatch) =>
  Math.min(...roleSlotsOf(swatch).map((slot) => (themeRoleSlots.findIndex(({ id }) => id === slot) + 1 || 100) - 1))

export type SwatchScope = 'slide' | 'file' | 'project'
export interface SwatchPanelInput {
  swatches: SwatchMap
  slides: readonly StoreSlide[]
  /** The working copy, which may be ahead of its slide. */
  layers: readonly Layer[]
  scope: SwatchScope
  activeSlideId: string | null
  activeFileId: string | null
  hiddenKinds?: ReadonlySet<SwatchKind>
  search?: string
}
export interface SwatchPanelLists {
  roleSwatches: Swatch[]
  mainSwatches: Swatch[]
}

export function slidesInScope(
  { slides, activeSlideId, activeFileId }: Pick<SwatchPanelInput, 'slides' | 'activeSlideId' | 'activeFileId'>,
  scope: string,
): readonly StoreSlide[] {
  if (scope === 'slide') return slides.filter(({ id }) => id === activeSlideId)
  return scope === 'file' ? slides.filter(({ fileId }) => (fileId ?? null) === activeFileId) : slides
}

function swatchesInScope(input: SwatchPanelInput, listed: readonly Swatch[]): Swatch[] {
  const unassigned = listed.filter((swatch) => !roleSlotsOf(swatch).length)
  const slides = slidesInScope(input, input.scope)
  const hasCanvas = input.scope === 'project' || slides.some(({ id }) => id === input.activeSlideId)
  const usage = collectSwatchUsage(slides, hasCanvas ? input.layers : [])
  const ephemeral = buildEphemeralLiteralSwatches(usage, listed)
  if (input.scope === 'project') return [...unassigned, ...ephemeral]
  const used = [
    usage.colorSwatchIds,
    usage.mediaSwatchIds,
    usage.fontSwatchIds,
    usage.gradientSwatchIds,
    findSwatchesMatchingLiterals(usage, listed),
  ]
  const pinned = unassigned.filter((swatch) => swatch.pinned && !swatch.ephemeral)
  return [...new Set([...pinned, ...unassigned.filter(({ id }) => used.some((ids) => ids.has(id)))]), ...ephemeral]
}

export function computeSwatchPanelLists(input: SwatchPanelInput): SwatchPanelLists {
  const listed = Object.values(input.swatches).filter(({ kind }) => kind !== 'live-input')
  const search = input.search?.trim().toLowerCase() ?? ''
  const isShown = (swatch: Swatch) =>
    !input.hiddenKinds?.has(swatch.kind) &&
    [swatch.name, ...roleSlotsOf(swatch).map(roleSlotLabel)].some((text) => text.toLowerCase().includes(search))
  const withRole = listed.filter((swatch) => roleSlotsOf(swatch).length && !swatch.ephemeral)
  return {
    roleSwatches: withRole.filter(isShown).sort((a, b) => slotPosition(a) - slotPosition(b)),
    mainSwatches: swatchesInScope(input, listed).filter(isShown),
  }
}
