import type { Fill, GradientFill } from '../../../fills/fill.ts'
import { createSwatch, holdsLiteral, type SwatchMap } from '../../../fills/swatches.ts'
import type { Swatch } from '../../../fills/swatchRef.ts'
import type { Layer } from '../../../layers/layer.ts'
import { styleAdjustmentsOf } from '../../../layers/styleLook.ts'
import { fillGradientToGradientValue } from '../../../layers/swatches/propagateSwatch.ts'
import { jsonValuesEqual } from '../../../model/equality.ts'
import { normalizeHexColor } from '../../../model/layerLists.ts'
import { strokeDash } from '../../../renderer/geometry/strokeSpec.ts'
import { fillsOf, getLayerLine } from '../../properties/layerPaint.ts'
import { getLayerStrokes } from '../../properties/strokes/strokeEdits.ts'

export type StyleKind = 'text-style' | 'shape-style' | 'vector-style' | 'image-style' | 'video-style'

const shownFills = (layer: Layer) => fillsOf(layer).filter(({ visible }) => visible)
const clipOf = (layer: Layer) => shownFills(layer).find(({ type, video }) => type === 'video' && !video?.source)?.video

/** Null for a layer that has no look of its own to keep. */
export function styleKindOf(layer: Layer): StyleKind | null {
  const { type } = layer
  if (type === 'text' || type === 'vector' || type === 'image') return `${type}-style`
  if (type !== 'shape') return null
  if (clipOf(layer)) return 'video-style'
  return shownFills(layer).some((fill) => fill.type === 'image') ? 'image-style' : 'shape-style'
}

function strokeOf(layer: Layer) {
  const line = getLayerLine(layer)
  const dash = line && strokeDash(line)
  return line
    ? {
        width: line.width,
        opacity: line.opacity,
        colorRef: { literal: line.paint.color, ...line.paint.colorRef },
        dashArray: dash ? [dash.length, dash.gap] : undefined,
        lineCap: line.cap,
        lineJoin: line.join,
      }
    : undefined
}
function mediaLookOf(layer: Layer) {
  return { adjustments: styleAdjustmentsOf(layer), cornerRadius: layer.shape?.cornerRadius, opacity: layer.opacity }
}

function extractTextStyleValue({ text }: Layer) {
  const {
    fontFamily: family,
    fontSize: size,
    fontWeight: weight,
    fontStyle: style,
    lineHeight,
    letterSpacing,
    align,
  } = text!
  return {
    font: { family, size, weight, style, lineHeight, letterSpacing, align },
    fills: text!.fills,
    luminanceMask: text!['luminanceMask'],
  }
}
const extractVectorStyleValue = (layer: Layer) => ({
  fills: fillsOf(layer),
  stroke: strokeOf(layer),
  opacity: layer.opacity,
})
function extractVideoStyleValue(layer: Layer) {
  const { playbackMode, playbackRate, fadeIn, fadeOut, fit, align, muted } = clipOf(layer)!
  return { ...mediaLookOf(layer), playback: { muted }, playbackMode, playbackRate, fadeIn, fadeOut, fit, align }
}

const extractors: Record<StyleKind, (layer: Layer) => object> = {
  'text-style': extractTextStyleValue,
  'shape-style': (layer) => ({
    fills: fillsOf(layer),
    stroke: strokeOf(layer),
    cornerRadius: layer.shape!.cornerRadius,
    opacity: layer.opacity,
  }),
  'vector-style': extractVectorStyleValue,
  'image-style': mediaLookOf,
  'video-style': extractVideoStyleValue,
}

const newSwatch = (swatch: Pick<Swatch, 'kind' | 'name' | 'value'>, taken: SwatchMap): Swatch => ({
  ...createSwatch(swatch, { editable: true, replaceable: true }, taken),
  pinned: true,
})

export function styleSwatchOf(layer: Layer, kind: StyleKind, taken: SwatchMap): Swatch {
  // An earlier style left its few numbers there; what the layer shows now stands in the other fields.
  const { shadow: _shadow, glow: _glow, blur: _blur, ...effects } = layer.effects ?? {}
  const value: unknown = JSON.parse(JSON.stringify({ ...extractors[kind](layer), effects }))
  return newSwatch({ kind, name: `${layer.name || kind.replace('-', ' ')} swatch`, value }, taken)
}

/** The colours and gradients that the layers paint with, each once, but for those that follow a swatch already. */
export function extractLayersPalette(layers: readonly Layer[]): { colors: string[]; gradients: GradientFill[] } {
  const linesOf = (layer: Layer): Fill[] =>
    getLayerStrokes(layer).flatMap(({ enabled, paint }) => (enabled ? paint : []))
  const paints = layers.flatMap((layer) => [...shownFills(layer), ...linesOf(layer)])
  const colors = paints.flatMap(
    ({ type, color, colorRef }) => (type === 'color' && !colorRef && normalizeHexColor(color)) || [],
  )
  const gradients = paints.flatMap(({ type, gradient, gradientRef }) =>
    type === 'gradient' && !gradientRef && gradient?.colorStops?.length ? fillGradientToGradientValue(gradient) : [],
  )
  return {
    colors: [...new Set(colors)],
    gradients: gradients.filter((one, at) => gradients.findIndex((other) => jsonValuesEqual(one, other)) === at),
  }
}

/** Swatches for those of them that the project lacks. */
export function paletteSwatchesOf(layers: readonly Layer[], held: SwatchMap): Swatch[] {
  const { colors, gradients } = extractLayersPalette(layers)
  const swatches = Object.values(held)
  const newColors = colors.filter((color) => !swatches.some((swatch) => holdsLiteral(swatch, 'color', color)))
  const newGradients = gradients.filter((gradient) => !swatches.some(({ value }) => jsonValuesEqual(value, gradient)))
  return [
    ...newColors.map((color) => newSwatch({ kind: 'color', name: color, value: color }, held)),
    ...newGradients.map((value) =>
      newSwatch(
        { kind: 'gradient', name: value.type === 'radial' ? 'Radial gradient' : 'Linear gradient', value },
        held,
      ),
    ),
  ]
}
