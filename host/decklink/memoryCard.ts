import { DeviceProbe, publishMemoryDevice } from '../automation/memoryDevices.ts'
import { startDueTimer } from '../orvane/dueTimer.ts'
import type { CardStats, DecklinkBridge, OpenedOutput } from './decklinkAddon.ts'
import { EMPTY_TICK_HISTOGRAM, type NativeEntry, type NativeTimeline } from './timeline/records.ts'

const modes: Record<string, Omit<OpenedOutput, 'id'>> = {
  '1080p5994': { width: 1920, height: 1080, timeScale: 60_000, frameDuration: 1001 },
  '360p25': { width: 640, height: 360, timeScale: 25_000, frameDuration: 1000 },
}
const connectors = [
  { name: 'Memory Card (1)', persistentId: 'memory-1', supportsExternalKeying: true, duplex: 'full' },
  { name: 'Memory Card (2)', persistentId: 'memory-2', supportsExternalKeying: false, duplex: 'half' },
  { name: 'Memory Card (3)', persistentId: 'memory-3', supportsExternalKeying: false, duplex: 'inactive' },
]
const ringDepth = 8

class Output {
  readonly probe = new DeviceProbe()
  readonly entries: NativeEntry[] = []
  readonly stats = { dropped: 0, repeated: 0, late: 0, scheduleFailures: 0, completed: 0 }
  /** The token of each frame that waits; 0 for one that was copied. */
  readonly waiting: number[] = []
  keyLevel = 0
  isPlaying = false
  tick = () => {}
  done = (_token: number) => {}
  readonly stop: () => void

  constructor(readonly mode: Omit<OpenedOutput, 'id'>) {
    this.stop = startDueTimer((1000 * mode.frameDuration) / mode.timeScale, () => this.playOne())
  }
  schedule(token: number): number {
    if (this.waiting.push(token) > ringDepth) {
      this.stats.dropped++
      this.done(this.waiting.shift()!)
    }
    return this.waiting.length
  }
  private playOne(): void {
    if (!this.isPlaying) return
    const token = this.waiting.shift()
    const repeat = token === undefined
    if (repeat) this.stats.repeated++
    else this.done(token)
    this.stats.completed++
    const depth = { ringDepth: this.waiting.length, scheduledAheadFrames: this.waiting.length }
    if (this.entries.push({ hostNs: Number(process.hrtime.bigint()), result: 'completed', repeat, ...depth }) > 3600)
      this.entries.shift()
    this.tick()
  }
}

/** A card with a keyer, a clock and surfaces, for tests. A surface is simply its bytes. */
export class MemoryCard implements DecklinkBridge {
  readonly outputs = new Map<number, Output>()
  private lastId = 0

  constructor() {
    publishMemoryDevice('card', this)
  }
  private output = (id: number) => this.outputs.get(id)!

  listDevices = () => connectors.map((connector, index) => ({ ...connector, index, supportsPlayback: true }))
  listSupportedModes = () => Object.keys(modes).map((mode) => ({ mode }))
  openOutput({ persistentId, displayMode }: { persistentId: string; displayMode: string }): OpenedOutput {
    const connector = connectors.find((one) => one.persistentId === persistentId)
    const mode = modes[displayMode]
    if (!connector || !mode) throw new Error('There is no such device or mode')
    if (connector.duplex === 'inactive') throw new Error('EnableVideoOutput failed')
    this.outputs.set(++this.lastId, new Output(mode))
    return { ...mode, id: this.lastId }
  }
  closeOutput(id: number): void {
    this.output(id).stop()
    this.outputs.delete(id)
  }
  enableExternalKey = (id: number, level: number): void => void (this.output(id).keyLevel = level)
  setFrameTick = (id: number, tick: () => void): void => void (this.output(id).tick = tick)
  setFrameDone = (id: number, done: (token: number) => void): void => void (this.output(id).done = done)
  startScheduledPlayback = (id: number): void => void (this.output(id).isPlaying = true)
  scheduleFrame(id: number, bgra: Uint8Array): number {
    const output = this.output(id)
    const { width, height } = output.mode
    if (bgra.length !== width * height * 4) throw new Error('The frame has not the size of the mode')
    output.probe.notePicture(bgra, width, height)
    return output.schedule(0)
  }
  scheduleFrameFromIOSurface(id: number, surface: unknown, token: number, rowOffset: number): void {
    if (!(surface instanceof Uint8Array)) throw new Error('That is no surface')
    const output = this.output(id)
    const { width, height } = output.mode
    output.probe.notePicture(surface.subarray(rowOffset * width * 4, (rowOffset + height) * width * 4), width, height)
    output.schedule(token)
  }
  ioSurfaceRead(surface: unknown, into: Uint8Array, firstRow: number, rows: number, rowBytes: number): void {
    if (surface instanceof Uint8Array) into.set(surface.subarray(firstRow * rowBytes, (firstRow + rows) * rowBytes))
  }
  enableAudio = (id: number): void => void this.output(id)
  scheduleAudio = (id: number, planar: Uint8Array): void => this.output(id).probe.noteSound(planar)
  outputStats = (id: number): CardStats => ({ ...this.output(id).stats, buffered: this.output(id).waiting.length })
  getFrameTimeline(id: number): NativeTimeline {
    const { entries, stats } = this.output(id)
    return { entries: [...entries], overwritten: stats.dropped, tick: EMPTY_TICK_HISTOGRAM }
  }
}
