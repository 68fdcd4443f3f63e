let driver: string | null | undefined

/** What draws WebGL here; null where nothing does. */
export function webGlDriver(): string | null {
  if (driver !== undefined) return driver
  const gl = new OffscreenCanvas(1, 1).getContext('webgl2', { antialias: false, depth: false })
  const name = gl?.getExtension('WEBGL_debug_renderer_info')?.UNMASKED_RENDERER_WEBGL
  driver = gl ? String(gl.getParameter(name ?? gl.RENDERER)) : null
  gl?.getExtension('WEBGL_lose_context')?.loseContext()
  return driver
}

export const lacksGraphicsCard = (): boolean =>
  /llvmpipe|softpipe|swiftshader|basic render|software/i.test(webGlDriver() ?? 'software')
