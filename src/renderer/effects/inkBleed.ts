import { createGaussianBlur } from './blurs.ts'
import { numberOf, rgbOf, type Settings } from './settings.ts'
import { ShaderFilter } from './ShaderFilter.ts'

/** The softened letters are read through a wandering plate and cut anew at their edge. */
const code = `
float cloud(vec2 place, float size, float salt) {
  vec2 p = place / max(size, 1.0) + uSeed * 17.0 + salt;
  vec2 cell = floor(p);
  vec2 t = smoothstep(vec2(0.0), vec2(1.0), fract(p));
  float top = mix(random(cell), random(cell + vec2(1.0, 0.0)), t.x);
  return mix(top, mix(random(cell + vec2(0.0, 1.0)), random(cell + 1.0), t.x), t.y);
}
vec2 wander(vec2 place, float size, float salt) { return vec2(cloud(place, size, salt), cloud(place, size, salt + 43.0)) * 2.0 - 1.0; }
vec4 plate(vec2 place) { return readMap(clamp(uvOf(place), uInputClamp.xy, uInputClamp.zw)); }
float ink(vec2 place) {
  float edge = clamp(0.5 - uSpread / (2.5 * uSoften + 2.0), 0.06, 0.94);
  return smoothstep(edge - 0.05, edge + 0.05, plate(place).a);
}
float around(vec2 place, float radius) {
  float sum = 0.0;
  for (float i = 0.5; i < 16.0; i += 1.0) { sum += ink(place + turned(vec2(radius * sqrt(i / 16.0), 0.0), i * 2.39996)); }
  return sum / 16.0;
}
vec4 shade(vec2 uv) {
  vec2 paper = placeOf(uv);
  vec2 place = paper + wander(paper, uWarpSize, 0.0) * uWarp + wander(paper, uEdgeSize, 100.0) * uEdgeAmt;
  place += wander(paper, uCrustSize, 200.0) * uCrust;
  float worn = smoothstep(0.0, 0.06, cloud(paper, uErodeSize, 300.0) - uErode / 100.0 + 0.06);
  float grain = 1.0 - uGrain * smoothstep(0.45, 0.9, cloud(paper, uGrainSize, 400.0));
  float pooled = uPool * saturate(2.0 - 2.0 * around(place, uPoolW));
  float pressed = uDeboss * (ink(place + 2.0) - ink(place - 2.0));
  vec3 color = straight(plate(place)) * (1.0 - 0.4 * pooled - 0.4 * pressed);
  vec4 printed = covered(color, ink(place) * worn * mix(grain, 1.0, pooled));
  float wick = uHalo * around(place, uHaloSize) * (0.4 + 0.6 * cloud(paper, 3.0, 500.0));
  float second = ink(place - uMisreg * 0.707) * step(0.01, uMisreg) * grain;
  return printed + covered(uInkB, max(wick, second) * (1.0 - ink(place)));
}`

const scaledBy = { amount: 'soften spread poolW haloSize', roughness: 'edgeAmt crust warp erode' }
const unscaled = 'edgeSize crustSize warpSize erodeSize grain grainSize pool halo misreg deboss seed'

function scaleInkBleedParams(source: Settings): Record<string, number> {
  const read = (names: string, factor: number) =>
    names.split(' ').map((name) => [name, numberOf(source[name], 0) * factor])
  const scaled = Object.entries(scaledBy).flatMap(([factor, names]) => read(names, numberOf(source[factor], 1)))
  return Object.fromEntries([...scaled, ...read(unscaled, 1)])
}

const inkBleedPadding = ({ soften = 0, spread = 0, edgeAmt = 0, crust = 0, warp = 0, haloSize = 0, misreg = 0 }) =>
  Math.ceil(2 * (soften + edgeAmt + crust + warp) + Math.abs(spread) + haloSize + misreg + 8)

export function createInkBleedFilter(source: Settings): ShaderFilter {
  const params = scaleInkBleedParams(source)
  const uniforms = Object.entries(params).map(([name, value]) => [`u${name[0]!.toUpperCase()}${name.slice(1)}`, value])
  const isColor = /^#?([\da-f]{3}){1,2}$/i.test(String(source['inkB']))
  const values = { uInkB: rgbOf(isColor && source['inkB'], '#ffffff'), ...Object.fromEntries(uniforms) }
  const map = createGaussianBlur(Math.max(0, params['soften']!) / 2, { keepsEdges: true })
  return new ShaderFilter('ink-bleed', code, values, { map, reach: inkBleedPadding(params) })
}
