import type { GradientFill } from '../../fills/fill.ts'
import type { Swatch } from '../../fills/swatchRef.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'
import type { Layer } from '../layer.ts'
import {
  colorLiteral,
  fontLiteral,
  gradientKey,
  gradientLiteral,
  literalOfSwatch,
  mediaLiteral,
  swatchOfLiteral,
  type Literal,
} from './literalValues.ts'
import { isBrandBound, mapValueSpots, swatchIdOf, type Spot } from './valueSpots.ts'

export interface SwatchUsage {
  colorSwatchIds: Set<string>
  mediaSwatchIds: Set<string>
  fontSwatchIds: Set<string>
  gradientSwatchIds: Set<string>
  /** As the layers hold them. */
  colorLiterals: Set<string>
  mediaHashes: Set<string>
  fontLiterals: Set<string>
  gradientLiterals: Map<string, GradientFill>
  hasBrandBoundRef?: true
}

export function collectSwatchUsage(
  slides: readonly Parameters<typeof getVariantLayers>[0][],
  extraLayers: readonly Layer[] = [],
): SwatchUsage {
  const usage: SwatchUsage = {
    colorSwatchIds: new Set(),
    mediaSwatchIds: new Set(),
    fontSwatchIds: new Set(),
    gradientSwatchIds: new Set(),
    colorLiterals: new Set(),
    mediaHashes: new Set(),
    fontLiterals: new Set(),
    gradientLiterals: new Map(),
  }
  const note = <Value>(
    { value, ref }: Spot<Value>,
    ids: Set<string>,
    literals?: { add(value: Value): unknown },
  ): void => {
    const id = swatchIdOf(ref)
    if (isBrandBound(ref)) usage.hasBrandBoundRef = true
    if (id) ids.add(id)
    else if (value) literals?.add(value)
  }
  const gradients = { add: (gradient: GradientFill) => usage.gradientLiterals.set(gradientKey(gradient), gradient) }
  const visit = mapValueSpots({
    color: (spot, place) =>
      note(spot, usage.colorSwatchIds, ['paint', 'gap', 'effect'].includes(place) ? usage.colorLiterals : undefined),
    gradient: (spot) => note(spot, usage.gradientSwatchIds, gradients),
    font: (spot) => note(spot, usage.fontSwatchIds, usage.fontLiterals),
    picture: (spot) => note(spot, usage.mediaSwatchIds, usage.mediaHashes),
  })
  for (const slide of slides) for (const key of Object.keys(slide.variants)) getVariantLayers(slide, key).forEach(visit)
  extraLayers.forEach(visit)
  return usage
}

const literalsIn = (usage: SwatchUsage): Literal[] =>
  [
    ...Array.from(usage.mediaHashes, (hash) => mediaLiteral(hash, hash.slice(0, 8))),
    ...Array.from(usage.colorLiterals, colorLiteral),
    ...Array.from(usage.fontLiterals, fontLiteral),
    ...Array.from(usage.gradientLiterals.values(), gradientLiteral),
  ].filter((literal) => literal !== undefined)

export function findSwatchesMatchingLiterals(usage: SwatchUsage, swatches: readonly Swatch[]): Set<string> {
  const used = new Set(literalsIn(usage).map(({ key }) => key))
  return new Set(swatches.filter((swatch) => used.has(literalOfSwatch(swatch)?.key ?? '')).map(({ id }) => id))
}

/** A swatch, never stored, for each value in use that no swatch holds. */
export function buildEphemeralLiteralSwatches(usage: SwatchUsage, swatches: readonly Swatch[]): Swatch[] {
  const covered = new Set(swatches.flatMap((swatch) => [swatch.id, literalOfSwatch(swatch)?.key]))
  return literalsIn(usage).flatMap((literal) => {
    if (covered.has(literal.id) || covered.has(literal.key)) return []
    covered.add(literal.key)
    return { ...swatchOfLiteral(literal, 0), ephemeral: true }
  })
}
