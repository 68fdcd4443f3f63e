import { numberOf, radiansOf, type Settings } from './settings.ts'
import { ShaderFilter, type ShaderOptions } from './ShaderFilter.ts'

/** A bell along one direction. Small ones read every pixel; large ones spread 49 reads over their width. */
export const gaussianCode = `
vec4 gaussian(vec2 uv, vec2 direction, float sigma) {
  float pixels = sigma * uScale * uInputPixel.x * uInputSize.z;
  if (pixels < 0.2) { return tap(uv); }
  float count = min(24.0, ceil(pixels * 3.0));
  vec4 sum = tap(uv);
  float total = 1.0;
  for (float i = 1.0; i <= count; i += 1.0) {
    float x = 3.0 * i / count;
    float weight = exp(-0.5 * x * x);
    vec2 offset = reach(direction * sigma * x);
    sum += (tap(uv + offset) + tap(uv - offset)) * weight;
    total += 2.0 * weight;
  }
  return sum / total;
}`

const passCode = `${gaussianCode}
vec4 shade(vec2 uv) { return gaussian(uv, uDirection, uSigma); }`

/** With `keepsEdges` a picture stays solid up to its border instead of fading out across it. */
export const createGaussianBlur = (uSigma: number, { keepsEdges = false } = {}): ShaderFilter[] => [
  new ShaderFilter('gaussian', passCode, { uDirection: [1, 0], uSigma }, { reach: keepsEdges ? 0 : 3 * uSigma }),
  new ShaderFilter('gaussian', passCode, { uDirection: [0, 1], uSigma }),
]

/** The mean of the input along `vec2 trail(vec2 place, float t)`, for t from 0 to 1. */
const smear = (trail: string) => `
vec2 trail(vec2 place, float t) { ${trail} }
vec4 shade(vec2 uv) {
  vec2 place = placeOf(uv);
  float shift = random(uv * uInputPixel.xy);
  vec4 sum = vec4(0.0);
  for (float i = 0.0; i < 32.0; i += 1.0) { sum += tap(uvOf(trail(place, (i + shift) / 32.0))); }
  return sum / 32.0;
}`

export function createMotionBlurFilter({ angle, distance }: Settings): ShaderFilter {
  const code = smear('return place + vec2(cos(uAngle), sin(uAngle)) * uDistance * (t - 0.5);')
  const uDistance = numberOf(distance, 0, 0)
  return new ShaderFilter('motionBlur', code, { uAngle: radiansOf(angle), uDistance }, { reach: uDistance })
}

const towardsCenter = smear(`
  vec2 away = place - uCenter * uFrame;
  return place - away * uAmount * t * saturate(1.0 - uInnerRadius / max(length(away), 0.001));`)

/** Streaks from a centre, which is given in fractions of the frame. */
export const createZoomBlur = (
  values: { uAmount: number; uCenter: number[]; uInnerRadius: number },
  frame?: ShaderOptions['frame'],
): ShaderFilter => new ShaderFilter('zoomBlur', towardsCenter, values, { frame })

/** Turns about the centre, by `amount` half degrees. */
export function createRadialBlurFilter({ amount, centerX, centerY }: Settings, frame?: ShaderOptions['frame']) {
  const code = smear('return uCenter * uFrame + turned(place - uCenter * uFrame, radians(uAmount * 0.5) * (t - 0.5));')
  const uCenter = [numberOf(centerX, 0.5), numberOf(centerY, 0.5)]
  return new ShaderFilter('radialBlur', code, { uAmount: numberOf(amount, 0), uCenter }, { frame })
}
