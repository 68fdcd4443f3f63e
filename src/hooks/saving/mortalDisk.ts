import { vi } from 'vitest'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { toBytes } from '../../services/projectFolder/storage/storageBackend.ts'

export function createRandom(seed: number) {
  let state = seed
  const next = () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
  const below = (count: number) => Math.floor(next() * count)
  const pick = <T>(list: readonly T[]): T => list[below(list.length)]!
  return { next, below, pick }
}
export type Random = ReturnType<typeof createRandom>

const wait = (milliseconds: number) => new Promise<void>((resolve) => setTimeout(resolve, milliseconds))

/**
 * The clock stands still until a test moves it, and every pause of the program is a timer of that clock. So a seed
 * always gives the same order of events, however busy the machine is, and nothing outlives the session that began it.
 */
export function startVirtualTime(random: Random): void {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  let now = 0
  vi.spyOn(performance, 'now').mockImplementation(() => (now += random.below(4)))
  vi.spyOn(Math, 'random').mockImplementation(random.next)
  vi.stubGlobal('scheduler', { yield: () => wait(1) })
}
export function stopVirtualTime(): void {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
}
/** Moves the clock until the work is done. */
export async function finish<T>(work: Promise<T> | T): Promise<T> {
  let isDone = false
  const done = () => (isDone = true)
  const result = Promise.resolve(work)
  result.then(done, done)
  for (let turns = 0; !isDone; turns++) {
    if (turns > 20_000) throw new Error('This never ends')
    await vi.advanceTimersByTimeAsync(5)
  }
  return result
}

/** A disk that takes its time, and that the power leaves at a chosen moment: half of a temporary file may have landed. */
export class MortalDisk extends TroubledBackend {
  writesLeft = Infinity
  isDead = false
  slownessMs = 0
  /** Its drive is unplugged: nothing is there, and nothing can be put there. */
  isAway = false
  private readonly random: Random

  constructor(random: Random) {
    super()
    this.random = random
  }
  private async takeTime() {
    if (this.slownessMs) await wait(this.random.below(this.slownessMs))
    if (this.isDead) throw new Error('dead')
  }
  override async readFile(path: string) {
    await this.takeTime()
    return this.isAway ? null : super.readFile(path)
  }
  override async fileExists(path: string) {
    await this.takeTime()
    return !this.isAway && super.fileExists(path)
  }
  override async listDirectory(path: string) {
    await this.takeTime()
    return this.isAway ? [] : super.listDirectory(path)
  }
  override async writeFile(path: string, data: Uint8Array | ArrayBuffer | Blob) {
    await this.takeTime()
    if (this.isAway) throw new Error(`ENOENT: ${path}`)
    if (--this.writesLeft < 0) {
      const bytes = await toBytes(data)
      if (path.includes('.tmp-')) await super.writeFile(path, bytes.slice(0, bytes.length / 2))
      this.isDead = true
      throw new Error('dead')
    }
    await super.writeFile(path, data)
  }
  /** Not by a blob, whose bytes come when the machine finds the time. */
  override writeJSON(path: string, value: unknown) {
    return this.writeFile(path, new TextEncoder().encode(JSON.stringify(value)))
  }
  override async deleteFile(path: string) {
    await this.takeTime()
    if (!this.isAway) await super.deleteFile(path)
  }
  /** What the next session finds. */
  async survivor(): Promise<MortalDisk> {
    this.isDead = true
    await vi.advanceTimersByTimeAsync(0)
    const next = new MortalDisk(this.random)
    const paths = this.getAllPaths()
    for (const path of paths) await next.writeFile(path, new TextEncoder().encode(await this.textOf(path)))
    return next
  }
}
