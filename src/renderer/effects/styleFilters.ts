import { blendCode, blendModeIndex } from './blending.ts'
import { createGaussianBlur } from './blurs.ts'
import { numberOf, radiansOf, rgbOf, shareOf, type Settings } from './settings.ts'
import { ShaderFilter } from './ShaderFilter.ts'

const styleCode = `${blendCode}
float shaped(float amount, float spread) { return smoothstep(0.0, max(1.0 - 0.98 * spread, 0.02), amount); }
vec4 behind(vec4 base, vec4 paint) { return base + paint * (1.0 - base.a); }`

/** Paint outside the layer blends with what lies behind it. */
const outsideCode = `
vec4 outside(vec2 uv, vec3 color, float amount, float mode) {
  vec4 back = readBack(uv);
  return covered(mix(color, blend(straight(back), color, mode), back.a), saturate(amount));
}`

const outerGlowCode = `${styleCode}${outsideCode}
vec4 shade(vec2 uv) {
  float amount = saturate(shaped(min(1.0, readMap(uv).a * 2.0), uSpread) * uIntensity) * uOpacity;
  return behind(tap(uv), outside(uv, uColor, amount, uBlend));
}`

const innerGlowCode = `${styleCode}
vec4 shade(vec2 uv) {
  float edge = shaped(min(1.0, (1.0 - readMap(uv).a) * 2.0), uSpread);
  return paintInside(tap(uv), uColor, saturate(mix(edge, 1.0 - edge, uCenter) * uIntensity) * uOpacity, uBlend);
}`

export function createGlowStyleFilter(style: Settings): ShaderFilter {
  const values = {
    uColor: rgbOf(style['color'], '#ffffff'),
    uSpread: shareOf(style['spread'], 0),
    uIntensity: numberOf(style['intensity'], 1, 0),
    uOpacity: shareOf(style['opacity'], 1),
    uCenter: Number(style['source'] === 'center'),
    uBlend: blendModeIndex(style['blend'], 'screen'),
  }
  const options = { map: createGaussianBlur(numberOf(style['size'], 0, 0) / 2), reach: 1 }
  return style['position'] === 'inner'
    ? new ShaderFilter('layer-style-inner-glow', innerGlowCode, values, options)
    : new ShaderFilter('layer-style-glow', outerGlowCode, values, options)
}

const innerShadowCode = `${styleCode}
vec4 shade(vec2 uv) {
  float open = 1.0 - readMap(clamp(uv - reach(uOffset), uInputClamp.xy, uInputClamp.zw)).a;
  return paintInside(tap(uv), uColor, shaped(open, uChoke) * uOpacity, uBlend);
}`

export function createInnerShadowStyleFilter(style: Settings): ShaderFilter {
  const uOffset = [numberOf(style['offsetX'], 0), numberOf(style['offsetY'], 0)]
  const values = {
    uColor: rgbOf(style['color'], '#000000'),
    uOffset,
    uChoke: shareOf(style['choke'], 0),
    uOpacity: shareOf(style['opacity'], 1),
    uBlend: blendModeIndex(style['blend'], 'multiply'),
  }
  const map = createGaussianBlur(numberOf(style['blur'], 0, 0) / 2)
  return new ShaderFilter('layer-style-inner-shadow', innerShadowCode, values, {
    map,
    reach: Math.hypot(...uOffset) + 1,
  })
}

/** The nearest crossing of the contour on 16 rays: a band of one width, with round outer corners. */
const strokeCode = `${styleCode}
float edgeDistance(vec2 uv, float radius, float invert, float pixel) {
  float here = abs(invert - tap(uv).a);
  if (here >= 0.5) { return (0.5 - here) * pixel; }
  float best = 1000000.0;
  for (float ray = 0.0; ray < 16.0; ray += 1.0) {
    vec2 direction = turned(vec2(1.0, 0.0), ray * 0.39269908);
    vec2 before = vec2(0.0, here);
    for (float k = 1.0; k <= 10.0; k += 1.0) {
      float r = radius * (1.0 - (1.0 - k / 10.0) * (1.0 - k / 10.0));
      float a = abs(invert - tap(uv + reach(direction * r)).a);
      if (a >= 0.5) {
        best = min(best, mix(before.x, r, (0.5 - before.y) / max(a - before.y, 0.0001)));
        break;
      }
      before = vec2(r, a);
    }
  }
  return best * 0.99361;
}
float band(vec2 uv, float width, float invert) {
  if (width <= 0.0) { return 0.0; }
  float pixel = uInputSize.x * uInputPixel.z / uScale;
  return saturate((width - edgeDistance(uv, width + pixel, invert, pixel)) / pixel + 0.5) * uOpacity;
}
vec4 shade(vec2 uv) {
  return behind(paintInside(tap(uv), uColor, band(uv, uWIn, 1.0), uBlend), covered(uColor, band(uv, uWOut, 0.0)));
}`

