/*
 * Reads textures back from the GPU and waits for its work, on WebGL and WebGPU alike. The backend
 * is told by a property that only one kind of renderer has, and the calls then go to the raw
 * context or device. Both ways copy the pixels into a buffer on the GPU first and fetch them once
 * that is finished, so the page goes on meanwhile. The result names its stride and channel order,
 * because these differ between backends.
 */
import type { GlRenderTarget, Renderer, RenderTexture, TextureSource } from 'pixi.js'
import type { ReadBack } from './tables.ts'

interface WebGlParts {
  gl: WebGL2RenderingContext
  renderTarget: {
    getRenderTarget(texture: RenderTexture): unknown
    getGpuRenderTarget(target: unknown): GlRenderTarget
  }
}
interface WebGpuParts {
  gpu: { device: GPUDevice }
  texture: { getGpuSource(source: TextureSource): GPUTexture }
}
const isWebGl = (renderer: object): renderer is WebGlParts => 'gl' in renderer
const isWebGpu = (renderer: object): renderer is WebGpuParts => 'gpu' in renderer

export const backendOf = (renderer: Renderer): 'webgl' | 'webgpu' => (isWebGpu(renderer) ? 'webgpu' : 'webgl')

/**
 * Gives 0 for a renderer of neither kind, so nothing counts as small enough there.
 */
export function largestTexture(renderer: Renderer): number {
  if (isWebGpu(renderer)) return renderer.gpu.device.limits.maxTextureDimension2D
  return isWebGl(renderer) ? (renderer.gl.getParameter(renderer.gl.MAX_TEXTURE_SIZE) as number) : 0
}

const POLL_MS = 1

/** False when the context was lost meanwhile. */
async function passFence(gl: WebGL2RenderingContext): Promise<boolean> {
  const fence = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0)
  // Without a fence there is nothing to wait for, so only the state of the context is told.
  if (!fence) return !gl.isContextLost()
  gl.flush()
  // The loss of the context is asked each time, as a lost one might never signal and the loop
  // would not end. The timer lets other work run between two looks.
  while (!gl.isContextLost() && gl.getSyncParameter(fence, gl.SYNC_STATUS) !== gl.SIGNALED)
    await new Promise((resolve) => setTimeout(resolve, POLL_MS))
  gl.deleteSync(fence)
  return !gl.isContextLost()
}

/**
 * PixiJS sets renderPipes to null when a renderer is destroyed, though its type doesn't say so.
 */
export const isRendererAlive = ({ renderPipes }: Renderer): boolean => (renderPipes as object | null) !== null

/** Resolves when what was submitted has been drawn. */
export async function waitForGpuIdle(renderer: Renderer): Promise<void> {
  if (!isRendererAlive(renderer)) return
  // A failed wait counts as finished; callers learn nothing of it here.
  if (isWebGpu(renderer)) await renderer.gpu.device.queue.onSubmittedWorkDone().catch(() => {})
  else if (isWebGl(renderer)) await passFence(renderer.gl)
}

/** The bytes of a texture, without making the GPU stop for them. */
export function readTexturePixels(renderer: Renderer, texture: RenderTexture): Promise<ReadBack> {
  const { pixelWidth: width, pixelHeight: height } = texture.source
  if (isWebGpu(renderer)) return readWebGpu(renderer, texture.source, width, height)
  if (isWebGl(renderer)) return readWebGl(renderer, texture, width, height)
  return Promise.reject(new Error('This renderer has no pixels to read.'))
}

async function readWebGl(
  { gl, renderTarget }: WebGlParts,
  texture: RenderTexture,
  width: number,
  height: number,
): Promise<ReadBack> {
  const bytes = new Uint8Array(width * height * 4)
  const target = renderTarget.getGpuRenderTarget(renderTarget.getRenderTarget(texture))
  const buffer = gl.createBuffer()
  // Remembered and bound again below, so that later reads by others don't get this texture.
  const framebuffer = gl.getParameter(gl.READ_FRAMEBUFFER_BINDING) as WebGLFramebuffer | null
  gl.bindFramebuffer(gl.READ_FRAMEBUFFER, target.resolveTargetFramebuffer)
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, buffer)
  gl.bufferData(gl.PIXEL_PACK_BUFFER, bytes.length, gl.STREAM_READ)
  // With a pack buffer bound, the last argument is an offset into it, and the call returns without
  // waiting for the pixels.
  gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, 0)
  // Bound any longer, it would swallow the pixels that others read.
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null)
  gl.bindFramebuffer(gl.READ_FRAMEBUFFER, framebuffer)
  try {
    // Fetching before the fence has passed would make the page wait for the GPU.
    if (!(await passFence(gl))) throw new Error('context lost')
    gl.bindBuffer(gl.PIXEL_PACK_BUFFER, buffer)
    gl.getBufferSubData(gl.PIXEL_PACK_BUFFER, 0, bytes)
    gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null)
  } finally {
    gl.deleteBuffer(buffer)
  }
  return { bytes, stride: width * 4, bgra: false }
}

async function readWebGpu(
  { gpu: { device }, texture }: WebGpuParts,
  source: TextureSource,
  width: number,
  height: number,
): Promise<ReadBack> {
  // WebGPU wants rows in multiples of 256 bytes: 100 pixels are 400 bytes and take 512. Readers
  // have to step by the stride and not by the width.
  const stride = Math.ceil((width * 4) / 256) * 256
  const buffer = device.createBuffer({
    size: stride * height,
    usage: GPUBufferUsage.COPY_DST | GPUBufferUsage.MAP_READ,
  })
  try {
    const encoder = device.createCommandEncoder()
    const from = texture.getGpuSource(source)
    encoder.copyTextureToBuffer({ texture: from }, { buffer, bytesPerRow: stride }, { width, height })
    device.queue.submit([encoder.finish()])
    await buffer.mapAsync(GPUMapMode.READ)
    // Copied before unmap, which detaches the mapped memory.
    const bytes = new Uint8Array(buffer.getMappedRange().slice(0))
    buffer.unmap()
    return { bytes, stride, bgra: from.format === 'bgra8unorm' }
  } finally {
    buffer.destroy()
  }
}
