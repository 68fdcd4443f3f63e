import { errorText } from '../app/errorText.ts'
import { DAY_MS } from './dates.ts'
import { computeActiveOccurrences, type Schedule, type ScheduleOccurrence, type ScheduleRun } from './schedules.ts'

/** What the engine does with the console. */
export interface ScheduleStage {
  /** Answers the id of the deck that is loaded then; fails with a sentence. */
  loadContent(content: Schedule['content']): Promise<string>
  findDestination(id: string): { kind: string; status: string } | undefined
  arm(destinationId: string): Promise<void>
  disarm(destinationId: string): Promise<void>
  /** False when the loaded deck has no slide to play. */
  playFirstSlide(): Promise<boolean>
  deckLoaded(): string | null
  deckOnAir(): string | null
  clearAll(): Promise<void>
  /** The operator shows something else since; this outlives the program. */
  noteTakenOver(startMs: number): void
  /** The start that was noted last, else 0. */
  takenOverUntil(): number
}
export interface ScheduleSource {
  loadSchedules(): Promise<Schedule[]>
  subscribeSchedules(listener: () => void): () => void
  recordLastRun(scheduleId: string, run: ScheduleRun): Promise<void>
}
interface RunningOccurrence extends ScheduleOccurrence {
  deckId: string
  /** The outputs that it turned on itself. */
  armedIds: string[]
}

const timing = {
  lookAheadMs: DAY_MS,
  /** Timers stand still while the machine sleeps, and the clock can be set. */
  longestSleepMs: 30_000,
  retryMs: 10_000,
}
const pruning = { fromKeys: 256, olderThanMs: 7 * DAY_MS }
const keyOf = ({ schedule, startMs }: ScheduleOccurrence) => `${schedule.id}@${startMs}`

/** Plays schedules when their time comes. Of several at once the one that began last plays; the one before resumes. */
export class ScheduleEngine {
  private readonly source: ScheduleSource
  private readonly stage: ScheduleStage
  private unsubscribe: (() => void) | null = null
  private wakeUp: ReturnType<typeof setTimeout> | undefined
  private started = false
  private ticking = false
  private tickQueued = false
  private hasLookedBack = false
  private running: RunningOccurrence | null = null
  /** Started or skipped, by key, with their starts: none is tried twice. */
  private readonly handled = new Map<string, number>()
  private readonly superseded = new Map<string, RunningOccurrence>()

  constructor(source: ScheduleSource, stage: ScheduleStage) {
    this.source = source
    this.stage = stage
  }

  start(): void {
    if (this.started) return
    this.started = true
    this.unsubscribe = this.source.subscribeSchedules(() => void this.tick())
    void this.tick()
  }
  stop(): void {
    clearTimeout(this.wakeUp)
    this.unsubscribe?.()
    this.started = false
  }

  private async tick(): Promise<void> {
    if (!this.started) return
    this.tickQueued = this.ticking
    if (this.ticking) return
    this.ticking = true
    const wakeAt = await this.runTransitions(Date.now()).catch((error: unknown) => {
      console.error('[scheduleEngine] tick failed:', error)
      return Date.now() + timing.retryMs
    })
    this.ticking = false
    clearTimeout(this.wakeUp)
    if (this.tickQueued) return this.tick()
    const sleepMs = Math.min(timing.longestSleepMs, Math.max(0, (wakeAt ?? Infinity) - Date.now()))
    if (this.started) this.wakeUp = setTimeout(() => void this.tick(), sleepMs)
  }

  /** Answers when the next start or end is due. */
  private async runTransitions(now: number): Promise<number | null> {
    const schedules = await this.source.loadSchedules()
    const { active, nextTransitionAt } = computeActiveOccurrences(schedules, now, timing.lookAheadMs)
    // After a crash in the middle of a service, the loop before it must not come back.
    const overUntil = this.hasLookedBack ? 0 : this.stage.takenOverUntil()
    for (const one of active) if (one.startMs <= overUntil) this.markHandled(one)
    this.hasLookedBack = true
    const winner = active.at(-1)
    const isActive = (occurrence: ScheduleOccurrence) => active.some((one) => keyOf(one) === keyOf(occurrence))
    const detail = `Superseded by "${winner?.schedule.name ?? 'another schedule'}"`
    const skip = (one: ScheduleOccurrence) => this.record(one, now, { outcome: 'skipped', detail })
    for (const over of [...this.superseded.values()].filter((one) => !isActive(one))) await this.endSuperseded(over)
    const { running } = this
    const isTakenOver = running !== null && this.isTakenOver(running)
    if (isTakenOver) this.stage.noteTakenOver(running.startMs)
    // Somebody showed something in between and went back to it.
    else if (running?.deckId === this.stage.deckOnAir() && running?.startMs === this.stage.takenOverUntil())
      this.stage.noteTakenOver(0)
    if (running && (!winner || keyOf(winner) !== keyOf(running))) {
      this.running = null
      // Nor may one that waits for the end of this one.
      if (isTakenOver && !isActive(running)) this.superseded.clear()
      if (isActive(running)) this.superseded.set(keyOf(running), running)
      await (isActive(running) ? skip(running) : this.end(running))
    }
    for (const loser of active.slice(0, -1)) if (this.markHandled(loser)) await skip(loser)
    if (winner && (this.markHandled(winner) || this.superseded.has(keyOf(winner)))) await this.play(winner)
    // What "at the end" means can be changed while it plays.
    else if (winner && this.running) this.running.schedule = winner.schedule
    this.prune(now)
    return nextTransitionAt
  }

