import type { Filter } from 'pixi.js'
import { fillOpacity, type Fill } from '../../fills/fill.ts'
import type { EffectOptions } from '../ports.ts'
import { numberOf, textOf, type Settings } from './settings.ts'
import { createBevelStyleFilter, createGlowStyleFilter, createStrokeStyleFilter } from './styleFilters.ts'

type StyleRow = (fill: Fill, options: EffectOptions) => Filter | null

const colorOf = (record: Settings, field: string, otherwise: string, { resolveColor }: EffectOptions) =>
  resolveColor(record[`${field}Ref`], textOf(record[field], otherwise))

const glowRow: StyleRow = (fill, options) => {
  const { glow = {} } = fill
  if (numberOf(glow['size'], 0) <= 0) return null
  return createGlowStyleFilter({
    ...glow,
    color: colorOf(glow, 'color', '#ffffff', options),
    spread: numberOf(glow['spread'], 0) / 100,
    intensity: numberOf(glow['intensity'], 50) / 50,
    opacity: fillOpacity(fill),
    blend: glow['blendMode'],
  })
}

const bevelRow: StyleRow = (fill, { resolveColor }) => {
  const { bevelEmboss: bevel = {} } = fill
  if (numberOf(bevel['size'], 0) <= 0) return null
  const { depth, highlightColor, highlightColorRef, highlightOpacity, highlightBlendMode } = bevel
  const { shadowColor, shadowColorRef, shadowOpacity, shadowBlendMode } = bevel
  return createBevelStyleFilter({
    ...bevel,
    depth: numberOf(depth, 100) / 100,
    highlightColor: resolveColor(highlightColorRef, textOf(highlightColor, '#ffffff')),
    highlightOpacity: numberOf(highlightOpacity, 0.75) * fillOpacity(fill),
    highlightBlend: highlightBlendMode,
    shadowColor: resolveColor(shadowColorRef, textOf(shadowColor, '#000000')),
    shadowOpacity: numberOf(shadowOpacity, 0.75) * fillOpacity(fill),
    shadowBlend: shadowBlendMode,
  })
}

const outlineRow: StyleRow = (fill, options) => {
  const { outline = {} } = fill
  const { thickness: width, position, blendMode: blend } = outline
  if (numberOf(width, 0) <= 0) return null
  const color = colorOf(outline, 'color', '#000000', options)
  return createStrokeStyleFilter({ color, width, position, opacity: fillOpacity(fill), blend })
}

/** Rows that draw along the outline of what lies below them. Each takes the row's opacity into its own paint. */
export const styleRows = new Map<string, StyleRow>([
  ['glow', glowRow],
  ['outer-glow', glowRow],
  ['inner-glow', glowRow],
  ['bevel-emboss', bevelRow],
  ['outline', outlineRow],
])
