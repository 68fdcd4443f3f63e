import { Container, Sprite, Texture } from 'pixi.js'
import { expect, test } from 'vitest'
import { createFill } from '../../src/fills/createFill.ts'
import { getEssentialEffectsByGroup, getMoreEffectsByGroup } from '../../src/fills/effectCatalog.ts'
import type { Fill } from '../../src/fills/fill.ts'
import { createShapeLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import type { LayerMask } from '../../src/layers/mask.ts'
import { RenderEngine } from '../../src/renderer/engine/RenderEngine.ts'
import { rendererPorts } from '../../src/renderer/ports.ts'
import { near, readPicture, type Picture } from './picture.ts'
import { warpTypes } from '../../src/fills/warpManifests.ts'

const size = { width: 128, height: 96 }
const paints = [createFill('color', { color: '#c86432' }), createFill('repeat')]
const box = (fields: Partial<Layer>, ...rows: Fill[]): Layer => ({
  ...createShapeLayer(24, 18, 'rect'),
  width: 80,
  height: 60,
  shape: { type: 'rect', fills: [...paints, ...rows] },
  ...fields,
})
const offered = [...getEssentialEffectsByGroup().values(), ...getMoreEffectsByGroup().values()].flat()
const inkBleedSource = { soften: 4, edgeAmt: 4, edgeSize: 10, halo: 0.5, haloSize: 6, inkB: '#0f0' }
/** What the rows that begin neutral need to show. */
const settings: Partial<Fill> = {
  brightnessContrast: { brightness: -30 },
  hueSaturation: { hue: 90 },
  vibrance: { saturation: -100 },
  levels: { composite: { outputWhite: 128 } },
  curves: { green: [{ input: 0, output: 0 }] },
  noise: { amount: 80 },
  sharpen: { amount: 300 },
  pixelate: { size: 21 },
}
const cases: Record<string, Layer> = {
  plain: box({}),
  ...Object.fromEntries(
    // Warps move by the time of the show: they are compared where the generators are.
    offered
      .filter(({ type }) => !warpTypes.includes(type))
      .map(({ type }) => {
        const params = { gradient: 20, radius: 40 }
        return [type, box({}, createFill(type, { ...settings, effect: { type, params } }))]
      }),
  ),
  faded: box({}, createFill('invert', { opacity: 0.5 })),
  innerGlow: box({ effects: { innerGlowEnabled: true } }),
  innerShadow: box({ effects: { shadows: [{ id: 's', enabled: true, inner: true, offsetX: 8, offsetY: 8 }] } }),
  inkBleed: box({ masks: [{ id: 'm', type: 'ink-bleed', visible: true, inkBleedSource } as unknown as LayerMask] }),
}

/** What a green screen's key leaves of a colour. */
async function keyedAlpha({ app }: RenderEngine, tint: string): Promise<number> {
  const filters = [rendererPorts.effects.adjustment('chroma-key', { color: '#00ff00' })!]
  const keyed = new Container({
    children: [new Sprite({ texture: Texture.WHITE, tint, width: 4, height: 4, filters })],
  })
  const image = await fetch(await app!.renderer.extract.base64(keyed))
  keyed.destroy({ children: true })
  return (await readPicture(await image.blob())).at(2, 2)[3]
}

async function drawAll(rendererPreference: 'webgl' | 'webgpu'): Promise<Map<string, Picture>> {
  const engine = new RenderEngine()
  await engine.init({ ...size, resolution: 1, rendererPreference, surface: rendererPreference })
  expect(engine.rendererKind).toBe(rendererPreference)
  const pictures = new Map<string, Picture>()
  for (const [name, layer] of Object.entries(cases)) {
    await engine.render([layer], { backgroundColor: '#204060', sourceCanvasSize: size })
    pictures.set(name, await readPicture(await engine.exportToBlob()))
  }
  expect([await keyedAlpha(engine, '#10c020'), await keyedAlpha(engine, '#e0a080')]).toEqual([0, 255])
  await engine.destroy()
  return pictures
}

function differingShare(one: Picture, other: Picture): number {
  const places = Array.from(
    { length: size.width * size.height },
    (_, at) => [at % size.width, Math.floor(at / size.width)] as const,
  )
  return places.filter((place) => !near(one.at(...place), other.at(...place), 12)).length / places.length
}

test('every effect shows, and shows the same on WebGPU as on WebGL', async () => {
  // In this order: a WebGL renderer made first breaks a WebGPU one in the same page.
  const gpu = await drawAll('webgpu')
  const gl = await drawAll('webgl')
  const names = Object.keys(cases)
  expect.soft(names.filter((name) => differingShare(gl.get(name)!, gl.get('plain')!) === 0)).toEqual(['plain'])
  const apart = names.map((name) => [name, differingShare(gl.get(name)!, gpu.get(name)!)] as const)
  expect(apart.filter(([, share]) => share > 0.03)).toEqual([])
})
