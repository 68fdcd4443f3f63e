import type { Win } from '../shell/shell.ts'
import type { CaptureSpec } from './paintFrame.ts'
import { acquireRenderWindow, type RenderWindowHandle } from './renderWindows.ts'
import { osrCommitMode, type SurfaceReader } from './windowCapture.ts'

export interface OsrOutputIdentity {
  /** Names what is painted. */
  renderKey: string
  /** With the slide's own alpha, for a device that keys. */
  transparent?: boolean
  /** With a frame counter in the picture. */
  diagnostic?: boolean
  /** False refuses it even where the environment asks for it. */
  sharedTexture?: boolean
}
export type RenderWindowAcquirer = (capture: CaptureSpec) => Promise<RenderWindowHandle>
export interface OsrDeps {
  createWindow: () => Promise<Win>
  loadWindow: (win: Win, params: Record<string, string>) => Promise<void>
  resolveSurfaceReader?: () => SurfaceReader | null
}

/** All that two outputs must have in common to be painted in one window. */
export function captureKey({ width, height, fps }: CaptureSpec, identity: OsrOutputIdentity): string {
  const marks = `${identity.diagnostic ? '|diag' : ''}${identity.sharedTexture ? '|zc' : ''}`
  return `${width}x${height}@${Math.round(fps)}|${identity.transparent ? 'key' : 'opaque'}${marks}`
}

export const pageParameters = (
  fps: number,
  { transparent, diagnostic }: OsrOutputIdentity,
): Record<string, string> => ({
  renderer: 'webgl',
  fps: String(fps),
  ...(osrCommitMode() === 'invalidate' && { commit: 'invalidate' }),
  ...(transparent && { keying: 'external' }),
  ...(diagnostic && { diag: '1' }),
})

/** A window for one output alone. */
export const osrAcquire =
  (identity: OsrOutputIdentity, { createWindow, loadWindow, resolveSurfaceReader }: OsrDeps): RenderWindowAcquirer =>
  (capture) => {
    const { renderKey, transparent, sharedTexture } = identity
    const key = `osr:${renderKey}|${captureKey(capture, identity)}`
    return acquireRenderWindow({
      key,
      capture,
      captureOptions: { transparent, sharedTexture, resolveSurfaceReader },
      create: createWindow,
      load: (win) => loadWindow(win, { outputKey: key, ...pageParameters(capture.fps, identity) }),
    })
  }
