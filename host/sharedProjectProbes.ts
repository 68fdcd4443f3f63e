import type { SharedProjectsState } from '../bridge/areas/files.ts'
import { ProbeProcess } from './probeProcess.ts'
import type { SharedProjectRegistry } from './sharedProjects.ts'

const WATCHDOG_INTERVAL_MS = 60_000
const LAST_SEEN_PERSIST_MS = 300_000

/** Keeps watch over which shared folders answer and take files. */
export class SharedProjectProbes {
  private readonly registry: SharedProjectRegistry
  private readonly probes: Pick<ProbeProcess, 'postProbeRequest' | 'end'>
  private lastSavedAt = 0
  private watchdog: ReturnType<typeof setInterval> | null = null

  constructor(
    registry: SharedProjectRegistry,
    probes: Pick<ProbeProcess, 'postProbeRequest' | 'end'> = new ProbeProcess(),
  ) {
    this.registry = registry
    this.probes = probes
  }

  async refreshAvailability(): Promise<Map<string, boolean>> {
    const { availability } = this.registry
    const roots = this.registry.enabled().map(({ id, path }) => ({ id, path }))
    if (!roots.length) return new Map()
    const answers = await this.probes.postProbeRequest('availability', roots)
    const now = Date.now()
    let changed = false
    for (const { id, path } of roots) {
      const entry = this.registry.find(id)
      // Forgotten, or pointed at another folder, while the probe ran.
      if (entry?.path !== path) continue
      const available = answers.get(id) === true
      changed ||= availability.get(id)?.available !== available
      availability.set(id, { available, lastCheckedAt: now })
      if (available) entry.lastSeenAt = now
    }
    if (changed || now - this.lastSavedAt > LAST_SEEN_PERSIST_MS) {
      this.trySave()
      this.lastSavedAt = now
    }
    return new Map([...availability].map(([id, record]) => [id, record.available]))
  }

  async refreshWritability(): Promise<Map<string, boolean>> {
    const roots = this.reachable().map(({ id, path }) => ({ id, path }))
    if (!roots.length) return new Map()
    const answers = await this.probes.postProbeRequest('writability', roots)
    let changed = false
    for (const { id, path } of roots) {
      const entry = this.registry.find(id)
      const takesFiles = answers.get(id)
      if (takesFiles === undefined || entry?.path !== path || entry.readOnly === !takesFiles) continue
      entry.readOnly = !takesFiles
      changed = true
    }
    if (changed) this.trySave()
    return answers
  }

  /** `onChange` gets the registry's state after each round, also when nothing changed. */
  startAvailabilityWatchdog(onChange: (state: SharedProjectsState) => void): void {
    this.stopAvailabilityWatchdog()
    const tick = async () => {
      await this.refreshAvailability()
      await this.refreshWritability()
      if (this.watchdog === timer) onChange(this.registry.state())
    }
    const timer = setInterval(() => void tick(), WATCHDOG_INTERVAL_MS)
    timer.unref()
    this.watchdog = timer
    void tick()
  }
  stopAvailabilityWatchdog(): void {
    if (this.watchdog) clearInterval(this.watchdog)
    this.watchdog = null
  }
  shutdownSharedProjects(): void {
    this.stopAvailabilityWatchdog()
    this.probes.end()
  }

  currentAvailableSharedRoots(): string[] {
    return this.reachable().map(({ path }) => path)
  }
  currentUnavailableSharedRoots(): string[] {
    const reachable = this.reachable()
    return this.registry.enabled().flatMap((entry) => (reachable.includes(entry) ? [] : [entry.path]))
  }

  /** A folder that was never probed counts as reachable. */
  private reachable() {
    return this.registry.enabled().filter(({ id }) => this.registry.availability.get(id)?.available !== false)
  }
  private trySave(): void {
    try {
      this.registry.save()
    } catch {
      // The next change saves again.
    }
  }
}
