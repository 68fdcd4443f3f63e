import { execFile, spawn } from 'node:child_process'
import type { Readable } from 'node:stream'
import { promisify } from 'node:util'
import type { CaptureSource } from '../../bridge/areas/liveInputs.ts'
import { ffmpegProgram } from '../media/programs.ts'
import { photoOf } from '../orvane/windowFrames.ts'
import type { Shell } from '../shell/shell.ts'
import type { FrameSink, StartSource } from './frameRelay.ts'
import { listX11Windows } from './x11Windows.ts'

const run = promisify(execFile)
/** `input`: how ffmpeg is told to capture it. */
type Capturable = Pick<CaptureSource, 'id' | 'name'> & { input: string[] }
const rate = ['-framerate', '30']
const fitted = (width: number, height: number) =>
  `scale='min(${width},iw)':'min(${height},ih)':force_original_aspect_ratio=decrease`

function program(): string {
  const found = ffmpegProgram()
  if (!found) throw new Error('ffmpeg is not installed: capturing a screen needs it.')
  return found
}

async function listCapturables(shell: Pick<Shell, 'displays' | 'headless'>): Promise<Capturable[]> {
  if (shell.headless) return []
  program()
  const { platform, env } = process
  const x11 = ['-f', 'x11grab', ...rate]
  const screens = (await shell.displays()).map(({ id, label, bounds, scale }, at) => {
    const [x, y, width, height] = [bounds.x, bounds.y, bounds.width, bounds.height].map((one) =>
      Math.round(one * scale),
    )
    const size = ['-video_size', `${width}x${height}`]
    const inputs: Record<string, string[]> = {
      darwin: ['-f', 'avfoundation', ...rate, '-i', `Capture screen ${at}:none`],
      win32: ['-f', 'gdigrab', ...rate, '-offset_x', `${x}`, '-offset_y', `${y}`, ...size, '-i', 'desktop'],
    }
    const input = inputs[platform] ?? [...x11, ...size, '-i', `${env.DISPLAY}+${x},${y}`]
    return { id: `screen:${id}`, name: label || `Screen ${at + 1}`, input }
  })
  const windows = (platform === 'linux' ? await listX11Windows() : []).map(({ id, title }) => ({
    id: `window:${id}`,
    name: title,
    input: [...x11, '-window_id', `${id}`, '-i', `${env.DISPLAY}`],
  }))
  return [...screens, ...windows]
}

async function thumbnailOf({ input }: Capturable, width: number): Promise<string> {
  const output = [
    '-frames:v',
    '1',
    '-vf',
    fitted(width, Math.round((width * 9) / 16)),
    '-c:v',
    'png',
    '-f',
    'image2pipe',
  ]
  const options = { encoding: 'buffer', timeout: 10_000, killSignal: 'SIGKILL', maxBuffer: 2 ** 25 } as const
  const { stdout } = await run(program(), ['-v', 'error', ...input, ...output, '-'], options)
  return `data:image/png;base64,${stdout.toString('base64')}`
}

/** One JPEG file after the other: only at its end does one hold these two bytes. */
function cutIntoFrames(bytes: Readable, sink: FrameSink): void {
  const end = Buffer.from([0xff, 0xd9])
  let rest = Buffer.alloc(0)
  bytes.on('data', (chunk: Buffer) => {
    // The two may have come apart.
    const from = Math.max(0, rest.length - 1)
    rest = Buffer.concat([rest, chunk])
    for (let at = rest.indexOf(end, from); at >= 0; at = rest.indexOf(end)) {
      const photo = photoOf(rest.subarray(0, at + end.length))
      if (photo) sink.frame(photo)
      rest = rest.subarray(at + end.length)
    }
  })
}
/** Small enough for the way to the windows, and too fine for an eye to tell. */
const asPhotos = ['-c:v', 'mjpeg', '-q:v', '2', '-pix_fmt', 'yuvj444p', '-f', 'image2pipe']
function capture({ input }: Capturable, sink: FrameSink, signal: AbortSignal): void {
  // On a busy machine two pictures get the same time, and the encoder ends at the second unless it is dropped.
  const output = ['-vf', fitted(1920, 1920), '-fps_mode', 'vfr', ...asPhotos, '-']
  const child = spawn(program(), ['-v', 'error', ...input, ...output], {
    signal,
    killSignal: 'SIGKILL',
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  cutIntoFrames(child.stdout, sink)
  child.on('error', () => sink.state('ended')).on('exit', () => sink.state('ended'))
}

/** The browser captures only what a person picks each time, so ffmpeg captures screens and windows. */
export function createScreenCapture(shell: Pick<Shell, 'displays' | 'headless'>) {
  const start: StartSource = (id, sink) => {
    const stopper = new AbortController()
    listCapturables(shell)
      .then((sources) => {
        const source = sources.find((one) => one.id === id)
        if (source && !stopper.signal.aborted) capture(source, sink, stopper.signal)
        else sink.state('ended')
      })
      .catch(() => sink.state('ended'))
    return () => stopper.abort()
  }
  async function listSources(thumbnailWidth: number): Promise<CaptureSource[]> {
    const describe = async (source: Capturable) => ({
      id: source.id,
      name: source.name,
      isScreen: source.id.startsWith('screen:'),
      thumbnailDataUrl: thumbnailWidth > 0 ? await thumbnailOf(source, thumbnailWidth).catch(() => '') : '',
    })
    return Promise.all((await listCapturables(shell)).map(describe))
  }
  return { start, listSources }
}
