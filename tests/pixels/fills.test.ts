import { ColorMatrixFilter } from 'pixi.js'
import { afterEach, expect, test, vi } from 'vitest'
import { createFill } from '../../src/fills/createFill.ts'
import type { Fill } from '../../src/fills/fill.ts'
import { createShapeLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import { createBuildContext } from '../../src/renderer/assembly/buildContext.ts'
import type { BuildContext } from '../../src/renderer/engine/types.ts'
import type { FillStackOptions } from '../../src/renderer/fills/FillCompositor.ts'
import type { FillBox } from '../../src/renderer/fills/fillBox.ts'
import { destroyNode } from '../../src/renderer/gpu/ownership.ts'
import { createTarget } from '../../src/renderer/gpu/targets.ts'
import { rendererPorts } from '../../src/renderer/ports.ts'
import { near, readPicture, testEngine, type Picture } from './picture.ts'

const box = { width: 100, height: 100 }
afterEach(() => vi.restoreAllMocks())

async function context(options: Partial<BuildContext> = {}): Promise<BuildContext> {
  const engine = await testEngine()
  const request = { purpose: 'detached', slideSize: box, scale: 1, ...options } as const
  return { ...createBuildContext(engine, engine.scene(), [], {}, request), ...options }
}
type Way = 'compositeFills' | 'compositeFillsLive'
interface Drawing extends FillStackOptions {
  way?: Way
  box?: FillBox
  ctx?: Partial<BuildContext>
}

async function draw(fills: Fill[], { way = 'compositeFillsLive', ...options }: Drawing = {}): Promise<Picture> {
  const ctx = await context(options.ctx)
  const node = (await ctx.engine.fillCompositor![way](ctx, fills, options.box ?? box, options))!
  const { renderer } = ctx.engine.app!
  const target = createTarget({ label: 'test', ...box, resolution: 1, antialias: true })
  renderer.render({ container: node, target, clear: true, clearColor: [0, 0, 0, 0] })
  const canvas = renderer.extract.canvas(target) as HTMLCanvasElement
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve))
  target.destroy(true)
  destroyNode(node)
  return readPicture(blob!)
}
const fill = (type: string, fields: Partial<Fill> = {}): Fill => ({ ...createFill(type), ...fields })
const color = (value: string, fields: Partial<Fill> = {}) => fill('color', { color: value, ...fields })

/** Left half red, right half blue, or as painted. */
async function pictureUrl(
  width: number,
  height: number,
  paint: (pen: OffscreenCanvasRenderingContext2D) => void = (pen) => {
    pen.fillStyle = '#ff0000'
    pen.fillRect(0, 0, width / 2, height)
    pen.fillStyle = '#0000ff'
    pen.fillRect(width / 2, 0, width / 2, height)
  },
): Promise<string> {
  const canvas = new OffscreenCanvas(width, height)
  paint(canvas.getContext('2d')!)
  return URL.createObjectURL(await canvas.convertToBlob())
}
const [red, green, blue, nothing] = [
  [255, 0, 0, 255],
  [0, 255, 0, 255],
  [0, 0, 255, 255],
  [0, 0, 0, 0],
]

test('a gradient runs at its angle, also where that falls', async () => {
  const stops = [
    { offset: 0, color: '#ff0000', opacity: 1 },
    { offset: 0.5, color: '#ff0000', opacity: 1 },
    { offset: 0.5, color: '#0000ff', opacity: 1 },
    { offset: 1, color: '#0000ff', opacity: 1 },
  ]
  const corners = { topLeft: [10, 10], topRight: [90, 10], bottomLeft: [10, 90], bottomRight: [90, 90] }
  const cases: [angle: number, ends: (keyof typeof corners)[]][] = [
    [0, ['topRight', 'bottomRight']],
    [90, ['topLeft', 'topRight']],
    [180, ['topLeft', 'bottomLeft']],
    [270, ['bottomLeft', 'bottomRight']],
  ]
  for (const [angle, ends] of cases) {
    const picture = await draw([fill('gradient', { gradient: { type: 'linear', angle, colorStops: stops } })])
    const blues = Object.entries(corners).filter(([, [x, y]]) => near(picture.at(x!, y!), blue!))
    expect([angle, blues.map(([name]) => name).sort()]).toEqual([angle, [...ends].sort()])
  }
  const slanted = await draw([fill('gradient', { gradient: { type: 'linear', angle: 45, colorStops: stops } })])
  expect([slanted.at(10, 90), slanted.at(90, 10)]).toEqual([red, blue])
  const disc = await draw([fill('gradient', { gradient: { type: 'radial', radius: 0.4, colorStops: stops } })])
  expect([disc.at(50, 35), disc.at(50, 25), disc.at(2, 2)]).toEqual([red, blue, blue])
})

