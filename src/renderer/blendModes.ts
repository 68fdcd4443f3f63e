import * as pixi from 'pixi.js'
import type { BLEND_MODES, BlendModeFilter, Filter } from 'pixi.js'

/** Those that the GPU blends by itself, without reading what lies beneath. */
const native: Record<string, BLEND_MODES> = {
  normal: 'normal',
  'source-over': 'normal',
  multiply: 'multiply',
  screen: 'screen',
  lighter: 'add',
  add: 'add',
}
const filters = new Map(
  [
    pixi.ColorBlend,
    pixi.ColorBurnBlend,
    pixi.ColorDodgeBlend,
    pixi.DarkenBlend,
    pixi.DifferenceBlend,
    pixi.DivideBlend,
    pixi.ExclusionBlend,
    pixi.HardLightBlend,
    pixi.HardMixBlend,
    pixi.LightenBlend,
    pixi.LinearBurnBlend,
    pixi.LinearDodgeBlend,
    pixi.LinearLightBlend,
    pixi.LuminosityBlend,
    pixi.NegationBlend,
    pixi.OverlayBlend,
    pixi.PinLightBlend,
    pixi.SaturationBlend,
    pixi.SoftLightBlend,
    pixi.SubtractBlend,
    pixi.VividLightBlend,
  ].map((type) => [(type.extension as { name: string }).name, type as new () => BlendModeFilter]),
)

/** The renderer's name for a layer's blend mode; unknown ones draw as normal. */
export const toRendererBlendMode = (mode: string | undefined): BLEND_MODES =>
  native[mode ?? 'normal'] ?? (filters.has(mode!) ? (mode as BLEND_MODES) : 'normal')

export const isNativeBlendMode = (mode: BLEND_MODES): boolean => Object.values(native).includes(mode)

/** For the end of a filter chain, which a node's own blend mode does not reach. */
export function createBlendModeFilter(mode: BLEND_MODES): Filter | null {
  const type = filters.get(mode)
  // Else what is blended has jagged edges, and is blurred on screens with small pixels.
  return type ? Object.assign(new type(), { antialias: 'inherit', resolution: 'inherit' }) : null
}
