import { Container, Graphics, Matrix, type Filter } from 'pixi.js'
import { afterEach, expect, test, vi } from 'vitest'
import { createFill } from '../../src/fills/createFill.ts'
import { createShapeLayer, createTextLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import { SubScene } from '../../src/renderer/engine/SubScene.ts'
import { createBuildContext } from '../../src/renderer/assembly/buildContext.ts'
import type { BuildContext } from '../../src/renderer/engine/types.ts'
import { createTarget, drawInto } from '../../src/renderer/gpu/targets.ts'
import { rendererPorts } from '../../src/renderer/ports.ts'
import { renderGroupShadow } from '../../src/renderer/styles/groupShadow.ts'
import { buildLayerStyleFilters, liftedSilhouetteIds } from '../../src/renderer/styles/layerStyles.ts'
import { buildOutlineShadows } from '../../src/renderer/styles/outlineShadows.ts'
import { renderSilhouetteRing, whitenSilhouette } from '../../src/renderer/styles/silhouettes.ts'
import { readPicture, renderPng, testEngine, type Picture } from './picture.ts'

const size = { width: 320, height: 180 }
const box = (fields: Partial<Layer> = {}): Layer => ({
  ...createShapeLayer(0, 0, 'rect'),
  id: 'a',
  zIndex: 0,
  x: 0,
  y: 0,
  ...size,
  shape: { type: 'rect', fills: [{ ...createFill('color'), color: '#ff0000' }] },
  ...fields,
})
const draw = (...layers: Layer[]) => renderPng(layers, size, { backgroundColor: '#000000' })
const reds = (picture: Picture, ...places: [number, number][]) => places.map(([x, y]) => picture.at(x, y)[0])
const alphas = (picture: Picture, ...places: [number, number][]) => places.map(([x, y]) => picture.at(x, y)[3])
const shadow = (fields = {}) => ({ id: 's', enabled: true, color: '#00ff00', blur: 0, opacity: 1, ...fields })
afterEach(() => vi.restoreAllMocks())

async function context(): Promise<BuildContext> {
  const engine = await testEngine()
  return createBuildContext(engine, new SubScene('test'), [], {}, { purpose: 'detached', slideSize: size, scale: 1 })
}
/** What a node draws on a transparent slide. */
async function look(ctx: BuildContext, node: Container): Promise<Picture> {
  const { renderer } = ctx.engine.app!
  const target = createTarget({ label: 'look', ...size, resolution: 1 })
  drawInto(renderer, new Container({ children: [node] }), target, new Matrix())
  const canvas = renderer.extract.canvas(target) as HTMLCanvasElement
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve))
  return readPicture(blob!)
}

test('chosen sides fade, also those of a layer that is masked', async () => {
  const picture = await draw(box({ edgeFeather: { left: 0.5, top: 0 } }))
  const [start, middle, end] = reds(picture, [1, 90], [80, 90], [200, 90])
  expect([start! < 5, Math.abs(middle! - 128) < 5, end]).toEqual([true, true, 255])
  const outline = { type: 'rect' as const, x: 0, y: 0, width: 320, height: 90 }
  const mask = { id: 'm', type: 'shape' as const, name: '', visible: true, opacity: 1, blendMode: 'multiply' }
  const masks = [{ ...mask, feather: 0, invert: false, expand: 0, shapeDefinition: outline }]
  const both = reds(await draw(box({ edgeFeather: { left: 0.5 }, masks })), [80, 45], [200, 45], [200, 120])
  expect([Math.abs(both[0]! - 128) < 5, both[1], both[2]]).toEqual([true, 255, 0])
})

test('a text box throws its shadow, letters apart', async () => {
  const text = createTextLayer(0, 0, '')
  const shadows = [shadow({ scope: 'box', offsetX: 20, offsetY: 10 })]
  const layer = { ...text, x: 40, y: 40, width: 100, height: 50, effects: { shadows } }
  const picture = await draw({ ...layer, text: { ...text.text!, content: 'I', resize: 'fixed' } })
  const greens = [
    [62, 52],
    [155, 95],
    [50, 45],
    [165, 95],
  ].map(([x, y]) => picture.at(x!, y!)[1])
  expect(greens).toEqual([255, 255, 0, 0])
})

