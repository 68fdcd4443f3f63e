/*
 * Draws the GPU passes that split a drawn text into pieces, one program for each pass name. A call
 * to run turns the rectangles into quads, sets the uniforms and input textures of that program's
 * mesh, and renders it into the given target. Meshes are made on first use and kept by name, so
 * shaders are built once while the geometry is replaced on each run. The stage and the placeholder
 * texture are shared by all passes, which therefore run one after another.
 */
import {
  BufferImageSource,
  Container,
  Geometry,
  GlProgram,
  GpuProgram,
  Mesh,
  Shader,
  UniformGroup,
  type Renderer,
  type RenderTexture,
  type TextureSource,
} from 'pixi.js'
import { createTarget } from '../../gpu/targets.ts'
import { glFragment, glVertex } from './programsGl.ts'
import { wgslProgram } from './programsWgsl.ts'
import { isEmptyRect, type Rect } from './rects.ts'
import type { TexelTable } from './tables.ts'

export const passNames = ['label', 'jfaInit', 'jfaStep', 'partition', 'residual', 'copy', 'inkRows', 'inkBox'] as const
export type PassName = (typeof passNames)[number]
type Vector = readonly [number, number?, number?, number?]
/**
 * The texture names as the programs declare them; a shader resource is found by its name, so a
 * change here needs the same change in both languages.
 */
const slots = ['t0', 't1', 't2', 't3', 't4'] as const

export interface Pass {
  name: PassName
  into: RenderTexture
  /** One for each piece, in the target's pixels. */
  rects: readonly Rect[]
  inputs?: Partial<Record<(typeof slots)[number], TextureSource>>
  uA?: Vector
  uB?: Vector
  /** Adds to what the target holds. */
  keeps?: boolean
}

/** Read as they are: no filtering, no premultiplied alpha. */
export const createDataSource = ({ bytes, width, height }: TexelTable): TextureSource =>
  new BufferImageSource({
    resource: bytes,
    width,
    height,
    format: 'rgba8unorm',
    alphaMode: 'no-premultiply-alpha',
    scaleMode: 'nearest',
  })

/** A target of exactly so many pixels: what is divided by a resolution and multiplied again may lose one. */
export function createPixelTarget(label: string, width: number, height: number, resolution = 1): RenderTexture {
  // The size comes in pixels, but targets are measured in logical units: 300 pixels at resolution
  // 2 make a width of 150.
  const size = { width: width / resolution, height: height / resolution }
  const target = createTarget({ label, ...size, resolution })
  target.source.resize(size.width, size.height, resolution)
  return target
}

/**
 * Builds one quad of four corners and two triangles for each rectangle that isn't empty. The
 * number in aUV is the index in the full list, taken before the empty ones are dropped, because
 * the programs look up their table row by it. With the second of three rectangles empty, the third
 * gets corners 4 to 7 but still carries number 2.
 */
function createGeometry(rects: readonly Rect[], resolution: number): Geometry {
  const filled = [...rects.entries()].filter(([, rect]) => !isEmptyRect(rect))
  const positions = filled.flatMap(([, { x0, y0, x1, y1 }]) => [x0, y0, x1, y0, x1, y1, x0, y1])
  const units = filled.flatMap(([unit]) => [unit, 0, unit, 0, unit, 0, unit, 0])
  const indices = filled.flatMap((_quad, index) => [0, 1, 2, 0, 2, 3].map((corner) => index * 4 + corner))
  return new Geometry({
    attributes: {
      aPosition: { buffer: new Float32Array(positions.map((value) => value / resolution)), format: 'float32x2' },
      aUV: { buffer: new Float32Array(units), format: 'float32x2' },
    },
    indexBuffer: new Uint32Array(indices),
  })
}

/**
 * Builds the program in both languages from the same resource names. WGSL sees the uniform group
 * as the variable plateUniforms, GLSL sees uA and uB as single uniforms. Every texture slot starts
 * with the placeholder, so that none is unbound.
 */
function createShader(name: PassName, nothing: TextureSource): Shader {
  const source = wgslProgram(name)
  return new Shader({
    glProgram: GlProgram.from({ name: `plate-${name}`, vertex: glVertex, fragment: glFragment(name) }),
    gpuProgram: GpuProgram.from({
      name: `plate-${name}`,
      vertex: { source, entryPoint: 'mainVertex' },
      fragment: { source, entryPoint: 'mainFragment' },
    }),
    resources: {
      plateUniforms: new UniformGroup({
        uA: { value: new Float32Array(4), type: 'vec4<f32>' },
        uB: { value: new Float32Array(4), type: 'vec4<f32>' },
      }),
      ...Object.fromEntries(slots.map((slot) => [slot, nothing])),
    },
  })
}

/** Runs the programs that cut a text into pieces. */
export class PlatePasses {
  count = 0
  private readonly meshes = new Map<PassName, Mesh<Geometry, Shader>>()
  private readonly stage = new Container()
  private readonly nothing = createDataSource({ bytes: new Uint8Array(4), width: 1, height: 1 })

  constructor(private readonly renderer: Renderer) {}

  /**
   * Rectangles that belong to no piece still pass their index as the number; empty ones draw
   * nothing. Without keeps the whole target is cleared to zero first, also outside the rectangles.
   */
  run({ name, into, rects, inputs = {}, uA = [0], uB = [0], keeps = false }: Pass): void {
    const mesh = this.prepare(name, createGeometry(rects, into.source.resolution))
    const { resources } = mesh.shader!
    const { uniforms } = resources['plateUniforms'] as UniformGroup<{ uA: { value: Float32Array; type: 'vec4<f32>' } }>
    // Both are written on each run, so a pass that leaves one out gets zeros and not the values of
    // the run before.
    Object.assign(uniforms, { uA: padded(uA), uB: padded(uB) })
    for (const slot of slots) resources[slot] = inputs[slot] ?? this.nothing
    this.stage.removeChildren()
    this.stage.addChild(mesh)
    this.renderer.render({ container: this.stage, target: into, clear: !keeps, clearColor: [0, 0, 0, 0] })
    // The inputs may end before the next pass.
    for (const slot of slots) resources[slot] = this.nothing
    this.count++
  }

  /**
   * Hands out the mesh of a program with the new geometry. The old geometry is destroyed only
   * after the mesh has let go of it, together with its buffers, or each run would leave some
   * behind on the GPU.
   */
  private prepare(name: PassName, geometry: Geometry): Mesh<Geometry, Shader> {
    const known = this.meshes.get(name)
    if (!known) {
      const mesh = new Mesh<Geometry, Shader>({ geometry, shader: createShader(name, this.nothing) })
      this.meshes.set(name, mesh)
      return mesh
    }
    const before = known.geometry
    known.geometry = geometry
    before.destroy(true)
    return known
  }

  destroy(): void {
    this.stage.removeChildren()
    this.stage.destroy()
    for (const mesh of this.meshes.values()) {
      // Taken out before the mesh is destroyed, because the mesh drops its references then but
      // leaves both objects alive.
      const { geometry, shader } = mesh
      mesh.destroy()
      geometry.destroy(true)
      shader?.destroy()
    }
    this.meshes.clear()
    this.nothing.destroy()
  }
}

/**
 * Fills up to the four floats of a vec4: [5, 2] becomes 5, 2, 0, 0.
 */
const padded = ([x, y = 0, z = 0, w = 0]: Vector): Float32Array => new Float32Array([x, y, z, w])
