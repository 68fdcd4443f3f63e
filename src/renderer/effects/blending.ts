import type { Filter } from 'pixi.js'
import { ShaderFilter } from './ShaderFilter.ts'

/** For one channel: `b` lies below, `s` is laid on. A mode's place here is its number in the programs. */
const formulas = {
  normal: 's',
  multiply: 'b * s',
  screen: 'b + s - b * s',
  overlay: 'hardLight(s, b)',
  darken: 'min(b, s)',
  lighten: 'max(b, s)',
  'color-dodge': 'dodge(b, s)',
  'color-burn': 'burn(b, s)',
  'hard-light': 'hardLight(b, s)',
  'soft-light': 'b + (2.0 * s - 1.0) * mix(b * (1.0 - b), sqrt(b) - b, step(0.5, s))',
  difference: 'abs(b - s)',
  exclusion: 'b + s - 2.0 * b * s',
  'linear-dodge': 'b + s',
  'linear-burn': 'b + s - 1.0',
  'linear-light': 'b + 2.0 * s - 1.0',
  'vivid-light': 'mix(burn(b, 2.0 * s), dodge(b, 2.0 * s - 1.0), step(0.5, s))',
  'pin-light': 'mix(min(b, 2.0 * s), max(b, 2.0 * s - 1.0), step(0.5, s))',
  'hard-mix': 'step(1.0, b + s)',
  subtract: 'b - s',
  divide: 'b / max(s, 0.0001)',
}
const indices = new Map<unknown, number>(Object.keys(formulas).map((mode, index) => [mode, index]))
indices.set('source-over', 0)
for (const alias of ['add', 'lighter']) indices.set(alias, indices.get('linear-dodge')!)

/** Modes that don't work channel by channel take the fallback. */
export const blendModeIndex = (mode: unknown, fallback = 'normal'): number =>
  indices.get(mode) ?? indices.get(fallback) ?? 0

export const blendCode = `
float dodge(float b, float s) { return min(1.0, b / max(1.0 - s, 0.0001)); }
float burn(float b, float s) { return 1.0 - min(1.0, (1.0 - b) / max(s, 0.0001)); }
float hardLight(float b, float s) { return mix(2.0 * b * s, 1.0 - 2.0 * (1.0 - b) * (1.0 - s), step(0.5, s)); }
float blendChannel(float b, float s, float mode) {
${Object.values(formulas)
  .map((formula, index) => `  if (mode < ${index}.5) { return ${formula}; }`)
  .join('\n')}
  return s;
}
vec3 blend(vec3 b, vec3 s, float mode) {
  return saturate(vec3(blendChannel(b.r, s.r, mode), blendChannel(b.g, s.g, mode), blendChannel(b.b, s.b, mode)));
}
vec4 paintInside(vec4 base, vec3 color, float amount, float mode) {
  vec3 below = straight(base);
  return covered(mix(below, blend(below, color, mode), saturate(amount)), base.a);
}`

const rowCode = `${blendCode}
vec4 shade(vec2 uv) {
  vec4 before = tap(uv);
  vec4 after = readMap(uv);
  vec3 color = mix(straight(after), blend(straight(before), straight(after), uBlend), before.a);
  return mix(before, covered(color, after.a), uOpacity);
}`

/** Lays what a row's filters make over what they were given. */
export function blendRow(filters: Filter[], blendMode: string, opacity: number): Filter[] {
  const uBlend = blendModeIndex(blendMode)
  if (!filters.length || (uBlend === 0 && opacity === 1)) return filters
  return [new ShaderFilter('row-blend', rowCode, { uBlend, uOpacity: opacity }, { map: filters })]
}
