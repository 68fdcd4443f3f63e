import type { SwatchMap } from '../../fills/swatches.ts'
import type { Layer } from '../layer.ts'
import {
  colorLiteral,
  fontLiteral,
  gradientLiteral,
  literalOfSwatch,
  mediaLiteral,
  swatchOfLiteral,
  type Literal,
  type LiteralKind,
} from './literalValues.ts'
import { isBrandBound, mapValueSpots, swatchIdOf, type Spot } from './valueSpots.ts'

export function collectLayerLiterals(layer: Layer): Record<'colors' | 'assetHashes' | 'fontFamilies', Set<string>> {
  const found = { colors: new Set<string>(), assetHashes: new Set<string>(), fontFamilies: new Set<string>() }
  const add = (values: Set<string>, value: string | undefined) => {
    if (value) values.add(value)
  }
  mapValueSpots({
    color: ({ value }, place) =>
      add(found.colors, place === 'paint' || place === 'gap' ? colorLiteral(value)?.name : undefined),
    picture: ({ value }, place) => add(found.assetHashes, place === 'paint' ? value : undefined),
    font: ({ value }) => add(found.fontFamilies, fontLiteral(value)?.name.toLowerCase()),
  })(layer)
  add(found.colors, colorLiteral((layer as { stroke?: unknown }).stroke)?.name)
  return found
}

export interface LiteralSwatchRewriter {
  rewriteLayer: (layer: Layer) => Layer
  /** The given swatches and those made so far. */
  nextSwatches: SwatchMap
  added: Record<LiteralKind, number>
  /** Of swatches that a stroke, an effect or a font was linked to while it showed another value. */
  detachedSwatchIds: Set<string>
}

function swatchFinder({ nextSwatches, added }: Pick<LiteralSwatchRewriter, 'nextSwatches' | 'added'>) {
  const now = Date.now()
  const index = new Map(Object.values(nextSwatches).map((swatch) => [literalOfSwatch(swatch)?.key, swatch.id]))
  return (literal: Literal): string => {
    const known = index.get(literal.key)
    if (known) return known
    let { id } = literal
    if (literal.kind === 'media' && nextSwatches[id]) return id
    for (let count = 2; nextSwatches[id]; count++) id = `${literal.id}_${count}`
    nextSwatches[id] = swatchOfLiteral({ ...literal, id }, now)
    added[literal.kind]++
    index.set(literal.key, id)
    return id
  }
}

/**
 * Links the plain values of layers to swatches, which it makes where the project has none. No layer looks different for
 * it. With `only`, just that value is linked, and only where nothing is linked yet.
 */
export function createLiteralSwatchRewriter(
  swatches: SwatchMap,
  { only }: { only?: Literal } = {},
): LiteralSwatchRewriter {
  const result = {
    nextSwatches: { ...swatches },
    added: { color: 0, media: 0, font: 0, gradient: 0 },
    detachedSwatchIds: new Set<string>(),
  }
  const idFor = swatchFinder(result)
  function link<Value>(spot: Spot<Value>, literal: Literal | undefined, place: string): Spot<Value> | undefined {
    if (!literal || isBrandBound(spot.ref) || (only && (spot.ref || only.key !== literal.key))) return undefined
    if (spot.ref) {
      const id = swatchIdOf(spot.ref) ?? ''
      const linked = literalOfSwatch(result.nextSwatches[id])
      const staysWhenMissing = place === 'stroke' || place === 'font'
      if (literal.kind === 'media' || linked?.key === literal.key) return undefined
      if (staysWhenMissing && linked?.kind !== literal.kind) return undefined
      if (staysWhenMissing || place === 'effect') result.detachedSwatchIds.add(id)
    }
    return { value: spot.value, ref: { swatchId: idFor(literal), source: 'project' } }
  }
  const rewriteLayer = mapValueSpots({
    color: (spot, place) =>
      ['paint', 'gap', 'stroke', 'effect'].includes(place) ? link(spot, colorLiteral(spot.value), place) : undefined,
    gradient: (spot) => link(spot, gradientLiteral(spot.value), 'paint'),
    font: (spot) => link(spot, fontLiteral(spot.value), 'font'),
    picture: (spot, place, { name }) =>
      place === 'paint' ? link(spot, mediaLiteral(spot.value, name), place) : undefined,
  })
  return { ...result, rewriteLayer }
}