  /** False when it was already. */
  private markHandled(occurrence: ScheduleOccurrence): boolean {
    const isNew = !this.handled.has(keyOf(occurrence))
    this.handled.set(keyOf(occurrence), occurrence.startMs)
    return isNew
  }
  private prune(now: number): void {
    if (this.handled.size < pruning.fromKeys) return
    for (const [key, startMs] of this.handled) if (now - startMs > pruning.olderThanMs) this.handled.delete(key)
  }

  /** A playlist goes on to its next presentation by itself. */
  private isTakenOver({ schedule, deckId }: RunningOccurrence): boolean {
    return schedule.content.kind === 'presentation' && (this.stage.deckOnAir() ?? deckId) !== deckId
  }

  private async play(occurrence: ScheduleOccurrence): Promise<void> {
    const { stage } = this
    const { content, armDestinationIds } = occurrence.schedule
    const startedAt = Date.now()
    const armedIds = new Set(this.superseded.get(keyOf(occurrence))?.armedIds)
    this.superseded.delete(keyOf(occurrence))
    try {
      const deckId = await stage.loadContent(content)
      for (const id of armDestinationIds) if (await this.arm(id)) armedIds.add(id)
      // While the outputs came on, the console may have been given another deck: that must not go on air.
      if (stage.deckLoaded() !== deckId) await stage.loadContent(content)
      if (stage.deckLoaded() !== deckId) throw new Error('Something else was loaded at that moment.')
      if (!(await stage.playFirstSlide())) throw new Error('Loaded content has no slides to play.')
      this.running = { ...occurrence, deckId, armedIds: [...armedIds] }
      const missing = armDestinationIds.filter((id) => !stage.findDestination(id))
      const detail = missing.length ? `Missing destinations: ${missing.join(', ')}` : undefined
      await this.record(occurrence, startedAt, { outcome: 'ok', detail })
    } catch (error) {
      await this.record(occurrence, startedAt, { outcome: 'error', detail: errorText(error, String(error)) })
    }
  }

  /** True when it was this that turned the output on. */
  private async arm(id: string): Promise<boolean> {
    const destination = this.stage.findDestination(id)
    if (!destination || destination.kind === 'broadcast' || destination.status === 'armed') return false
    await this.stage.arm(id)
    return this.stage.findDestination(id)?.status === 'armed'
  }

  /** The one that plays now keeps the screens, and turns them off at its own end. */
  private async endSuperseded(over: RunningOccurrence): Promise<void> {
    this.superseded.delete(keyOf(over))
    if (!this.running) await this.end(over)
    else if (over.schedule.endAction !== 'hold') this.running.armedIds.push(...over.armedIds)
  }

  private async end({ schedule, deckId, armedIds }: RunningOccurrence): Promise<void> {
    // A service that began a minute early must not go dark when the loop before it ends.
    const isTakenOver = (this.stage.deckOnAir() ?? deckId) !== deckId
    if (schedule.endAction === 'hold' || isTakenOver) return
    try {
      await this.stage.clearAll()
      for (const id of armedIds) await this.stage.disarm(id)
    } catch (error) {
      console.error('[scheduleEngine] end-of-window clear failed:', error)
    }
  }

  private async record({ schedule }: ScheduleOccurrence, at: number, run: Omit<ScheduleRun, 'at'>): Promise<void> {
    await this.source
      .recordLastRun(schedule.id, { at: new Date(at).toISOString(), ...run })
      .catch((error: unknown) => console.warn('[scheduleEngine] could not record lastRun:', error))
  }
}
