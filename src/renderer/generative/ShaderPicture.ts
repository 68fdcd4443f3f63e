import {
  Geometry,
  GlProgram,
  GpuProgram,
  Mesh,
  Shader,
  UniformGroup,
  type Renderer,
  type RenderTexture,
  type Texture,
} from 'pixi.js'
import { drawInto } from '../gpu/targets.ts'
import type { LoadedShader } from './loadShader.ts'

interface UniformEntry {
  name: string
  type: 'f32' | 'vec2<f32>' | 'vec4<f32>'
  /** Of an array; 1 otherwise. */
  size: number
}

interface TextureEntry {
  name: string
  sampler: string
}

/** One fragment program in both languages. It reads `vUV`, from the top left, and writes premultiplied colour. */
export interface ShaderModule {
  glsl: string
  wgsl: string
  uniforms: UniformEntry[]
  textures: TextureEntry[]
}
export type UniformValues = Record<string, number | readonly number[] | undefined>

// The first row of a texture lies at the bottom of the clip space in one back end, and at its top in the other.
const glVertex = `#version 300 es
in vec2 aPosition;
out vec2 vUV;
void main() {
  vUV = aPosition;
  gl_Position = vec4(aPosition * 2.0 - 1.0, 0.0, 1.0);
}`
const gpuVertex = `struct Corner {
  @builtin(position) position: vec4<f32>,
  @location(0) uv: vec2<f32>,
};
@vertex
fn mainVertex(@location(0) aPosition: vec2<f32>) -> Corner {
  return Corner(vec4(aPosition.x * 2.0 - 1.0, 1.0 - aPosition.y * 2.0, 0.0, 1.0), aPosition);
}`

function programsOf({ name, module }: LoadedShader) {
  const glProgram = GlProgram.from({
    name,
    vertex: glVertex,
    fragment: module.glsl,
    preferredFragmentPrecision: 'highp',
  })
  const gpuProgram = GpuProgram.from({
    name,
    vertex: { source: gpuVertex, entryPoint: 'mainVertex' },
    fragment: { source: module.wgsl, entryPoint: 'mainFragment' },
  })
  return { glProgram, gpuProgram }
}

const components = { f32: 1, 'vec2<f32>': 2, 'vec4<f32>': 4 }

function uniformGroupOf({ uniforms }: ShaderModule): UniformGroup {
  const entries = uniforms.map(({ name, type, size }) => {
    const value = type === 'f32' ? 0 : new Float32Array(components[type] * size)
    return [name, { type, size, value }]
  })
  return new UniformGroup(Object.fromEntries(entries))
}

/** Paints a whole texture with one program. */
export class ShaderPicture {
  private readonly uniforms: UniformGroup
  private readonly mesh: Mesh<Geometry, Shader>

  constructor(loaded: LoadedShader, given: Record<string, Texture> = {}) {
    const textures = { ...loaded.textures, ...given }
    this.uniforms = uniformGroupOf(loaded.module)
    const bound = loaded.module.textures.flatMap(({ name, sampler }) => {
      const { source } = textures[name]!
      return [
        [name, source],
        [sampler, source.style],
      ]
    })
    const shader = new Shader({
      ...programsOf(loaded),
      resources: { global: this.uniforms, ...Object.fromEntries(bound) },
    })
    const geometry = new Geometry({
      attributes: { aPosition: [0, 0, 1, 0, 1, 1, 0, 1] },
      indexBuffer: [0, 1, 2, 0, 2, 3],
    })
    this.mesh = new Mesh({ geometry, shader })
  }

  /** Values that the program doesn't declare are passed over. */
  draw(renderer: Renderer, target: RenderTexture, values: UniformValues): void {
    if (renderer.name === 'canvas') throw new Error('This computer draws without WebGL.')
    const { uniforms } = this.uniforms
    for (const [name, held] of Object.entries(uniforms)) {
      const value = values[name]
      if (typeof value === 'number') uniforms[name] = value
      else if (value && held instanceof Float32Array) held.set(value.slice(0, held.length))
    }
    this.uniforms.update()
    drawInto(renderer, this.mesh, target)
  }

  /** Before the textures that it reads. The programs stay for the next one. */
  destroy(): void {
    const { shader, geometry } = this.mesh
    this.mesh.destroy()
    shader!.destroy()
    geometry.destroy(true)
    this.uniforms.buffer?.destroy()
  }
}
