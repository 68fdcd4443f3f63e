import { Container, Graphics } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import type { SubScene } from '../engine/SubScene.ts'
import type { BuildContext, RenderOptions } from '../engine/types.ts'
import { buildLayer } from './buildLayer.ts'

const byStack = (a: Layer, b: Layer) => a.zIndex - b.zIndex

export function createBuildContext(
  engine: RenderEngine,
  scene: SubScene,
  layers: readonly Layer[],
  options: RenderOptions,
  purpose: BuildContext['purpose'],
): BuildContext {
  const nobody: ReadonlySet<string> = new Set()
  const ctx: BuildContext = {
    engine,
    scene,
    purpose,
    layers,
    layersById: new Map(layers.map((layer) => [layer.id, layer])),
    effectiveSizes: new Map(),
    editingLayerIds: options.editingLayerIds ?? nobody,
    resizingLayerIds: options.resizingLayerIds ?? nobody,
    buildStep: options.buildStep ?? null,
    resolver: engine.resolverCtx,
    resolveScope: null,
    sourceProjectPath: options.sourceProjectPath ?? null,
    scale: engine.currentResolution,
    fullResolution: purpose === 'detached',
    suppressMaskPaintSurface: options.embeddedMaskStroke ?? false,
    buildLayer: (layer) => buildLayer(ctx, layer),
  }
  return ctx
}

export async function buildLayers(ctx: BuildContext, into: Container): Promise<void> {
  const top = ctx.layers.filter((layer) => !layer.parentId && layer.visible && !ctx.editingLayerIds.has(layer.id))
  const nodes = await Promise.all(top.toSorted(byStack).map((layer) => ctx.buildLayer(layer)))
  into.removeChildren().forEach((node) => node.destroy({ children: true }))
  into.addChild(...nodes.filter((node) => node !== null))
}

export function background(options: RenderOptions, width: number, height: number): Graphics | null {
  const { backgroundColor: color, backgroundEnabled = true } = options
  if (!backgroundEnabled || !color || color === 'transparent') return null
  return new Graphics({ label: 'background' }).rect(0, 0, width, height).fill(color)
}

export async function assembleScene(
  engine: RenderEngine,
  scene: SubScene,
  layers: readonly Layer[],
  options: RenderOptions,
): Promise<void> {
  const main = scene.mainContainer!
  await buildLayers(createBuildContext(engine, scene, layers, options, 'live'), main)
  const { width, height } = scene.viewport ?? engine.app!.screen
  const size = options.sourceCanvasSize ?? { width, height }
  main.scale.set(Math.min(width / size.width, height / size.height))
  main.position.set((width - size.width * main.scale.x) / 2, (height - size.height * main.scale.y) / 2)
  const back = background(options, size.width, size.height)
  if (back) main.addChildAt(back, 0)
}
