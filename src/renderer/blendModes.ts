import type { BLEND_MODES } from 'pixi.js'
import { isKnownBlendMode } from './effects/blending.ts'
import { webGlDriver } from './gpu/driver.ts'

/** Those that the GPU gets right by itself. Its own "multiply" is black where nothing lies below. */
const native: Record<string, BLEND_MODES> = {
  normal: 'normal',
  'source-over': 'normal',
  screen: 'screen',
  lighter: 'add',
  add: 'add',
}

/** The renderer's name for a layer's blend mode; unknown ones draw as normal. */
export const toRendererBlendMode = (mode = 'normal'): BLEND_MODES =>
  native[mode] ?? (isKnownBlendMode(mode) ? (mode as BLEND_MODES) : 'normal')

/** The others need a filter that reads what lies beneath. A 2D canvas runs no such filter, but blends by itself. */
export const isNativeBlendMode = (mode: BLEND_MODES): boolean => Object.values(native).includes(mode) || !webGlDriver()