test('an outline throws its shadow: moved, grown, blurred, long or in stripes', async () => {
  const ctx = await context()
  const caster = { width: 60, height: 60, path: 'M0 0H60V60H0Z' }
  const thrown = async (fields: object) => {
    const layer = box({ effects: { shadows: [shadow(fields)] } })
    const [node] = buildOutlineShadows(ctx, layer, caster)
    node!.position.set(100, 50)
    return look(ctx, node!)
  }
  expect(alphas(await thrown({ offsetX: 40 }), [135, 80], [145, 80], [195, 80], [205, 80])).toEqual([0, 255, 255, 0])
  expect(alphas(await thrown({ blur: 10, spread: 100 }), [88, 80], [92, 80], [168, 118])).toEqual([0, 255, 255])
  const soft = alphas(await thrown({ blur: 8, opacity: 0.5 }), [100, 80], [130, 80])
  expect([Math.abs(soft[0]! - 64) < 6, Math.abs(soft[1]! - 128) < 3]).toEqual([true, true])
  const long = await thrown({ offsetX: 100, opacity: 0.6, transform: { kind: 'long', generator: { steps: 50 } } })
  expect(alphas(long, [170, 80], [250, 80], [265, 80])).toEqual([153, 153, 0])
  const striped = await thrown({ paint: { effect: { kind: 'stripes', params: { width: 10, gap: 10 } } } })
  const share = striped.share({ x: 100, y: 50, width: 60, height: 60 }, ([, , , alpha]) => alpha > 128)
  expect(Math.abs(share - 0.5)).toBeLessThan(0.1)
})

test('a shape throws a shadow with its strokes, below all of it', async () => {
  const stroke = { id: 's', enabled: true, opacity: 1, width: 10, offset: 0, dash: null, placement: 'behind' as const }
  const paint = { ...createFill('color'), color: '#0000ff' }
  const effects = { shadows: [shadow({ offsetX: 30 })] }
  const shape = { ...box().shape!, strokes: [{ ...stroke, paint }] }
  const picture = await draw(box({ x: 100, y: 50, width: 60, height: 60, shape, effects }))
  const colors = [
    [130, 80],
    [165, 80],
    [195, 80],
    [205, 80],
  ].map(([x, y]) => picture.at(x!, y!).slice(0, 3).indexOf(255))
  expect(colors).toEqual([0, 2, 1, -1])
})

test('an overlay colours a text or a group, and leaves their shadows as they are', async () => {
  const effects = { colorOverlayEnabled: true, colorOverlayColor: '#0000ff', shadows: [shadow({ offsetX: 160 })] }
  const text = createTextLayer(0, 0, 'H')
  const letter = { ...text, id: 't', width: 150, height: 180, text: { ...text.text!, fontSize: 150, fontWeight: 800 } }
  const group = { ...box({ id: 'g', effects }), type: 'group' as const, shape: undefined }
  for (const layers of [
    [{ ...letter, effects }],
    [{ ...letter, effects, blendMode: 'screen' }],
    [group, box({ parentId: 'g', zIndex: 1, width: 100 })],
  ]) {
    const picture = await draw(...layers)
    const shares = [0, 160].map((x) =>
      [0, 1, 2].map((part) => picture.share({ x, y: 0, width: 150, height: 180 }, (pixel) => pixel[part]! > 250)),
    )
    expect(shares).toEqual([
      [0, 0, expect.closeTo(shares[1]![1]!, 2)],
      [0, expect.any(Number), 0],
    ])
    expect(shares[1]![1]).toBeGreaterThan(0.05)
  }
})

