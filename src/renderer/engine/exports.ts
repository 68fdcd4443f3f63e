import { Rectangle, type ICanvas } from 'pixi.js'
import { canvasToBlob, encodeCanvas } from '../gpu/encode.ts'
import { releaseCanvas } from '../gpu/patches.ts'
import type { RenderEngine } from './RenderEngine.ts'

function requireApp(engine: RenderEngine) {
  if (!engine.app || !engine.isInitialized) throw new Error('RenderEngine not initialized')
  return engine.app
}

function readStage(engine: RenderEngine): ICanvas {
  const { renderer, stage } = requireApp(engine)
  const { width, height } = renderer.screen
  const frame = new Rectangle(0, 0, width, height)
  return renderer.extract.canvas({
    target: stage,
    frame,
    resolution: renderer.resolution,
    clearColor: clearColor(engine),
  })
}
const clearColor = ({ app }: RenderEngine) => app!.renderer.background.colorRgba

export async function exportToBlob(engine: RenderEngine, type = 'image/png', quality = 1): Promise<Blob> {
  const { canvas } = requireApp(engine)
  let read: ICanvas
  try {
    read = readStage(engine)
  } catch (error) {
    console.warn('[RenderEngine] extract.canvas failed in exportToBlob, falling back', error)
    return canvasToBlob(canvas, type, quality)
  }
  return encodeCanvas(read, type, quality)
}

export async function exportToDataURL(engine: RenderEngine, type = 'image/png', quality = 1): Promise<string> {
  const { canvas } = requireApp(engine)
  let read: HTMLCanvasElement | null = null
  try {
    read = readStage(engine) as unknown as HTMLCanvasElement
    return read.toDataURL(type, quality)
  } catch (error) {
    console.warn('[RenderEngine] extract.canvas failed, falling back to app.canvas.toDataURL', error)
    return canvas.toDataURL(type, quality)
  } finally {
    if (read) releaseCanvas(read)
  }
}
