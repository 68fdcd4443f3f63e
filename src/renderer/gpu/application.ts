import { Application } from 'pixi.js'
import type { InitOptions } from '../engine/types.ts'
import { patchRenderer } from './patches.ts'
import { lacksGraphicsCard } from './driver.ts'

export type RendererKind = 'webgpu' | 'webgl'

function forcedWebGl(): boolean {
  try {
    return localStorage.getItem('vtyForceWebGL') === '1'
  } catch {
    return false
  }
}

export const chooseBackend = (preference?: RendererKind): RendererKind =>
  forcedWebGl() || !('GPUTextureUsage' in globalThis)
    ? 'webgl'
    : (preference ?? (lacksGraphicsCard() ? 'webgl' : 'webgpu'))

export async function startApplication(
  app: Application,
  options: InitOptions,
  preference: RendererKind,
): Promise<void> {
  patchRenderer()
  const antialias = options.antialias ?? true
  await app.init({
    width: options.width,
    height: options.height,
    backgroundColor: options.backgroundColor ?? 0,
    backgroundAlpha: 0,
    // In software only the back buffer is smoothed, which plain pictures go without.
    antialias: antialias && (preference === 'webgpu' || !lacksGraphicsCard()),
    resolution: options.resolution ?? globalThis.devicePixelRatio ?? 1,
    preference,
    autoStart: false,
    // Without it the advanced blend modes draw as normal on WebGL.
    useBackBuffer: true,
    // Collected by hand, when no pass is running.
    gcActive: false,
    gcMaxUnusedTime: 15_000,
    gcFrequency: 10_000,
  })
  app.ticker.stop()
  if ('backBuffer' in app.renderer) Object.assign(app.renderer.backBuffer, { _antialias: antialias })
  const gl = (app.renderer as { gl?: WebGL2RenderingContext }).gl
  if (gl && 'drawingBufferColorSpace' in gl) gl.drawingBufferColorSpace = 'srgb'
}

/** Pools shared by all renderers of the page stay: another one may be drawing from them. */
export function destroyApplication(app: Application, { keepsCanvas = false } = {}): void {
  app.destroy({ removeView: !keepsCanvas }, { children: true, context: true })
}

/** Resolves when the GPU has finished what was submitted, so that textures in use are never freed. */
export async function gpuIdle(app: Application): Promise<void> {
  const device = (app.renderer as { gpu?: { device?: GPUDevice } } | null)?.gpu?.device
  await device?.queue.onSubmittedWorkDone().catch(() => {})
}