test('a picture lies in its box as its fill says, and is cut off there', async () => {
  const src = await pictureUrl(200, 100)
  const inside = { ...box, outline: (pen) => pen.rect(0, 0, 80, 80) } satisfies FillBox
  const covered = await draw([fill('image', { image: { src, fit: 'cover' } })], { box: inside })
  expect([covered.at(20, 20), covered.at(70, 20), covered.at(90, 20)]).toEqual([red, blue, nothing])
  const contained = await draw([fill('image', { image: { src, fit: 'contain' } })])
  expect([contained.at(20, 10), contained.at(20, 50), contained.at(80, 50)]).toEqual([nothing, red, blue])
  const turned = { cx: 50, cy: 50, rotation: 90, scale: 0.5 }
  const free = await draw([fill('image', { image: { src, transform: turned } })])
  expect([free.at(50, 20), free.at(50, 80), free.at(10, 50)]).toEqual([red, blue, nothing])
})

test.each<Way>(['compositeFillsLive', 'compositeFills'])(
  'paint shows only where the lowest paint does, however faint that is (%s)',
  async (way) => {
    const src = await pictureUrl(200, 100)
    const picture = fill('image', { image: { src, fit: 'contain' }, opacity: 0.2 })
    const cut = await draw([picture, color('#00ff00')], { way })
    expect([cut.at(50, 10), cut.at(50, 50)]).toEqual([nothing, green])
    const faint = await draw([color('#ff0000', { opacity: 0.4 }), color('#00ff00', { opacity: 0.5 })], { way })
    expect(near(faint.at(50, 50), [73, 182, 0, 179], 3)).toBe(true)
  },
)

test('blend modes reach past the cut and past filters', async () => {
  const src = await pictureUrl(100, 100, (pen) => {
    pen.fillStyle = '#ff8000'
    pen.fillRect(0, 0, 100, 50)
  })
  const base = fill('image', { image: { src } })
  const multiplied = await draw([base, color('#808080', { blendMode: 'multiply' })])
  expect([near(multiplied.at(50, 20), [128, 64, 0, 255], 3), multiplied.at(50, 80)]).toEqual([true, nothing])
  const difference = await draw([base, color('#ffffff', { blendMode: 'difference' })])
  expect(near(difference.at(50, 20), [0, 127, 255, 255], 3)).toBe(true)
})

test('an effect changes what lies below it, not what lies above', async () => {
  vi.spyOn(rendererPorts.effects, 'filters').mockImplementation(() => {
    const filter = new ColorMatrixFilter()
    filter.negative(false)
    return [filter]
  })
  const above = color('#ff0000')
  const inset = { ...fill('image'), image: { src: await pictureUrl(10, 100), transform: { cx: 10, cy: 50 } } }
  const picture = await draw([color('#ffff00'), fill('invert'), inset])
  expect([picture.at(50, 50), picture.at(7, 50)]).toEqual([blue, red])
  expect((await draw([color('#ffff00'), above, fill('invert', { visible: false })])).at(50, 50)).toEqual(red)
})