test('a silhouette gets a ring of even width, and a shadow that is whole on every side', async () => {
  const ctx = await context()
  const figure = new Graphics().rect(0, 0, 3, 80).rect(0, 0, 80, 3).fill('#123456')
  const drawn = createTarget({ label: 'figure', width: 80, height: 80, resolution: 1 })
  drawInto(ctx.engine.app!.renderer, figure, drawn)
  const silhouette = whitenSilhouette(ctx, drawn)
  const ring = (fields: object) => {
    const request = { silhouette, width: 10, offset: 0, placement: 'front', color: '#ff0000', alpha: 1, ...fields }
    const node = renderSilhouetteRing(ctx, request)!
    node.position.set(node.x + 100, node.y + 50)
    return look(ctx, node)
  }
  expect(alphas(await ring({}), [88, 90], [93, 90], [101, 90], [108, 90], [116, 90])).toEqual([0, 255, 0, 255, 0])
  expect(alphas(await ring({ placement: 'behind' }), [93, 90], [101, 90])).toEqual([255, 255])
  expect(alphas(await ring({ offset: 5, width: 5 }), [97, 90], [92, 90], [88, 90])).toEqual([0, 255, 0])
  expect(
    renderSilhouetteRing(ctx, { silhouette, width: 0, offset: 5, placement: 'front', color: '', alpha: 1 }),
  ).toBeNull()

  const paint = { gradient: { type: 'linear', colorStops: [{ offset: 0, color: '#ff0000', opacity: 1 }] } }
  const thrown = renderGroupShadow(ctx, shadow({ offsetX: -60, offsetY: -30, paint }), silhouette)!
  thrown.position.set(100, 50)
  expect((await look(ctx, thrown)).at(41, 90)).toEqual([255, 0, 0, 255])
})

test('a repeated picture covers its frame with copies', async () => {
  const small = { ...createFill('color'), color: '#ff0000' }
  const repeater = {
    ...createFill('repeater'),
    repeater: { columns: 3, rows: 1, spacing: { x: 150, y: 100 } } as never,
  }
  const layer = box({ x: 140, y: 70, width: 40, height: 40, shape: { type: 'rect', fills: [small, repeater] } })
  expect(reds(await draw(layer), [100, 90], [130, 90], [160, 90], [220, 90])).toEqual([255, 0, 255, 255])
})

test('styles run in their order, with their own defaults', async () => {
  const asked: [string, Record<string, unknown>][] = []
  vi.spyOn(rendererPorts.effects, 'layerStyle').mockImplementation((name, parameters) => {
    asked.push([name, parameters])
    return {} as Filter
  })
  const inner = [shadow({ inner: true, scope: 'box', spread: 50, angle: 90, distance: 4 }), shadow({ inner: true })]
  const effects = { outerGlowEnabled: true, innerGlowEnabled: true, bevelEnabled: true, bevelDepth: 50, shadows: inner }
  expect(buildLayerStyleFilters(await context(), box({ effects }))).toHaveLength(5)
  expect(asked.map(([name]) => name)).toEqual(['glow', 'innerShadow', 'innerShadow', 'glow', 'bevel'])
  expect(asked[0]![1]).toMatchObject({ position: 'outer', size: 10, opacity: 0.75, blend: 'screen' })
  expect(asked[2]![1]).toMatchObject({ choke: 0.5, offsetY: 4, blend: 'multiply' })
  expect(asked[4]![1]).toMatchObject({ depth: 0.5, altitude: 30, shadowBlend: 'multiply' })
})

test('rows that draw around a layer act after its masks', () => {
  const fills = [createFill('color'), createFill('glow'), createFill('levels')]
  expect([...liftedSilhouetteIds(box({ shape: { type: 'rect', fills } }))]).toEqual([fills[1]!.id])
  const inner = { ...createFill('glow'), glow: { position: 'inner', size: 4 } }
  expect(liftedSilhouetteIds(box({ shape: { type: 'rect', fills: [inner] } })).size).toBe(0)
})
