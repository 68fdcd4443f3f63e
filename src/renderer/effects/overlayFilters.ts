import type { MapStop } from '../../fills/toneTables.ts'
import { blendCode, blendModeIndex } from './blending.ts'
import { createGradientMapLUTTexture } from './lookupTables.ts'
import type { Frame } from './placement.ts'
import { numberOf, radiansOf, rgbOf, shareOf, type Settings } from './settings.ts'
import { ShaderFilter } from './ShaderFilter.ts'

const laying = (style: Settings) => ({ uOpacity: shareOf(style['opacity'], 1), uBlend: blendModeIndex(style['blend']) })

const colorCode = `${blendCode}
vec4 shade(vec2 uv) { return paintInside(tap(uv), uColor, uOpacity, uBlend); }`

export const createColorOverlayFilter = (style: Settings): ShaderFilter =>
  new ShaderFilter('layer-style-color-overlay', colorCode, {
    uColor: rgbOf(style['color'], '#ff0000'),
    ...laying(style),
  })

/** At its own scale a linear one reaches from corner to corner, and a radial one to the farther sides. */
const gradientCode = `${blendCode}
vec4 shade(vec2 uv) {
  vec2 offset = (placeOf(uv) - uFrame * 0.5) / uStretch;
  float along = 0.5 + dot(offset, uDirection) / dot(uFrame, abs(uDirection));
  float outward = 2.0 * length(offset) / max(uFrame.x, uFrame.y);
  float at = saturate(mix(along, outward, uRadial));
  return paintInside(tap(uv), readMap(vec2((at * 255.0 + 0.5) / 256.0, 0.5)).rgb, uOpacity, uBlend);
}`

export function createGradientOverlayFilter(style: Settings): ShaderFilter {
  const angle = radiansOf(style['angle'], 90)
  const values = {
    uDirection: [Math.cos(angle), Math.sin(angle)],
    uRadial: Number(style['type'] === 'radial'),
    uStretch: numberOf(style['scale'], 1, 0.01),
    ...laying(style),
  }
  const map = createGradientMapLUTTexture(style['stops'] as MapStop[], style['reverse'] === true)
  return new ShaderFilter('layer-style-gradient-overlay', gradientCode, values, {
    map,
    frame: style['frame'] as Frame | undefined,
  })
}
