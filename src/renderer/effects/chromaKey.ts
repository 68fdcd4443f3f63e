import { rgbOf, shareOf, type Settings } from './settings.ts'
import { ShaderFilter } from './ShaderFilter.ts'

/** Compares colours without their brightness, so that shadows on the screen go with it. */
const code = `
vec2 chroma(vec3 color) { return vec2(color.b - luma(color), color.r - luma(color)) * vec2(0.564, 0.713); }
vec4 shade(vec2 uv) {
  vec4 base = tap(uv);
  vec3 color = straight(base);
  vec2 key = chroma(uKeyColor);
  float apart = distance(chroma(color), key) - uThreshold * 0.7;
  float kept = smoothstep(0.0, 0.002 + uEdge * 0.3, apart);
  float tinted = saturate(dot(chroma(color), key) / max(dot(key, key), 0.0001));
  return covered(color - (uKeyColor - luma(uKeyColor)) * tinted * uSpill, base.a * kept);
}`

const valuesOf = ({ color, threshold, spill, edge }: Settings) => ({
  uKeyColor: rgbOf(color, '#00ff00'),
  uThreshold: shareOf(threshold, 0.4),
  uSpill: shareOf(spill, 0.5),
  uEdge: shareOf(edge, 0.1),
})

export class ChromaKeyFilter extends ShaderFilter {
  constructor(settings: Settings = {}) {
    super('chroma-key', code, valuesOf(settings))
  }

  /** While its sliders move, nothing is made anew. */
  update(settings: Settings): void {
    Object.assign(this.values, valuesOf(settings))
  }

  get keyColor(): number[] {
    return [...(this.values['uKeyColor'] as Iterable<number>)]
  }
  get threshold(): number {
    return this.values['uThreshold'] as number
  }
}