test('patterns repeat without seams', async () => {
  const primitive = { kind: 'line', width: 10, gap: 10 } as const
  const tiling = { mode: 'grid', spacing: { x: 100, y: 100 }, offset: 0, angle: 0, scale: 100 } as const
  const lines = fill('repeat', { color: '#ff0000', repeat: { source: { kind: 'primitive', primitive }, tiling } })
  const level = await draw([lines])
  expect([5, 15, 25, 35].map((y) => level.at(50, y))).toEqual([red, nothing, red, nothing])
  const upright = await draw([{ ...lines, repeat: { ...lines.repeat!, tiling: { ...tiling, angle: 90, scale: 50 } } }])
  expect(upright.share({ x: 0, y: 0, width: 100, height: 100 }, ([value]) => value > 128)).toBeCloseTo(0.5, 1)
  expect(upright.at(30, 10)).toEqual(upright.at(30, 90))
  const dots = { kind: 'primitive', primitive: { kind: 'dot', radius: 5, coverage: 1 } } as const
  const bricks = { source: dots, tiling: { ...tiling, mode: 'brick', offset: 0.5 }, gapColor: '#0000ff' } as const
  const staggered = await draw([fill('repeat', { color: '#ff0000', repeat: bricks })])
  expect([staggered.at(5, 5), staggered.at(10, 15), staggered.at(0, 0)]).toEqual([red, red, blue])
  const waves = { kind: 'primitive', primitive: { kind: 'wave', amplitude: 5, wavelength: 25, thickness: 4 } } as const
  for (const angle of [0, 30]) {
    const picture = await draw([fill('repeat', { repeat: { source: waves, tiling: { ...tiling, angle } } })])
    expect(picture.share({ x: 0, y: 0, width: 100, height: 100 }, (pixel) => pixel[3] > 128)).toBeCloseTo(0.2, 1)
  }
})

test('a flat stack is painted once, and anew when any field of a fill or a swatch changes', async () => {
  const ctx = await context()
  const paint = async (fills: Fill[], more: Partial<BuildContext> = {}) => {
    const node = await ctx.engine.fillCompositor!.compositeFills({ ...ctx, ...more }, fills, box)
    return (node as unknown as { texture: unknown }).texture
  }
  const levels = fill('levels')
  const stack = [color('#ff0000'), levels]
  const first = await paint(stack)
  expect(await paint(structuredClone(stack))).toBe(first)
  expect(await paint([stack[0]!, { ...levels, levels: { composite: { gamma: 2 } } }])).not.toBe(first)
  const linked = [color('#ff0000', { colorRef: { swatchId: 'ink' } }), levels]
  const paintWith = (value: string, other = '') =>
    paint(linked, { resolver: { projectSwatches: { ink: { value }, other: { value: other } } } })
  const green = await paintWith('#00ff00')
  expect(await paintWith('#00ff00', 'new')).toBe(green)
  expect(await paintWith('#0000ff')).not.toBe(green)
})

test('a flat stack on stage outlives any number of others', async () => {
  const ctx = await context()
  const { fillCompositor } = ctx.engine
  const shown = await fillCompositor!.compositeFills(ctx, [color('#123456'), fill('levels')], box)
  for (let index = 0; index < 40; index++) {
    const passing = [color('#000000', { id: `passing-${index}` }), fill('levels')]
    destroyNode((await fillCompositor!.compositeFills(ctx, passing, box))!)
  }
  const { texture } = shown as unknown as { texture: { destroyed: boolean } }
  expect(texture.destroyed).toBe(false)
  destroyNode(shown!)
})

test('slides that come and go leave no textures behind', async () => {
  const engine = await testEngine()
  const src = await pictureUrl(200, 100)
  const stops = [{ offset: 0, color: '#ff0000', opacity: 1 }]
  const slide = (turn: number): Layer[] => {
    const shape = createShapeLayer(0, 0, 'rect', [])
    const fills = [
      fill('image', { image: { src, fit: 'contain' } }),
      fill('gradient', { gradient: { type: 'linear', colorStops: stops }, opacity: 0.5 }),
      fill('repeat', { blendMode: 'multiply' }),
    ]
    return [{ ...shape, ...box, id: `shape-${turn}`, shape: { ...shape.shape!, fills } }]
  }
  const counts: number[] = []
  for (let turn = 0; turn < 30; turn++) {
    await engine.render(slide(turn))
    if (turn % 10 === 9) counts.push(engine.getTextureCacheSize())
  }
  expect(Math.max(...counts) - counts[0]!).toBeLessThanOrEqual(0)
})
