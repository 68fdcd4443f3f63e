import {
  Container,
  Geometry,
  GlProgram,
  GpuProgram,
  Matrix,
  Mesh,
  Shader,
  UniformGroup,
  type Rectangle,
  type RenderTexture,
} from 'pixi.js'
import type { NodePose, UnitPose } from '../engine/types.ts'
import { poseNode } from './poses.ts'

/** More moments than this can't be told apart. */
export const MOST_SAMPLES = 16

const vertex = `#version 300 es
precision highp float;
in vec2 aPosition;
out vec2 vPosition;
out vec4 vColor;
uniform mat3 uProjectionMatrix;
uniform mat3 uWorldTransformMatrix;
uniform vec4 uWorldColorAlpha;
uniform mat3 uTransformMatrix;
uniform vec4 uColor;
void main(void) {
  mat3 place = uProjectionMatrix * uWorldTransformMatrix * uTransformMatrix;
  gl_Position = vec4((place * vec3(aPosition, 1.0)).xy, 0.0, 1.0);
  vPosition = aPosition;
  vColor = uWorldColorAlpha * uColor;
}`

const fragment = `#version 300 es
precision highp float;
in vec2 vPosition;
in vec4 vColor;
out vec4 finalColor;
uniform vec4 uM[${2 * MOST_SAMPLES}];
uniform vec4 uMap;
uniform vec4 uClip;
uniform vec4 uParams;
uniform sampler2D uLo;
uniform sampler2D uHi;
void main(void) {
  vec4 sum = vec4(0.0);
  int count = int(uParams.x + 0.5);
  for (int i = 0; i < ${MOST_SAMPLES}; i++) {
    if (i >= count) break;
    vec4 r0 = uM[2 * i];
    vec4 r1 = uM[2 * i + 1];
    vec2 uv = vec2(dot(r0.xy, vPosition) + r0.z, dot(r1.xy, vPosition) + r1.z) * uMap.xy + uMap.zw;
    if (any(lessThan(uv, uClip.xy)) || any(greaterThan(uv, uClip.zw))) continue;
    sum += r0.w * mix(textureLod(uLo, uv, 0.0), textureLod(uHi, uv, 0.0), uParams.y);
  }
  finalColor = sum * vColor;
}`

const wgsl = `struct GlobalUniforms {
  uProjectionMatrix: mat3x3<f32>,
  uWorldTransformMatrix: mat3x3<f32>,
  uWorldColorAlpha: vec4<f32>,
  uResolution: vec2<f32>,
}
struct LocalUniforms {
  uTransformMatrix: mat3x3<f32>,
  uColor: vec4<f32>,
  uRound: f32,
}
struct ProxyUniforms {
  uM: array<vec4<f32>, ${2 * MOST_SAMPLES}>,
  uMap: vec4<f32>,
  uClip: vec4<f32>,
  uParams: vec4<f32>,
}
@group(0) @binding(0) var<uniform> globalUniforms: GlobalUniforms;
@group(1) @binding(0) var<uniform> localUniforms: LocalUniforms;
@group(2) @binding(0) var<uniform> proxyUniforms: ProxyUniforms;
@group(2) @binding(1) var uLo: texture_2d<f32>;
@group(2) @binding(2) var uHi: texture_2d<f32>;
@group(2) @binding(3) var uSampler: sampler;
struct VSOutput {
  @builtin(position) position: vec4<f32>,
  @location(0) local: vec2<f32>,
  @location(1) color: vec4<f32>,
}
@vertex
fn mainVertex(@location(0) aPosition: vec2<f32>) -> VSOutput {
  let place = globalUniforms.uProjectionMatrix * globalUniforms.uWorldTransformMatrix * localUniforms.uTransformMatrix;
  let position = vec4<f32>((place * vec3<f32>(aPosition, 1.0)).xy, 0.0, 1.0);
  return VSOutput(position, aPosition, globalUniforms.uWorldColorAlpha * localUniforms.uColor);
}
@fragment
fn mainFragment(input: VSOutput) -> @location(0) vec4<f32> {
  var sum = vec4<f32>(0.0);
  let count = min(i32(proxyUniforms.uParams.x + 0.5), ${MOST_SAMPLES});
  let map = proxyUniforms.uMap;
  let clip = proxyUniforms.uClip;
  for (var i = 0; i < count; i++) {
    let r0 = proxyUniforms.uM[2 * i];
    let r1 = proxyUniforms.uM[2 * i + 1];
    let uv = vec2<f32>(dot(r0.xy, input.local) + r0.z, dot(r1.xy, input.local) + r1.z) * map.xy + map.zw;
    if (any(uv < clip.xy) || any(uv > clip.zw)) { continue; }
    let low = textureSampleLevel(uLo, uSampler, uv, 0.0);
    sum += r0.w * mix(low, textureSampleLevel(uHi, uSampler, uv, 0.0), proxyUniforms.uParams.y);
  }
  return sum * input.color;
}`

