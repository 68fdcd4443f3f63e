import { getLiveInputManager, LIVE_INPUT_LEASE_MS, type LiveInputManager } from './liveInputManager.ts'

/** Keeps a changing set of inputs open for one owner. */
export class LiveInputLeaseHolder {
  private readonly keys = new Set<string>()
  private timer: ReturnType<typeof setInterval> | undefined

  constructor(
    private readonly owner: string,
    private readonly manager: Pick<LiveInputManager, 'retain' | 'release'> = getLiveInputManager(),
  ) {}

  heldKeys = (): string[] => Array.from(this.keys)
  setKeys(wanted: Iterable<string>): void {
    const next = new Set(wanted)
    for (const key of this.keys) {
      if (next.has(key)) continue
      this.keys.delete(key)
      this.manager.release(key, this.owner)
    }
    for (const key of next) this.keys.add(key)
    this.renew()
    if (!next.size) this.stopRenewing()
    else this.timer ??= setInterval(() => this.renew(), LIVE_INPUT_LEASE_MS / 2)
  }
  stop = (): void => this.setKeys([])

  private renew(): void {
    for (const key of this.keys) this.manager.retain(key, this.owner)
  }
  private stopRenewing(): void {
    clearInterval(this.timer)
    this.timer = undefined
  }
}
