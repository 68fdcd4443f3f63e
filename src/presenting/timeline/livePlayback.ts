import type { LiveSlide } from '../../hooks/editorStore/consoleRecords.ts'
import type { TransportPlace } from '../../hooks/editorStore/liveTimelineSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { ClearCue, HeskFile, TimelineCue } from '../../model/records.ts'
import { slideTitleIn } from '../../model/slides.ts'
import { CuePlayer, type CueProgram } from '../../motion/timeline/CuePlayer.ts'
import type { TimelineNote } from '../../motion/timeline/recorder.ts'
import type { ResolvedTimeline } from '../../motion/timeline/resolveTimeline.ts'
import { continuesShowing } from '../../motion/timeline/spans.ts'
import { ovcActivateSlide, ovcSetLiveBuildStep } from '../console/air/activation.ts'
import { ovcRescheduleAutoAdvance } from '../console/air/autoAdvance.ts'
import { clearsByKind } from '../console/air/clears.ts'
import { consolePorts } from '../console/ports.ts'
import { resolveLiveTimelineContext, timingLabel } from './liveContext.ts'

const { getState, setState } = useEditorStore

type LiveCue = TimelineCue & { clear?: ClearCue['kind'] }
interface Loaded {
  file: HeskFile
  itemId: string | null
  resolved: ResolvedTimeline
  program: CueProgram<LiveCue>
  /** Its slide that was on air last: it plays on after a clear, also while the operator looks at another presentation. */
  place: LiveSlide | null
}
const timing = { leadMs: 100, broadcastLeadMs: 200, lateAfterMs: 250 }

let loaded: Loaded | null = null
let message: string | null = null
let lateMessage: string | null = null
let ownClears = 0

const isBroadcasting = () => consolePorts.audience.showAtLeadMs() !== null
const player = new CuePlayer<LiveCue>({
  now: () => Date.now(),
  leadMs: () => (isBroadcasting() ? timing.broadcastLeadMs : timing.leadMs),
  fire(cue, index, dueAt, lateMs) {
    fireCue(cue, index, dueAt, lateMs).catch((error: unknown) => {
      console.error('[timeline] a cue failed:', error)
      pauseWith(`Cue ${index + 1} failed — Resume to carry on`)
    })
  },
  prepare({ slideId, clear }) {
    if (clear || !isBroadcasting()) return
    void consolePorts.audience.isRoomReadyFor(slideId).then((isReady) => {
      if (isReady || !loaded) return
      console.warn(`[timeline] the room does not hold ${slideId} yet — its cue may land late`)
      message = "Phones don't have the next slide yet"
      publish()
    })
  },
  onChange: publish,
  onEnd: () => change(null, publish),
})

function publish(): void {
  const state = player.snapshot
  if (!state || !loaded) return setState({ tlTransport: null })
  const { file, itemId, resolved, program } = loaded
  const { endMs, source, from, notes } = resolved
  const place = { playing: state.playing, playheadMs: player.playhead(), at: Date.now() }
  const cues = { cueId: program.cues[state.pointer]?.id ?? null, cuesMs: program.cues.map(({ atMs }) => atMs) }
  const words = { notes, label: timingLabel(resolved), message: message ?? lateMessage }
  setState({ tlTransport: { fileId: file.id, itemId, endMs, source, from, ...place, ...cues, ...words } })
}

/** Auto-advance stands back while timing plays, and takes over when it doesn't. */
function change(told: string | null, move: () => void): void {
  message = told
  move()
  publish()
  ovcRescheduleAutoAdvance()
}
const pauseWith = (told: string | null) => change(told, () => player.pause())

async function runClear(kind: ClearCue['kind']): Promise<void> {
  ownClears++
  try {
    await clearsByKind[kind]?.()
  } finally {
    ownClears--
  }
}

function showSlide({ program, file, place }: Loaded, index: number, cueAt: number): Promise<void> {
  const cue = program.cues[index]!
  const { slideId, buildStep, continues } = cue
  const { ovcLiveSlide: live, ovcCurrentPresentationSlides } = getState()
  const how = { origin: 'transport', cueAt }
  const goesOn = continues || continuesShowing(program.cues[index - 1], cue)
  if (live?.file.id === file.id && live.slideId === slideId && goesOn) return ovcSetLiveBuildStep(buildStep ?? 0, how)
  // An arrangement repeats slides: the coming one is meant.
  const after = index && place ? place.stepIndex : -1
  const position = (place?.order ?? ovcCurrentPresentationSlides).findIndex(
    ({ id }, at) => id === slideId && at > after,
  )
  const options = { ...how, ...(buildStep !== undefined && { buildStep }), ...(place && { from: place }) }
  return ovcActivateSlide(slideId, position < 0 ? null : position, options)
}

