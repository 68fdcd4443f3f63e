import { feedArguments } from '../encode/encodeArguments.ts'
import { FfmpegFeed } from '../encode/ffmpegFeed.ts'
import { AUDIO_SAMPLE_RATE } from '../encode/soundFeed.ts'
import { ffmpegProgram } from '../media/programs.ts'
import { startDueTimer } from '../orvane/dueTimer.ts'
import { execFile } from 'node:child_process'
import type { CardStats, DecklinkBridge, OpenedOutput } from './decklinkAddon.ts'

/** Unless it is told, ffmpeg holds half a second back. */
const prerollSec = 0.1

/** All that it prints. Its listings end with an error code, also when they worked. */
const ask = (program: string, values: string[]) =>
  new Promise<string>((resolve) =>
    execFile(program, ['-hide_banner', ...values], { timeout: 10_000 }, (_error, output, errors) =>
      resolve(output + errors),
    ),
  )

type Mode = Omit<OpenedOutput, 'id'> & { mode: string }
/** Of lines such as "Hp59  1920x1080 at 60000/1001 fps". The output is progressive, so interlaced modes are left out. */
function parseModes(listing: string): Mode[] {
  return Array.from(listing.matchAll(/(\d+)x(\d+) at (\d+)\/(\d+) fps(?! \(interlaced)/g), ([, ...numbers]) => {
    const [width, height, timeScale, frameDuration] = numbers.map(Number) as [number, number, number, number]
    const rate = (timeScale / frameDuration).toFixed(2).replace('.00', '').replace('.', '')
    return { mode: `${height}p${rate}`, width, height, timeScale, frameDuration }
  }).filter(({ mode }, at, all) => all.findIndex((other) => other.mode === mode) === at)
}

interface Output {
  feed: FfmpegFeed
  fps: number
  failure: string
  stopTicks?: () => void
}

/** A card behind an ffmpeg that was built for it. That road has no keyer and no timeline, and ticks by the clock. */
export class FfmpegCard implements DecklinkBridge {
  private readonly outputs = new Map<number, Output>()
  private lastId = 0

  constructor(private readonly program: string) {}

  async listDevices() {
    const listing = await ask(this.program, ['-sinks', 'decklink'])
    return Array.from(listing.matchAll(/^[ *] +(\S.*?) \[(.+)\]/gm), ([, persistentId = '', name = ''], index) => {
      return { index, name, persistentId, supportsPlayback: true, supportsExternalKeying: false, duplex: 'full' }
    })
  }
  private async modesOf(persistentId: string): Promise<Mode[]> {
    return parseModes(
      await ask(this.program, ['-f', 'lavfi', '-i', 'nullsrc', '-f', 'decklink', '-list_formats', '1', persistentId]),
    )
  }
  async listSupportedModes(index: number) {
    const device = (await this.listDevices())[index]
    return device ? (await this.modesOf(device.persistentId)).map(({ mode }) => ({ mode })) : []
  }

  async openOutput({
    persistentId,
    displayMode,
  }: {
    persistentId: string
    displayMode: string
  }): Promise<OpenedOutput> {
    // Only a name that ffmpeg gave goes back on its command line.
    if (!(await this.listDevices()).some((device) => device.persistentId === persistentId))
      throw new Error('That DeckLink device is not connected.')
    const mode = (await this.modesOf(persistentId)).find((one) => one.mode === displayMode)
    if (!mode) throw new Error(`This device has no display mode "${displayMode}".`)
    const capture = { width: mode.width, height: mode.height, fps: mode.timeScale / mode.frameDuration }
    const values = [
      feedArguments(capture, { hasSound: true }),
      ['-vf', `scale=out_color_matrix=${mode.height >= 720 ? 'bt709' : 'bt601'}`, '-pix_fmt', 'uyvy422'],
      ['-r', `${mode.timeScale}/${mode.frameDuration}`, '-preroll', String(prerollSec), '-f', 'decklink', persistentId],
    ].flat()
    const onDied = (reason: string) => console.error('[decklink]', (output.failure = reason))
    const feed = new FfmpegFeed({ ...capture, program: this.program, values, hasSound: true, onDied })
    const output: Output = { feed, fps: capture.fps, failure: '' }
    this.outputs.set(++this.lastId, output)
    return { ...mode, id: this.lastId }
  }
  private running(id: number): Output {
    const output = this.outputs.get(id)
    if (!output?.feed.running) throw new Error(output?.failure || 'The output is closed.')
    return output
  }
  async closeOutput(id: number): Promise<void> {
    const output = this.outputs.get(id)
    this.outputs.delete(id)
    output?.stopTicks?.()
    await output?.feed.stop()
  }

  enableExternalKey(): void {
    throw new Error('This device has no external keyer')
  }
  setFrameTick(id: number, tick: () => void): void {
    const output = this.running(id)
    output.stopTicks = startDueTimer(1000 / output.fps, tick)
  }
  scheduleFrame(id: number, bgra: Uint8Array): number {
    const { feed } = this.running(id)
    feed.pushFrame(bgra)
    return feed.frames.waiting
  }
  /** ffmpeg starts by itself, and always with sound. */
  startScheduledPlayback = (id: number): void => void this.running(id)
  enableAudio = (id: number): void => void this.running(id)
  scheduleAudio(id: number, data: Uint8Array, noChannels: number, noSamples: number): void {
    const block = { sampleRate: AUDIO_SAMPLE_RATE, noChannels, noSamples, channelStrideBytes: noSamples * 4, data }
    this.running(id).feed.pushAudio(block)
  }
  outputStats(id: number): CardStats {
    const { framesIn, framesOut: completed, droppedFrames: dropped, waiting: buffered } = this.running(id).feed.frames
    return { dropped, buffered, completed, repeated: Math.max(0, completed - framesIn), late: 0, scheduleFailures: 0 }
  }
}

export async function findFfmpegCard(program = ffmpegProgram()): Promise<FfmpegCard | null> {
  return program && /^ .E +decklink\b/m.test(await ask(program, ['-devices'])) ? new FfmpegCard(program) : null
}
