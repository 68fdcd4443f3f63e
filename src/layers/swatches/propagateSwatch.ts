import type { GradientFill } from '../../fills/fill.ts'
import type { Swatch, SwatchRef } from '../../fills/swatchRef.ts'
import type { Layer } from '../layer.ts'
import { isBrandBound, mapValueSpots, swatchIdOf } from './valueSpots.ts'

interface Variant {
  layers: Layer[]
  backgroundColor?: string
  backgroundColorRef?: SwatchRef
}
interface Slide {
  id: string
  variants: Record<string, Variant>
}
export interface SwatchPropagationResult<S extends Slide = Slide> {
  /** Only those that changed. */
  slides: Map<string, Pick<S, 'id' | 'variants'>>
  layersUpdated: number
}

// A brand's kit has the same ids as the kit of every other project.
const names = (ref: SwatchRef | undefined, swatchId: string) => swatchIdOf(ref) === swatchId && !isBrandBound(ref)

export const gradientValueToFillGradient = (value: unknown): GradientFill => ({
  type: 'linear',
  colorStops: [],
  ...structuredClone(value as Partial<GradientFill>),
})
export const fillGradientToGradientValue = ({ enabled: _enabled, ...gradient }: GradientFill): GradientFill =>
  structuredClone(gradient)

function colorRewrite(swatchId: string, hex: string, { gradientStops = false } = {}) {
  const rewrite = mapValueSpots({
    color({ value, ref }, place) {
      if (!names(ref, swatchId) || (place === 'gradient-stop' && !gradientStops)) return undefined
      return value !== hex || place === 'paint' || place === 'gap' ? { value: hex, ref } : undefined
    },
  })
  return (layer: Layer): Layer => {
    const next = rewrite(layer)
    const { shape } = next
    const mirrors = shape && shape.fill !== hex && shape.fills?.some(({ colorRef }) => names(colorRef, swatchId))
    return mirrors ? { ...next, shape: { ...shape, fill: hex } } : next
  }
}
const fontRewrite = (swatchId: string, family: string) =>
  mapValueSpots({ font: ({ ref }) => (names(ref, swatchId) ? { value: family, ref } : undefined) })
const gradientRewrite = (swatchId: string, given: unknown) =>
  mapValueSpots({
    gradient({ value, ref }) {
      if (!names(ref, swatchId)) return undefined
      return {
        value: {
          ...value,
          ...gradientValueToFillGradient(given),
          ...(value?.angle !== undefined && { angle: value.angle }),
        },
        ref,
      }
    },
  })

export const rewriteLayerColorsForSwatch = (layer: Layer, swatchId: string, hex: string): Layer =>
  colorRewrite(swatchId, hex)(layer)
export const rewriteLayerFontForSwatch = (layer: Layer, swatchId: string, family: string): Layer =>
  fontRewrite(swatchId, family)(layer)
export const rewriteLayerGradientForSwatch = (layer: Layer, swatchId: string, value: unknown): Layer =>
  gradientRewrite(swatchId, value)(layer)

function walk<S extends Slide>(
  slides: readonly S[],
  rewrite: (layer: Layer) => Layer,
  background = (variant: Variant) => variant,
): SwatchPropagationResult<S> {
  const result: SwatchPropagationResult<S> = { slides: new Map(), layersUpdated: 0 }
  for (const { id, variants } of slides) {
    const changed = Object.entries(variants).flatMap(([key, variant]) => {
      const layers = (variant.layers ?? []).map(rewrite)
      const count = layers.filter((layer, at) => layer !== variant.layers[at]).length
      result.layersUpdated += count
      const next = background(count ? { ...variant, layers } : variant)
      return next === variant ? [] : [[key, next] as const]
    })
    if (changed.length) result.slides.set(id, { id, variants: { ...variants, ...Object.fromEntries(changed) } })
  }
  return result
}

export const propagateColorSwatchChange = <S extends Slide>(
  slides: readonly S[],
  swatchId: string,
  hex: string,
  options?: { gradientStops?: boolean },
): SwatchPropagationResult<S> =>
  walk(slides, colorRewrite(swatchId, hex, options), (variant) =>
    // A background that lets the camera through goes on doing so.
    names(variant.backgroundColorRef, swatchId) && ![hex, 'transparent'].includes(variant.backgroundColor ?? '')
      ? { ...variant, backgroundColor: hex }
      : variant,
  )
export const propagateFontSwatchChange = <S extends Slide>(
  slides: readonly S[],
  swatchId: string,
  family: string,
): SwatchPropagationResult<S> => walk(slides, fontRewrite(swatchId, family))
export const propagateGradientSwatchChange = <S extends Slide>(
  slides: readonly S[],
  swatchId: string,
  value: unknown,
): SwatchPropagationResult<S> => walk(slides, gradientRewrite(swatchId, value))

/** All the slides, with the swatches' values beside the links to them; one that shows none stays the same object. */
export function followSwatches<S extends Slide>(
  slides: readonly S[],
  swatches: readonly Swatch[],
  options?: { gradientStops?: boolean },
): S[] {
  return swatches.reduce(
    (current, { id, kind, value }) => {
      const family = (value as { family?: string } | null)?.family
      let result: SwatchPropagationResult<S> | undefined
      if (kind === 'color' && typeof value === 'string')
        result = propagateColorSwatchChange(current, id, value, options)
      else if (kind === 'font' && family) result = propagateFontSwatchChange(current, id, family)
      else if (kind === 'gradient') result = propagateGradientSwatchChange(current, id, value)
      return current.map((slide) =>
        result?.slides.has(slide.id) ? { ...slide, ...result.slides.get(slide.id) } : slide,
      )
    },
    [...slides],
  )
}
