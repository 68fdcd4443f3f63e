import { createShapeLayer, createTextLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import { RenderEngine } from '../engine/RenderEngine.ts'

const size = { width: 1920, height: 1080 }
const fitted = { sourceCanvasSize: size }

async function meanMs(times: number, step: (index: number) => unknown): Promise<number> {
  const startedAt = performance.now()
  for (let index = 0; index < times; index++) await step(index)
  return Math.round(((performance.now() - startedAt) / times) * 100) / 100
}

const crowd = (): Layer[] =>
  Array.from({ length: 100 }, (_, index) => ({
    ...(index % 2 ? createTextLayer(0, 0, `Line ${index}`) : createShapeLayer(0, 0, 'rect', [], '#3366cc')),
    id: `layer-${index}`,
    x: (index % 10) * 190,
    y: Math.floor(index / 10) * 105,
    zIndex: index,
  }))
const song = (index: number): Layer[] => [
  { ...createShapeLayer(0, 0, 'rect', [], index % 2 ? '#203040' : '#402030'), ...size, id: `ground-${index}` },
  ...['one', 'two', 'three', 'four'].map((word, line): Layer => ({
    ...createTextLayer(200, 200 + line * 150, `Slide ${index}, line ${word}`),
    id: `${word}-${index}`,
    width: 1500,
    zIndex: line + 2,
  })),
]

/** The figures that the render engine is to hold, in milliseconds unless the name says otherwise. */
export async function measureEngine(): Promise<Record<string, number>> {
  const engine = new RenderEngine()
  await engine.init({ ...size, resolution: 1, rendererPreference: 'webgl', surface: 'bench' })
  const layers = crowd()
  const figures: Record<string, number> = {}
  figures['first render, 100 layers'] = await meanMs(1, () => engine.render(layers))
  figures['unchanged, 100 layers'] = await meanMs(200, () => engine.render(layers))
  figures['a paint by itself'] = await meanMs(20, () => engine.present())
  const builds = engine.layerBuildCount
  figures['one moved layer of 100'] = await meanMs(20, (index) =>
    engine.render(layers.with(50, { ...layers[50]!, x: index })),
  )
  figures['layers built for that, count'] = engine.layerBuildCount - builds
  figures['slide change, cold'] = await meanMs(20, (index) => engine.render(song(index), fitted))
  let preparedMs = 0
  for (let index = 100; index < 120; index++) {
    const next = song(index)
    await engine.prewarmScene(`next-${index}`, next, fitted)
    preparedMs += await meanMs(1, () => engine.render(next, fitted))
  }
  figures['slide change, prepared'] = Math.round((preparedMs / 20) * 100) / 100
  const textures = engine.getTextureCacheSize()
  figures['thumbnail'] = await meanMs(50, (index) =>
    engine.renderDetachedToBlob(song(index), { width: 320, height: 180, ...fitted }),
  )
  figures['textures left by 50 thumbnails, count'] = engine.getTextureCacheSize() - textures
  await meanMs(1000, (index) => engine.render(song(index + 200), fitted))
  figures['textures left by 1,000 slide changes, count'] = engine.getTextureCacheSize() - textures
  await engine.destroy()
  return figures
}
