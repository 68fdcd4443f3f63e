import { execFile } from 'node:child_process'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { ImageDecodeResult, WebsiteCaptureResult } from '../../bridge/areas/account.ts'
import { desktopApi } from '../../bridge/contract.ts'
import { normalizeWebsiteUrl } from '../../bridge/webAddresses.ts'
import type { Host } from '../host.ts'
import { pause } from '../pause.ts'
import type { Shell, Win } from '../shell/shell.ts'

export const captureLimits = {
  CAPTURE_TIMEOUT_MS: 10_000,
  CAPTURE_SETTLE_MS: 600,
  CAPTURE_MIN_PX: 320,
  CAPTURE_MAX_PX: 3840,
  MAX_CONCURRENT_CAPTURES: 2,
  MAX_QUEUED_CAPTURES: 8,
}
type CaptureLimits = typeof captureLimits
type CaptureSize = { width?: number; height?: number }

export const clampPx = (value: number | undefined, fallback: number): number =>
  Number.isFinite(value)
    ? Math.round(Math.min(Math.max(value!, captureLimits.CAPTURE_MIN_PX), captureLimits.CAPTURE_MAX_PX))
    : fallback

async function captureIn(win: Win, url: string, limits: CaptureLimits): Promise<WebsiteCaptureResult> {
  win.on('navigate', (request) => !request.popup && normalizeWebsiteUrl(request.url) !== null)
  const loading = win.load(url).then(() => true)
  const isLoaded = await Promise.race([loading, pause(limits.CAPTURE_TIMEOUT_MS)])
  // Closing the window fails what still loads.
  loading.catch(() => {})
  if (!isLoaded) return { ok: false, reason: 'timeout' }
  await pause(limits.CAPTURE_SETTLE_MS)
  const png = await win.capturePng()
  return { ok: true, url, width: png.readUInt32BE(16), height: png.readUInt32BE(20), data: new Uint8Array(png) }
}

async function captureWebsite(
  shell: Shell,
  typed: string,
  size: CaptureSize,
  limits: CaptureLimits,
): Promise<WebsiteCaptureResult> {
  const url = normalizeWebsiteUrl(String(typed))
  if (!url) return { ok: false, reason: 'invalid-url' }
  const bounds = { width: clampPx(size.width, 1920), height: clampPx(size.height, 1080) }
  const options = {
    url: 'about:blank',
    trust: 'throwaway',
    offscreen: true,
    show: false,
    focus: false,
    bounds,
  } as const
  try {
    const win = await shell.open(options)
    return await captureIn(win, url, limits).finally(() => win.close(true))
  } catch {
    return { ok: false, reason: 'load-failed' }
  }
}

/** Each capture costs a whole window: few run at once, and some more may wait their turn. */
function createCaptureSlots({ MAX_CONCURRENT_CAPTURES, MAX_QUEUED_CAPTURES }: CaptureLimits) {
  const waitingCaptures: (() => void)[] = []
  let runningCaptures = 0
  let admittedCaptures = 0
  return async (task: () => Promise<WebsiteCaptureResult>): Promise<WebsiteCaptureResult> => {
    if (admittedCaptures >= MAX_QUEUED_CAPTURES) return { ok: false, reason: 'busy' }
    admittedCaptures += 1
    if (runningCaptures < MAX_CONCURRENT_CAPTURES) runningCaptures += 1
    else await new Promise<void>((start) => waitingCaptures.push(start))
    try {
      return await task()
    } finally {
      admittedCaptures -= 1
      const next = waitingCaptures.shift()
      if (next) next()
      else runningCaptures -= 1
    }
  }
}

async function decodeImage(data: Uint8Array, filename: string, targetFormat: string): Promise<ImageDecodeResult> {
  const format = targetFormat === 'png' ? 'png' : 'jpeg'
  let folder = ''
  try {
    folder = await mkdtemp(join(tmpdir(), 'hesk-imgdecode-'))
    const source = join(folder, (filename || `input.${format}`).replace(/[^\w.-]/g, '_'))
    const target = join(folder, `decoded.${format}`)
    await writeFile(source, data)
    await promisify(execFile)('sips', ['-s', 'format', format, source, '--out', target])
    return { ok: true, data: await readFile(target) }
  } catch {
    return { ok: false, reason: 'decode-failed' }
  } finally {
    if (folder) await rm(folder, { recursive: true, force: true }).catch(() => {})
  }
}

interface ImageOptions {
  limits?: CaptureLimits
  platform?: NodeJS.Platform
}
/** Pictures of websites, and pictures in formats that pages can't read. */
export function registerImageHandlers(host: Pick<Host, 'router' | 'shell'>, options: ImageOptions = {}): void {
  const { limits = captureLimits, platform = process.platform } = options
  const withCaptureSlot = createCaptureSlots(limits)
  host.router.handle(desktopApi.image.captureWebsite, (_from, url, size) =>
    withCaptureSlot(() => captureWebsite(host.shell, url, size ?? {}, limits)),
  )
  host.router.handle(desktopApi.image.decodeImage, (_from, ...picture) =>
    platform === 'darwin' ? decodeImage(...picture) : { ok: false as const, reason: 'unsupported-platform' as const },
  )
}