async function fireCue(cue: LiveCue, index: number, dueAt: number, lateMs: number): Promise<void> {
  if (!loaded) return
  const { ovcLiveSlide: live } = getState()
  if (live?.file.id === loaded.file.id) loaded.place = live
  const isLate = lateMs > timing.lateAfterMs
  lateMessage = isLate ? `Cue ${index + 1} was ${Math.round(lateMs)} ms late` : null
  if (isLate) console.warn(`[timeline] cue ${index + 1} fired ${Math.round(lateMs)} ms late`)
  if (cue.clear) return runClear(cue.clear)
  const { file } = loaded
  const shown = showSlide(loaded, index, dueAt)
  if (file.slides.find(({ id }) => id === cue.slideId)?.game) pauseWith("Game running — Resume when it's done.")
  await shown
}

function buildProgram(): Loaded | null {
  const { canPlay, file, itemId, resolved } = resolveLiveTimelineContext(getState())
  if (!canPlay || !file || !resolved) return null
  const cues: LiveCue[] = [
    ...resolved.spans.map(({ cueId: id, startMs: atMs, slideId, buildStep, continues }) => ({
      id,
      atMs,
      slideId,
      ...(buildStep !== undefined && { buildStep }),
      ...(continues && { continues }),
    })),
    ...resolved.clearCues.map(({ id, atMs, kind }) => ({ id, atMs, slideId: '', clear: kind })),
  ].sort((a, b) => a.atMs - b.atMs)
  const program = { presentationId: file.id, cues, endMs: resolved.endMs, loop: resolved.loop }
  return { file, itemId, resolved, program, place: null }
}

const relayed = (action: string) => consolePorts.relay({ id: 'ov_transport', args: { action } })

export function tlPlay(): void {
  const next = relayed('play') || getState().tlRecording ? null : buildProgram()
  if (!next) return
  loaded = next
  change(null, () => player.play(next.program))
}
export function tlPause(): void {
  if (!relayed('pause')) pauseWith(null)
}
export function tlResume(): void {
  if (relayed('resume') || player.snapshot?.playing) return
  if (!loaded) return tlPlay()
  const { program } = loaded
  const isOver = player.playhead() >= program.endMs
  // The timing may have been edited since; with another presentation on air, this one begins again.
  const next = isOver && resolveLiveTimelineContext(getState()).fileId === loaded.file.id ? buildProgram() : null
  loaded = next ?? loaded
  change(null, () => (isOver ? player.play(next?.program ?? program) : player.resume()))
}
export function tlStop(): void {
  loaded = lateMessage = null
  change(null, () => player.stop())
}
/** Who only watches goes by the host's transport: "play" would start the show again. */
export function tlTogglePlay(): void {
  const { tlMirror, tlTransport } = getState()
  const transport = tlMirror ? tlMirror.transport : tlTransport
  if (!transport) tlPlay()
  else if (transport.playing) tlPause()
  else tlResume()
}
export function tlRunTransportCommand(action: string): void {
  if (action === 'pause') tlPause()
  else if (action === 'resume') tlResume()
  else tlPlay()
}

export const playheadOf = ({ playing, playheadMs, at }: TransportPlace, now = Date.now()): number =>
  playheadMs + (playing ? now - at : 0)

/** For the machine that takes the show over: it waits where the host before it was. */
export function tlAdoptMirroredTransport(transport: TransportPlace | null | undefined): void {
  const next = transport && buildProgram()
  if (!next) return
  loaded = next
  const inEffect = next.program.cues.findLast(({ atMs }) => atMs <= playheadOf(transport))
  change('Host changed — Resume to carry on', () => player.load(next.program, inEffect?.atMs ?? 0))
}

/** The coming one before one that has been. */
function findCue(matches: (cue: LiveCue) => boolean): number {
  const { cues } = loaded!.program
  const pointer = player.snapshot?.pointer ?? -1
  if (cues[pointer + 1] && matches(cues[pointer + 1]!)) return pointer + 1
  const coming = cues.findIndex((cue, index) => index >= pointer && matches(cue))
  return coming < 0 ? cues.findLastIndex(matches) : coming
}
const isStepOf = (note: TimelineNote) => (cue: LiveCue) =>
  cue.slideId === note.slideId && (cue.buildStep ?? 0) === (note.buildStep ?? 0)

/** A click by hand moves the playhead to its slide. */
export function followActivation(note: TimelineNote): void {
  if (!loaded || note.origin !== 'operator') return
  if (note.fileId !== loaded.file.id) return tlStop()
  const index = [isStepOf(note), (cue: LiveCue) => cue.slideId === note.slideId].map(findCue).find((at) => at >= 0)
  if (index !== undefined) return jumpAfterClick(index, note.at)
  pauseWith(`${slideTitleIn(loaded.file.slides, note.slideId) ?? 'This slide'} isn't in the recording`)
}
export function followBuildStep(note: TimelineNote): void {
  const index = note.origin === 'operator' && note.fileId === loaded?.file.id ? findCue(isStepOf(note)) : -1
  if (index >= 0) jumpAfterClick(index, note.at)
}
/** A cue that is due right after it must come after the click's own slide, which isn't on air yet. */
function jumpAfterClick(index: number, at: number): void {
  message = null
  queueMicrotask(() => player.jumpTo(index, at))
}

export function tlNoteClear(): void {
  if (!ownClears && player.snapshot?.playing) pauseWith('Paused — Clear')
}
