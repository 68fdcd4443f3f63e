import { buildEditorTimelineProgram } from '../../hooks/timeline/editProgram.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { CuePlayer } from '../../motion/timeline/CuePlayer.ts'
import { editTiming } from '../../motion/timeline/editing.ts'

const { getState, setState } = useEditorStore

export interface EditPresenter {
  /** At rate 0 it stands still. */
  present(ms: number, rate: number): void
}
let presenter: EditPresenter | null = null
const programEnd = () => buildEditorTimelineProgram(getState()).endMs
const clock = { rate: 1, now: () => performance.now() * clock.rate }

function publish(): void {
  const edPlaying = player.snapshot?.playing ?? false
  const edPlayheadMs = Math.max(0, Math.min(player.playhead(), player.loaded?.endMs ?? 0))
  setState({ edPlaying, edPlayheadMs, edPlayheadAt: performance.now(), edRate: edPlaying ? clock.rate : 1 })
}
const player: CuePlayer<{ atMs: number }> = new CuePlayer({
  now: (): number => clock.now(),
  leadMs: () => 0,
  setTimer: (run, ms) => setTimeout(run, ms / clock.rate),
  fire: ({ atMs }) => presenter?.present(Math.max(atMs, player.playhead()), clock.rate),
  onChange: publish,
  onEnd: () => edRefresh(),
})

/** Also between two changes of the store. */
export function playheadNow(): number {
  const { edPlaying, edPlayheadMs, edPlayheadAt, edRate } = getState()
  return edPlaying
    ? Math.min(edPlayheadMs + (performance.now() - edPlayheadAt) * edRate, player.loaded!.endMs)
    : edPlayheadMs
}

function start(fromMs: number, rate: number): void {
  const { blocks, endMs } = buildEditorTimelineProgram(getState())
  if (!presenter || !blocks.length) return edPause()
  clock.rate = rate
  const cues = blocks.flatMap(({ spans }) => spans.map(({ startMs }) => ({ atMs: startMs })))
  player.play({ presentationId: 'edit', cues, endMs, loop: getState().edLoop }, fromMs >= endMs ? 0 : fromMs)
}

export function edSeek(ms: number): void {
  const endMs = programEnd()
  const edPlayheadMs = Math.max(0, Math.min(ms, endMs))
  const { edPlaying, edLoop } = getState()
  // To start at the end is to start from the beginning.
  if (edPlaying && (edLoop || edPlayheadMs < endMs)) return start(edPlayheadMs, clock.rate)
  player.pause()
  setState({ edPlayheadMs, edPlayheadAt: performance.now() })
  presenter?.present(edPlayheadMs, 0)
}
export const edRefresh = (): void => edSeek(playheadNow())
export function edPause(): void {
  if (!getState().edPlaying) return
  player.pause()
  edRefresh()
}
/** At a rate of 0 or less it stands still, and steps back so many seconds. */
export function edShuttle(rate: number): void {
  if (rate > 0) start(playheadNow(), rate)
  else edStepFrames(rate * editTiming.fps)
}
export const edPlay = (): void => {
  if (!getState().edPlaying) edShuttle(1)
}
export const edTogglePlay = (): void => (getState().edPlaying ? edPause() : edPlay())
/** Plays, and then twice and four times as fast. */
export const edForward = (): void => edShuttle(getState().edPlaying ? Math.min(4, clock.rate * 2) : 1)
export function edStepFrames(frames: number): void {
  edPause()
  const frameMs = 1000 / editTiming.fps
  edSeek((Math.round(playheadNow() / frameMs) + frames) * frameMs)
}
export const edBack = (): void => edShuttle(-1)
export function edToggleLoop(): void {
  setState(({ edLoop }) => ({ edLoop: !edLoop }))
  edRefresh()
}
export function edSeekCut(direction: 1 | -1): void {
  const { blocks, endMs } = buildEditorTimelineProgram(getState())
  const [now, starts] = [playheadNow(), blocks.map(({ startMs }) => startMs)]
  const margin = 500 / editTiming.fps
  edSeek(
    direction > 0
      ? (starts.find((ms) => ms > now + margin) ?? endMs)
      : (starts.findLast((ms) => ms < now - margin) ?? 0),
  )
}

/** While the player is on the screen. Answers the end of that. */
export function presentWith(one: EditPresenter): () => void {
  presenter = one
  edRefresh()
  return () => {
    presenter = null
    edPause()
  }
}

/** Tells the playhead's time now, after each seek, and in every frame while it plays: past React. */
export function followPlayhead(show: (ms: number) => void): () => void {
  let request = 0
  const step = () => {
    cancelAnimationFrame(request)
    show(playheadNow())
    if (getState().edPlaying) request = requestAnimationFrame(step)
  }
  const stop = useEditorStore.subscribe((state, before) => state.edPlayheadAt !== before.edPlayheadAt && step())
  step()
  return () => {
    stop()
    cancelAnimationFrame(request)
  }
}
