import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { resolveLiveTimelineContext, timingLabel } from './liveContext.ts'

/** Whether the presentation can be played with its timing, and what its button says. Who only watches reads the host's. */
export function usePresentationPlayState() {
  const ctx = useEditorStore(resolveLiveTimelineContext)
  const transport = useEditorStore((state) => state.tlTransport)
  const recording = useEditorStore((state) => state.tlRecording)
  const mirror = useEditorStore((state) => state.tlMirror)
  const viewer = mirror !== null
  const hostKnowsPlay = mirror?.transport !== undefined
  const place = (viewer ? mirror.transport : transport) ?? null
  const endMs = (viewer ? ctx.resolved : transport)?.endMs ?? 0
  const playing = place?.playing ?? false
  const resumable = place !== null && place.playheadMs < endMs
  const notes = transport?.notes ?? ctx.resolved?.notes ?? []
  return {
    ctx,
    viewer,
    hostKnowsPlay,
    recording,
    /** Null while nothing is loaded. */
    place,
    endMs,
    cuesMs: (viewer ? ctx.resolved?.spans.map(({ startMs }) => startMs) : transport?.cuesMs) ?? [],
    playing,
    canPress: viewer ? hostKnowsPlay && ctx.canPlay : ctx.canPlay || transport !== null,
    playLabel: playing ? 'Pause' : resumable ? 'Resume' : 'Play presentation',
    label: transport?.label ?? (ctx.canPlay ? timingLabel(ctx.resolved!) : null),
    warning: (viewer ? null : transport?.message) ?? notes[0] ?? null,
  }
}
