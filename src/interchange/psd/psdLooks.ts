import type { DesignPart } from './psdLayers.ts'

/** A group is never faded as a whole here: each of its members takes that on. */
export function withFadedMembers(parts: readonly DesignPart[]): DesignPart[] {
  const shares = new Map<string | undefined, number>()
  return parts.map((part) => {
    const opacity = (part.opacity ?? 1) * (shares.get(part.parentGroup) ?? 1)
    if (part.type !== 'group') return { ...part, opacity }
    shares.set(part.id, opacity)
    return { ...part, opacity: 1 }
  })
}

/** Shadows, strokes and overlays of a picture follow its box; those of a group, what is painted in it. */
function asCutOut(part: DesignPart): DesignPart[] {
  if (part.type !== 'image' || !part.effects || part.isClippingImage) return [part]
  const { shadows, stroke, color_overlay, gradient_overlay, ...own } = part.effects
  const around = { stroke, color_overlay, gradient_overlay }
  if (![...Object.values(around), ...(shadows ?? [])].some((effect) => effect?.enabled)) return [part]
  const { name, bounds, visible, parentGroup, blendMode } = part
  const id = `${part.id}_outline`
  const effects = { ...around, shadows, has_effects: true as const, enabled_effects: [] }
  return [
    { id, type: 'group', name, bounds, visible, parentGroup, blendMode, opacity: 1, effects },
    { ...part, parentGroup: id, blendMode: 'normal', effects: own },
  ]
}
export const withCutOuts = (parts: readonly DesignPart[]): DesignPart[] =>
  parts.flatMap(asCutOut).map((part, zIndex) => ({ ...part, zIndex }))