/** Where a piece lies in the textures of its bank. */
export interface BlurBankCell {
  frame: Rectangle
  /** Of the frame's corner, from the node's own origin. */
  x: number
  y: number
}
/** The two strengths of blur on either side of the one that is wanted. */
export interface BlurLevels {
  low: RenderTexture
  high: RenderTexture
  mix: number
}

function createShader({ source }: RenderTexture): Shader {
  const vector = () => ({ value: new Float32Array(4), type: 'vec4<f32>' as const })
  return new Shader({
    glProgram: GlProgram.from({ name: 'text-build-proxy', vertex, fragment }),
    gpuProgram: GpuProgram.from({
      name: 'text-build-proxy',
      vertex: { source: wgsl, entryPoint: 'mainVertex' },
      fragment: { source: wgsl, entryPoint: 'mainFragment' },
    }),
    resources: {
      proxyUniforms: new UniformGroup({
        uM: { value: new Float32Array(8 * MOST_SAMPLES), type: 'vec4<f32>', size: 2 * MOST_SAMPLES },
        uMap: vector(),
        uClip: vector(),
        uParams: vector(),
      }),
      uLo: source,
      uHi: source,
      uSampler: source.style,
    },
  })
}

/** Draws a blurred or smeared piece in place of its node, in one go. */
export class BlurProxy {
  readonly mesh: Mesh<Geometry, Shader>
  private readonly posed = new Container()

  constructor(texture: RenderTexture) {
    const aPosition = { buffer: new Float32Array(8), format: 'float32x2' as const }
    const geometry = new Geometry({ attributes: { aPosition }, indexBuffer: new Uint32Array([0, 1, 2, 0, 2, 3]) })
    const shader = createShader(texture)
    this.mesh = new Mesh<Geometry, Shader>({ geometry, shader, label: 'text-build-proxy' })
    this.mesh.once('destroyed', () => {
      geometry.destroy(true)
      shader.destroy()
    })
  }

  /** The average of all poses: what the eye sees while the shutter is open. */
  draw(node: Container, rest: NodePose, cell: BlurBankCell, poses: readonly UnitPose[], levels: BlurLevels): void {
    const { mesh } = this
    const { resources } = mesh.shader!
    const { uniforms } = resources['proxyUniforms'] as { uniforms: Record<string, Float32Array> }
    const bounds = { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity }
    const samples = poses.slice(-MOST_SAMPLES)
    let count = 0
    for (const pose of samples) {
      const place = this.composeUnitPose(node, rest, pose)
      const weight = (rest.alpha * Math.max(0, pose.alpha)) / samples.length
      // What is squeezed to nothing has no way back from the slide to the piece.
      if (!weight || Math.abs(place.a * place.d - place.b * place.c) < 1e-9) continue
      grow(bounds, place, cell)
      const { a, b, c, d, tx, ty } = place.invert()
      uniforms['uM']!.set([a, c, tx, weight, b, d, ty, 0], 8 * count++)
    }
    const { width, height } = levels.low.source
    const { frame, x, y } = cell
    uniforms['uMap']!.set([1 / width, 1 / height, (frame.x - x) / width, (frame.y - y) / height])
    uniforms['uClip']!.set([frame.x / width, frame.y / height, frame.right / width, frame.bottom / height])
    uniforms['uParams']!.set([count, levels.mix])
    resources['uLo'] = levels.low.source
    resources['uHi'] = levels.high.source
    const { left, top, right, bottom } = count ? bounds : { left: 0, top: 0, right: 0, bottom: 0 }
    mesh.geometry.getBuffer('aPosition').data = new Float32Array([left, top, right, top, right, bottom, left, bottom])
    mesh.blendMode = node.blendMode
    mesh.visible = true
  }

  private composeUnitPose(node: Container, rest: NodePose, pose: UnitPose): Matrix {
    this.posed.pivot.copyFrom(node.pivot)
    poseNode(this.posed, rest, pose)
    this.posed.updateLocalTransform()
    return this.posed.localTransform.clone()
  }
}

function grow(
  bounds: { left: number; top: number; right: number; bottom: number },
  place: Matrix,
  { x, y, frame: { width, height } }: BlurBankCell,
): void {
  for (const corner of [
    { x, y },
    { x: x + width, y },
    { x, y: y + height },
    { x: x + width, y: y + height },
  ]) {
    const at = place.apply(corner)
    bounds.left = Math.min(bounds.left, at.x)
    bounds.top = Math.min(bounds.top, at.y)
    bounds.right = Math.max(bounds.right, at.x)
    bounds.bottom = Math.max(bounds.bottom, at.y)
  }
}
