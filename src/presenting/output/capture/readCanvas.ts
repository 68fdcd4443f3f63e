/** Timers of the usual kind come only every 4 ms when they follow each other: as long as the whole read takes. */
const pause = () => scheduler.postTask(() => {}, { delay: 1 })
const packBuffers = new WeakMap<WebGL2RenderingContext, { buffer: WebGLBuffer; bytes: number }>()

/** Asks for the canvas's pixels without waiting for them, and leaves the bindings as PixiJS knows them. */
export function beginRead(gl: WebGL2RenderingContext, width: number, height: number): WebGLSync | null {
  const pack = packBuffers.get(gl) ?? { buffer: gl.createBuffer(), bytes: 0 }
  packBuffers.set(gl, pack)
  const target = gl.getParameter(gl.READ_FRAMEBUFFER_BINDING) as WebGLFramebuffer | null
  gl.bindFramebuffer(gl.READ_FRAMEBUFFER, null)
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, pack.buffer)
  if (pack.bytes !== width * height * 4)
    gl.bufferData(gl.PIXEL_PACK_BUFFER, (pack.bytes = width * height * 4), gl.STREAM_READ)
  gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, 0)
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null)
  gl.bindFramebuffer(gl.READ_FRAMEBUFFER, target)
  const fence = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0)
  gl.flush()
  return fence
}
/** False when the graphics card was lost meanwhile. */
export async function endRead(gl: WebGL2RenderingContext, fence: WebGLSync, into: ArrayBuffer): Promise<boolean> {
  while (gl.clientWaitSync(fence, 0, 0) === gl.TIMEOUT_EXPIRED) await pause()
  gl.deleteSync(fence)
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, packBuffers.get(gl)!.buffer)
  gl.getBufferSubData(gl.PIXEL_PACK_BUFFER, 0, new Uint8Array(into))
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null)
  return !gl.isContextLost()
}
