import {
  Filter,
  Matrix,
  Texture,
  TexturePool,
  UniformGroup,
  type Bounds,
  type FilterSystem,
  type RenderSurface,
} from 'pixi.js'
import { beforeDrawing, bindFilterGeometry, type Frame, type FilterGeometryBinding } from './placement.ts'
import { gpuType, programsOf } from './programs.ts'

type Values = Record<string, number | readonly number[]>

export interface ShaderOptions {
  /** How far it draws beyond its input, in design units. */
  reach?: number
  /** The box that `placeOf` measures from; the node's own when absent. */
  frame?: Frame | undefined
  /** What `readMap` reads: a table, or the input after these filters. The filter owns either. */
  map?: Texture | readonly Filter[]
}

/** Beyond this, a far zoom would ask for textures that no graphics card has. */
const MAX_PADDING = 512

const geometry: Values = { uToPlace: [1, 0, 0, 1], uToUv: [1, 0, 0, 1], uOrigin: [0, 0], uFrame: [1, 1], uScale: 1 }
const sizeOf = (value: Values[string]) => (typeof value === 'number' ? 1 : value.length)

function uniformGroup(values: Values): UniformGroup {
  const entries = Object.entries(values).map(([name, value]) => {
    if (![value].flat().every(Number.isFinite)) throw new Error(`${name} is no number`)
    return [name, { value: typeof value === 'number' ? value : new Float32Array(value), type: gpuType(sizeOf(value)) }]
  })
  return new UniformGroup(Object.fromEntries(entries))
}

/** A filter of our own program, which measures in design units. */
export class ShaderFilter extends Filter {
  readonly values: Record<string, unknown>
  private readonly options: ShaderOptions
  private readonly passes: readonly Filter[]
  private placement: FilterGeometryBinding | null = null

  constructor(name: string, code: string, given: Values = {}, options: ShaderOptions = {}) {
    const all = { ...geometry, ...given }
    const uniforms = Object.fromEntries(Object.entries(all).map(([key, value]) => [key, sizeOf(value)]))
    const values = uniformGroup(all)
    const { map } = options
    super({
      ...programsOf({ name, code, uniforms }),
      resources: { values, ...(map && { uMapTexture: (map instanceof Texture ? map : Texture.WHITE).source }) },
      blendRequired: code.includes('readBack('),
      resolution: 'inherit',
      antialias: 'inherit',
    })
    this.values = values.uniforms
    this.options = options
    this.passes = map instanceof Texture ? [] : (map ?? [])
    this.once('destroy', () => {
      for (const pass of this.passes) pass.destroy()
      // Later than the filter itself, which is still bound to it.
      if (map instanceof Texture) queueMicrotask(() => map.destroy(true))
    })
    beforeDrawing(this, (placement) => this.fit(placement))
  }

  private fit(placement: FilterGeometryBinding): void {
    this.placement = placement
    for (const pass of this.passes) bindFilterGeometry(pass, placement)
    const own = Math.ceil((this.options.reach ?? 0) * placement.designScale)
    this.padding = Math.min(MAX_PADDING, own + this.passes.reduce((sum, { padding }) => sum + padding, 0))
  }

  private writeGeometry(system: FilterSystem, { source }: Texture): void {
    if (!this.placement) return
    const { bounds } = (system as unknown as { _activeFilterData: { bounds: Bounds } })._activeFilterData
    const { x, y, width, height } = this.options.frame ?? this.placement.frame()
    const toPlace = new Matrix(source.width, 0, 0, source.height, bounds.minX, bounds.minY)
      .prepend(this.placement.matrix.clone().invert())
      .translate(-x, -y)
    const toUv = toPlace.clone().invert()
    Object.assign(this.values, {
      uToPlace: [toPlace.a, toPlace.b, toPlace.c, toPlace.d],
      uToUv: [toUv.a, toUv.b, toUv.c, toUv.d],
      uOrigin: [toPlace.tx, toPlace.ty],
      uFrame: [width || 1, height || 1],
      uScale: this.placement.designScale,
    })
  }

  override apply(system: FilterSystem, input: Texture, output: RenderSurface, clear: boolean): void {
    this.writeGeometry(system, input)
    const borrowed: Texture[] = []
    for (const pass of this.passes) {
      const result = TexturePool.getSameSizeTexture(input)
      pass.apply(system, borrowed.at(-1) ?? input, result, true)
      borrowed.push(result)
    }
    if (borrowed.length) this.resources['uMapTexture'] = borrowed.at(-1)!.source
    system.applyFilter(this, input, output, clear)
    // The pool ends its textures when it likes, and with them whatever is still bound to one.
    if (borrowed.length) this.resources['uMapTexture'] = Texture.WHITE.source
    for (const texture of borrowed) TexturePool.returnTexture(texture)
  }
}
