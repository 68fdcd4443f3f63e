import type { Filter, Texture } from 'pixi.js'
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
  'soft-light': 'b + (2.0 * s - 1.0) * mix(b * (1.0 - b), lifted(b) - b, step(0.5, s))',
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
  negation: '1.0 - abs(1.0 - b - s)',
}
/** These take the colour as a whole. Their numbers follow those of the others. */
const wholeFormulas = {
  hue: 'withBrightness(withChroma(s, b), brightnessOf(b))',
  saturation: 'withBrightness(withChroma(b, s), brightnessOf(b))',
  color: 'withBrightness(s, brightnessOf(b))',
  luminosity: 'withBrightness(b, brightnessOf(s))',
}
const indices = new Map<unknown, number>(
  Object.keys({ ...formulas, ...wholeFormulas }).map((mode, index) => [mode, index]),
)
indices.set('source-over', 0)
for (const alias of ['add', 'lighter']) indices.set(alias, indices.get('linear-dodge')!)

/** Modes that this version doesn't know take the fallback. */
export const blendModeIndex = (mode: unknown, fallback = 'normal'): number =>
  indices.get(mode) ?? indices.get(fallback) ?? 0

export const blendCode = `
float dodge(float b, float s) { return min(1.0, b / max(1.0 - s, 0.0001)); }
float burn(float b, float s) { return 1.0 - min(1.0, (1.0 - b) / max(s, 0.0001)); }
float lifted(float b) { return mix(((16.0 * b - 12.0) * b + 4.0) * b, sqrt(b), step(0.25, b)); }
float hardLight(float b, float s) { return mix(2.0 * b * s, 1.0 - 2.0 * (1.0 - b) * (1.0 - s), step(0.5, s)); }
float blendChannel(float b, float s, float mode) {
${Object.values(formulas)
  .map((formula, index) => `  if (mode < ${index}.5) { return ${formula}; }`)
  .join('\n')}
  return s;
}
float brightnessOf(vec3 c) { return dot(c, vec3(0.3, 0.59, 0.11)); }
float leastOf(vec3 c) { return min(c.r, min(c.g, c.b)); }
float mostOf(vec3 c) { return max(c.r, max(c.g, c.b)); }
vec3 withChroma(vec3 c, vec3 model) {
  return (c - vec3(leastOf(c))) * (mostOf(model) - leastOf(model)) / max(mostOf(c) - leastOf(c), 0.0001);
}
vec3 withBrightness(vec3 c, float wanted) {
  vec3 tint = c - vec3(brightnessOf(c));
  float room = min(wanted / max(-leastOf(tint), 0.0001), (1.0 - wanted) / max(mostOf(tint), 0.0001));
  return vec3(wanted) + tint * min(1.0, room);
}
vec3 blend(vec3 b, vec3 s, float mode) {
${Object.entries(wholeFormulas)
  .map(([mode, formula]) => `  if (abs(mode - ${indices.get(mode)}.0) < 0.5) { return saturate(${formula}); }`)
  .join('\n')}
  return saturate(vec3(blendChannel(b.r, s.r, mode), blendChannel(b.g, s.g, mode), blendChannel(b.b, s.b, mode)));
}
vec4 paintInside(vec4 base, vec3 color, float amount, float mode) {
  vec3 below = straight(base);
  return covered(mix(below, blend(below, color, mode), saturate(amount)), base.a);
}`

const rowCode = (place: string) => `${blendCode}
vec4 shade(vec2 uv) {
  vec4 before = tap(uv);
  vec4 after = readMap(${place});
  vec3 color = mix(straight(after), blend(straight(before), straight(after), uBlend), before.a);
  return mix(before, covered(color, after.a), uOpacity);
}`

/** Lays what a row's filters make over what they were given. */
export function buildEffectRowChain(filters: Filter[], blendMode: string, opacity: number): Filter[] {
  const uBlend = blendModeIndex(blendMode)
  if (!filters.length || (uBlend === 0 && opacity === 1)) return filters
  return [new ShaderFilter('row-blend', rowCode('uv'), { uBlend, uOpacity: opacity }, { map: filters })]
}

/** The same for a picture that fills the node, and that the filter then owns. Null where it would only replace it. */
export function blendPictureOver(map: Texture, blendMode: string, opacity: number): Filter | null {
  const uBlend = blendModeIndex(blendMode)
  if (uBlend === 0 && opacity === 1) return null
  return new ShaderFilter('picture-blend', rowCode('placeOf(uv) / uFrame'), { uBlend, uOpacity: opacity }, { map })
}

/** Modes that take a colour as a whole, with `b` below and `s` laid on. */
const wholeColorFormulas: Record<string, string> = {
  color: 'atLight(s, lightOf(b))',
  luminosity: 'atLight(b, lightOf(s))',
  saturation: 'atLight((b - least(b)) * (most(s) - least(s)) / max(most(b) - least(b), 0.0001), lightOf(b))',
}
const wholeColorCode = `
float most(vec3 c) { return max(c.r, max(c.g, c.b)); }
float least(vec3 c) { return min(c.r, min(c.g, c.b)); }
float lightOf(vec3 c) { return dot(c, vec3(0.3, 0.59, 0.11)); }
vec3 atLight(vec3 color, float light) {
  vec3 away = color - lightOf(color);
  return light + away * min(1.0, min(light / max(-least(away), 0.0001), (1.0 - light) / max(most(away), 0.0001)));
}`

export const isKnownBlendMode = (mode: string): boolean => indices.has(mode) || Object.hasOwn(wholeColorFormulas, mode)

/** Blends as far as something lies below and keeps its own colour elsewhere; the renderer lays the result on. */
const blendCompositeStage = (blended: string) => `
vec4 shade(vec2 uv) {
  vec4 front = tap(uv);
  vec4 back = readBack(uv);
  vec3 s = saturate(straight(front));
  vec3 b = saturate(straight(back));
  return covered(mix(s, saturate(${blended}), back.a), front.a);
}`

/** For the end of a filter chain, which a node's own blend mode does not reach. */
export function createBlendModeFilter(mode: string): Filter {
  const whole = wholeColorFormulas[mode]
  if (whole) return new ShaderFilter(`blend-${mode}`, wholeColorCode + blendCompositeStage(whole))
  return new ShaderFilter('blend', blendCode + blendCompositeStage('blend(b, s, uBlend)'), {
    uBlend: blendModeIndex(mode),
  })
}
