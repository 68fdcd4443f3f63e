export interface CueProgram<Cue> {
  presentationId: string
  /** In the order of their times. */
  cues: readonly Cue[]
  endMs: number
  loop?: boolean
}
export interface CuePlayerState {
  presentationId: string
  playing: boolean
  clock: 'wall'
  /** When the playhead was 0, on the owner's clock. */
  originAt: number
  pausedAtMs: number
  /** The last cue that fired; -1 before the first. */
  pointer: number
}
export interface CuePlayerHooks<Cue> {
  now(): number
  /** How long before its time a cue fires. */
  leadMs(): number
  /** `dueAt` is when it belongs on the screen. It may pause, stop or move the player. */
  fire(cue: Cue, index: number, dueAt: number, lateMs: number): void
  prepare?(cue: Cue, index: number): void
  onChange?(): void
  onEnd?(): void
  setTimer?(run: () => void, ms: number): unknown
  clearTimer?(timer: never): void
}

/** After a sleep the cues that were missed by more than this don't flash by one after the other. */
const MISSED_AFTER_MS = 1000

/** A program without length would start again for ever, in one call. */
const loops = ({ loop, cues, endMs }: CueProgram<unknown>) => Boolean(loop) && cues.length > 0 && endMs > 0
/** A clear alone doesn't say what is to be seen: the slide before it must come first. */
const lastSlideAt = (cues: readonly { atMs: number; clear?: unknown }[], ms: number) =>
  cues.findLastIndex(({ atMs, clear }) => atMs <= ms && !clear)
const lastCueAt = (cues: readonly { atMs: number }[], ms: number) => cues.findLastIndex(({ atMs }) => atMs <= ms)

/** Fires timed cues against a clock, with one timer. What a cue does is its owner's business. */
export class CuePlayer<Cue extends { atMs: number; clear?: unknown }> {
  private readonly hooks: CuePlayerHooks<Cue>
  private timer: unknown = null
  private state: CuePlayerState | null = null
  private program: CueProgram<Cue> | null = null

  constructor(hooks: CuePlayerHooks<Cue>) {
    this.hooks = hooks
  }

  get snapshot(): CuePlayerState | null {
    return this.state && { ...this.state }
  }
  get loaded(): CueProgram<Cue> | null {
    return this.program
  }
  playhead(): number {
    if (!this.state) return 0
    return this.state.playing ? this.hooks.now() - this.state.originAt : this.state.pausedAtMs
  }

  /** The cue that is in effect at the start fires at once. */
  play(program: CueProgram<Cue>, fromMs = 0): void {
    const { cues } = program
    const inEffect = cues[lastCueAt(cues, fromMs)]
    const pointer = inEffect ? cues.findIndex(({ atMs }) => atMs === inEffect.atMs) - 1 : -1
    this.take(program, { playing: true, originAt: this.hooks.now() + this.hooks.leadMs() - fromMs, pointer })
    this.arm()
  }
  load(program: CueProgram<Cue>, atMs: number): void {
    const pausedAtMs = Math.min(program.endMs, Math.max(0, atMs))
    this.take(program, { playing: false, pausedAtMs, pointer: lastCueAt(program.cues, pausedAtMs) })
  }
  private take(program: CueProgram<Cue>, state: Pick<CuePlayerState, 'playing' | 'pointer'> & Partial<CuePlayerState>) {
    this.cancel()
    this.program = program
    this.state = { presentationId: program.presentationId, clock: 'wall', originAt: 0, pausedAtMs: 0, ...state }
    this.hooks.onChange?.()
  }

  pause(): void {
    if (this.program && this.state?.playing)
      this.take(this.program, { playing: false, pausedAtMs: Math.max(0, this.playhead()), pointer: this.state.pointer })
  }
  resume(): void {
    const { state, program } = this
    if (!state || !program || state.playing) return
    this.take(program, { playing: true, originAt: this.hooks.now() - state.pausedAtMs, pointer: state.pointer })
    this.arm()
  }
  stop(): void {
    const hadState = this.state !== null
    this.cancel()
    this.state = this.program = null
    if (hadState) this.hooks.onChange?.()
  }
  /** As if that cue had been shown at that moment. */
  jumpTo(pointer: number, at: number): void {
    const cue = this.program?.cues[pointer]
    if (!this.state || !cue) return
    const place = this.state.playing ? { originAt: at - cue.atMs } : { pausedAtMs: cue.atMs }
    this.state = { ...this.state, ...place, pointer }
    this.arm()
    this.hooks.onChange?.()
  }
  dispose(): void {
    this.cancel()
  }

  private cancel(): void {
    const { timer, hooks } = this
    this.timer = null
    if (timer === null) return
    if (hooks.clearTimer) hooks.clearTimer(timer as never)
    else clearTimeout(timer as never)
  }

  private arm(): void {
    this.cancel()
    const { state, program, hooks } = this
    if (!state?.playing || !program) return
    const cue = program.cues[state.pointer + 1]
    // The first cue of the next pass needs its lead too.
    const leadMs = cue || loops(program) ? hooks.leadMs() : 0
    const delayMs = state.originAt + (cue?.atMs ?? program.endMs) - leadMs - hooks.now()
    if (cue) hooks.prepare?.(cue, state.pointer + 1)
    if (state !== this.state) return
    // Each pass begins from a timer, however short it is.
    if (delayMs <= 0 && (cue || !loops(program))) return this.land()
    const waitMs = Math.max(0, delayMs)
    this.timer = hooks.setTimer ? hooks.setTimer(this.land, waitMs) : setTimeout(this.land, waitMs)
  }

  private land = (): void => {
    this.timer = null
    const { state, program, hooks } = this
    if (!state?.playing || !program) return
    const playedMs = hooks.now() + hooks.leadMs() - state.originAt
    const isPassMissed = loops(program) && playedMs > program.endMs + MISSED_AFTER_MS
    if (isPassMissed || !program.cues[state.pointer + 1]) return this.reachEnd(state, program, playedMs)
    const pointer = Math.max(state.pointer + 1, lastSlideAt(program.cues, playedMs - MISSED_AFTER_MS))
    const cue = program.cues[pointer]!
    const fired = (this.state = { ...state, pointer })
    hooks.fire(cue, pointer, state.originAt + cue.atMs, Math.max(0, playedMs - cue.atMs))
    if (this.state === fired) this.arm()
    hooks.onChange?.()
  }

  private reachEnd(state: CuePlayerState, program: CueProgram<Cue>, playedMs: number): void {
    const { endMs, cues } = program
    if (!loops(program)) {
      this.take(program, { playing: false, pausedAtMs: endMs, pointer: cues.length - 1 })
      return this.hooks.onEnd?.()
    }
    const passes = Math.max(1, Math.floor(playedMs / endMs))
    this.state = { ...state, originAt: state.originAt + passes * endMs, pointer: -1 }
    this.arm()
    this.hooks.onChange?.()
  }
}
