import { Container, RenderTexture, type ICanvas } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import { background, buildLayers, createBuildContext } from '../assembly/assembleScene.ts'
import { withRenderLock } from '../gpu/renderLock.ts'
import type { RenderEngine } from './RenderEngine.ts'
import type { DetachedRenderOptions } from './types.ts'

const toBlob = (canvas: ICanvas, type: string, quality: number): Promise<Blob> =>
  new Promise((resolve, reject) =>
    (canvas as unknown as HTMLCanvasElement).toBlob(
      (blob) => (blob ? resolve(blob) : reject(new Error('The picture could not be encoded.'))),
      type,
      quality,
    ),
  )

const stageCanvas = (engine: RenderEngine): ICanvas => {
  if (!engine.app) throw new Error('RenderEngine not initialized')
  return engine.app.renderer.extract.canvas(engine.app.stage)
}

export const exportToBlob = (engine: RenderEngine, type = 'image/png', quality = 1): Promise<Blob> =>
  toBlob(stageCanvas(engine), type, quality)

export const exportToDataURL = async (engine: RenderEngine, type = 'image/png', quality = 1): Promise<string> =>
  (stageCanvas(engine) as unknown as HTMLCanvasElement).toDataURL(type, quality)

/** Draws a layer list into a picture of its own; what the engine shows stays as it is. */
export function renderDetachedToBlob(
  engine: RenderEngine,
  layers: readonly Layer[],
  options: DetachedRenderOptions,
): Promise<Blob> {
  const { width, height, sourceCanvasSize: size, mimeType = 'image/webp', quality = 0.85 } = options
  return withRenderLock('detachedToBlob', async () => {
    if (!engine.app) throw new Error('RenderEngine not initialized')
    const { renderer } = engine.app
    const root = new Container()
    const target = RenderTexture.create({ width, height, resolution: 1 })
    try {
      await buildLayers(createBuildContext(engine, engine.scene(), layers, options, 'detached'), root)
      const back = background(options, size.width, size.height)
      if (back) root.addChildAt(back, 0)
      root.scale.set(width / size.width, height / size.height)
      renderer.render({ container: root, target, clear: true, clearColor: [0, 0, 0, 0] })
      return await toBlob(renderer.extract.canvas(target), mimeType, quality)
    } finally {
      root.destroy({ children: true })
      target.destroy(true)
    }
  })
}