export function createStrokeStyleFilter({ color, width, position, opacity, blend }: Settings): ShaderFilter {
  const whole = numberOf(width, 0, 0)
  const uWIn = position === 'inside' ? whole : position === 'center' ? whole / 2 : 0
  const uWOut = whole - uWIn
  const values = { uColor: rgbOf(color, '#000000'), uWOut, uWIn, uOpacity: shareOf(opacity, 1) }
  const options = { reach: uWOut + 2 }
  return new ShaderFilter('layer-style-stroke', strokeCode, { ...values, uBlend: blendModeIndex(blend) }, options)
}

/** The slope comes from 128 reads around the pixel: taken from its neighbours, it would show steps along curves. */
const bevelCode = `${styleCode}
vec2 slope(vec2 uv, float radius) {
  vec2 rise = vec2(0.0);
  float run = 0.0;
  for (float ring = 0.0; ring < 8.0; ring += 1.0) {
    float share = (ring + 0.5) / 8.0;
    float weight = share * exp(-2.0 * share * share);
    vec2 p = turned(vec2(radius * share, 0.0), ring * 0.04908739);
    for (float ray = 0.0; ray < 16.0; ray += 1.0) {
      rise += p * tap(uv + reach(p)).a * weight;
      run += dot(p, p) * 0.5 * weight;
      p = vec2(p.x * 0.92387953 - p.y * 0.38268343, p.x * 0.38268343 + p.y * 0.92387953);
    }
  }
  return rise / max(run, 0.00001);
}
vec2 lit(vec2 tilt) {
  float change = dot(normalize(vec3(-tilt, 1.0)), uLight) - uLight.z;
  return saturate(vec2(change / max(1.0 - uLight.z, 0.05), -change / max(uLight.z, 0.05))) * vec2(uHiOpacity, uLoOpacity);
}
vec4 shade(vec2 uv) {
  vec4 base = tap(uv);
  if (uSize + uSoften < 0.5 || mix(uOutside, uInside, base.a) == 0.0) { return base; }
  vec2 tilt = slope(uv, uSize + uSoften) * uSize * uDepth;
  vec2 inner = lit(tilt) * uInside;
  vec2 outer = lit(tilt * uOutside);
  vec4 top = paintInside(paintInside(base, uHiColor, inner.x, uHiBlend), uLoColor, inner.y, uLoBlend);
  return behind(top, covered(uHiColor, outer.x) + covered(uLoColor, outer.y));
}`

/** Whether a style shades inside the contour, and which way the ground tilts outside it. */
const bevelSides = new Map<unknown, [inside: number, outside: number]>([
  ['outer', [0, 1]],
  ['outer_bevel', [0, 1]],
  ['emboss', [1, 1]],
  ['pillow', [1, -1]],
  ['pillow_emboss', [1, -1]],
])

export function createBevelStyleFilter(style: Settings): ShaderFilter {
  const [uInside, uOutside] = bevelSides.get(style['style']) ?? [1, 0]
  const [angle, altitude] = [radiansOf(style['angle'], 120), radiansOf(numberOf(style['altitude'], 30, 0, 90))]
  const values = {
    // The angle counts against the clock, and y runs down.
    uLight: [Math.cos(angle) * Math.cos(altitude), -Math.sin(angle) * Math.cos(altitude), Math.sin(altitude)],
    uInside,
    uHiColor: rgbOf(style['highlightColor'], '#ffffff'),
    uOutside,
    uLoColor: rgbOf(style['shadowColor'], '#000000'),
    uSize: numberOf(style['size'], 5, 0),
    uSoften: numberOf(style['soften'], 0, 0),
    uDepth: numberOf(style['depth'], 1, 0) * (style['direction'] === 'down' ? -1 : 1),
    uHiOpacity: shareOf(style['highlightOpacity'], 0.75),
    uHiBlend: blendModeIndex(style['highlightBlend'], 'screen'),
    uLoOpacity: shareOf(style['shadowOpacity'], 0.75),
    uLoBlend: blendModeIndex(style['shadowBlend'], 'multiply'),
  }
  return new ShaderFilter('layer-style-bevel', bevelCode, values, { reach: values.uSize + values.uSoften + 1 })
}
