import { GlProgram, GpuProgram } from 'pixi.js'

/**
 * A filter's program is written once, in the part of GLSL that differs from WGSL in spelling only: floats and float
 * vectors, one declaration to a statement, braces around every branch, no `?:`, no assignment to a swizzle or an
 * argument, and `saturate` in place of clamping a vector. It defines `vec4 shade(vec2 uv)`; colours are premultiplied.
 */
export interface ProgramSource {
  name: string
  code: string
  /** The number of components of each uniform, in their order. */
  uniforms: Record<string, number>
}

const library = `
vec4 tap(vec2 uv) { return readInput(clamp(uv, uInputClamp.xy, uInputClamp.zw)); }
vec3 straight(vec4 color) { if (color.a < 0.001) { return vec3(0.0); } return color.rgb / color.a; }
vec4 covered(vec3 color, float alpha) { return vec4(saturate(color) * alpha, alpha); }
float luma(vec3 color) { return dot(color, vec3(0.299, 0.587, 0.114)); }
vec2 turned(vec2 p, float angle) { return vec2(p.x * cos(angle) - p.y * sin(angle), p.x * sin(angle) + p.y * cos(angle)); }
vec2 reach(vec2 offset) { return offset * uScale * uInputSize.zw; }
vec2 placeOf(vec2 uv) { return uToPlace.xy * uv.x + uToPlace.zw * uv.y + uOrigin; }
vec2 uvOf(vec2 place) { vec2 p = place - uOrigin; return uToUv.xy * p.x + uToUv.zw * p.y; }
float random(vec2 p) {
  vec3 q = fract(p.xyx * 0.1031);
  q += dot(q, q.yzx + 33.33);
  return fract((q.x + q.y) * q.z);
}`

/** Functions that read a texture. Level 0 by name: WGSL takes no other read after a branch on what was read. */
const readers = { readInput: 'uTexture', readMap: 'uMapTexture', readBack: 'uBackTexture' }
const readersOf = (code: string) => Object.entries(readers).filter(([name]) => code.includes(`${name}(`))

const glVertex = `#version 300 es
in vec2 aPosition;
out vec2 vTextureCoord;
uniform vec4 uInputSize;
uniform vec4 uOutputFrame;
uniform vec4 uOutputTexture;
void main() {
  vec2 p = (aPosition * uOutputFrame.zw + uOutputFrame.xy) * 2.0 / uOutputTexture.xy - 1.0;
  gl_Position = vec4(p.x, p.y * uOutputTexture.z, 0.0, 1.0);
  vTextureCoord = aPosition * uOutputFrame.zw * uInputSize.zw;
}`

const glType = (size: number) => (size === 1 ? 'float' : `vec${size}`)
export const gpuType = (size: number) => (size === 1 ? 'f32' : (`vec${size}<f32>` as 'vec4<f32>'))

function toGlsl({ code, uniforms }: ProgramSource): string {
  const declared = Object.entries({ uInputSize: 4, uInputPixel: 4, uInputClamp: 4, ...uniforms })
  const read = ([name, texture]: [string, string]) =>
    `uniform sampler2D ${texture};\nvec4 ${name}(vec2 uv) { return textureLod(${texture}, uv, 0.0); }`
  return `#version 300 es
#define saturate(x) clamp(x, 0.0, 1.0)
in vec2 vTextureCoord;
out vec4 finalColor;
${declared.map(([name, size]) => `uniform ${glType(size)} ${name};`).join('\n')}
${readersOf(library + code)
  .map(read)
  .join('\n')}
${library}
${code}
void main() { finalColor = shade(vTextureCoord); }`
}

const gpuStart = `struct GlobalFilterUniforms {
  uInputSize: vec4<f32>,
  uInputPixel: vec4<f32>,
  uInputClamp: vec4<f32>,
  uOutputFrame: vec4<f32>,
  uGlobalFrame: vec4<f32>,
  uOutputTexture: vec4<f32>,
};
@group(0) @binding(0) var<uniform> gfu: GlobalFilterUniforms;
@group(0) @binding(2) var uSampler: sampler;
@group(1) @binding(0) var<uniform> values: Values;
struct VSOutput {
  @builtin(position) position: vec4<f32>,
  @location(0) uv: vec2<f32>,
};
@vertex
fn mainVertex(@location(0) aPosition: vec2<f32>) -> VSOutput {
  let p = (aPosition * gfu.uOutputFrame.zw + gfu.uOutputFrame.xy) * 2.0 / gfu.uOutputTexture.xy - 1.0;
  return VSOutput(vec4(p.x, p.y * gfu.uOutputTexture.z, 0.0, 1.0), aPosition * gfu.uOutputFrame.zw * gfu.uInputSize.zw);
}
@fragment
fn mainFragment(@location(0) uv: vec2<f32>) -> @location(0) vec4<f32> { return shade(uv); }`

const bindings: Record<string, string> = {
  uTexture: '@group(0) @binding(1)',
  uBackTexture: '@group(0) @binding(3)',
  uMapTexture: '@group(1) @binding(1)',
}

const respell = (code: string): string =>
  code
    .replaceAll(/\b(float|vec\d) (\w+)\(([^)]*)\) \{/g, (_all, type: string, name: string, list: string) => {
      return `fn ${name}(${list.replaceAll(/(\w+) (\w+)/g, '$2: $1')}) -> ${type} {`
    })
    .replaceAll(/\b(float|vec\d) (\w+) =/g, 'var $2: $1 =')
    .replaceAll(/\bfloat\b/g, 'f32')
    .replaceAll(/\bvec\d\b/g, '$&<f32>')
    .replaceAll(
      /\bu[A-Z_]\w*/g,
      (name) => `${name.startsWith('uInput') && /Size|Pixel|Clamp/.test(name) ? 'gfu' : 'values'}.${name}`,
    )

function toWgsl({ code, uniforms }: ProgramSource): string {
  const fields = Object.entries(uniforms).map(([name, size]) => `  ${name}: ${gpuType(size)},`)
  const read = ([name, texture]: [string, string]) => `${bindings[texture]} var ${texture}: texture_2d<f32>;
fn ${name}(uv: vec2<f32>) -> vec4<f32> { return textureSampleLevel(${texture}, uSampler, uv, 0.0); }`
  return `struct Values {\n${fields.join('\n')}\n};
${gpuStart}
${readersOf(library + code)
  .map(read)
  .join('\n')}
${respell(library + code)}`
}

const programs = new Map<string, { glProgram: GlProgram; gpuProgram: GpuProgram }>()

/** The program for both back ends, shared by all filters of its name. */
export function programsOf(source: ProgramSource): { glProgram: GlProgram; gpuProgram: GpuProgram } {
  const { name } = source
  const known = programs.get(name)
  if (known) return known
  const wgsl = toWgsl(source)
  const made = {
    glProgram: GlProgram.from({
      name,
      vertex: glVertex,
      fragment: toGlsl(source),
      preferredFragmentPrecision: 'highp',
    }),
    gpuProgram: GpuProgram.from({
      name,
      vertex: { source: wgsl, entryPoint: 'mainVertex' },
      fragment: { source: wgsl, entryPoint: 'mainFragment' },
    }),
  }
  programs.set(name, made)
  return made
}
