import type { DestinationKind, OutputDestination, ScreenHealthRow } from '../../../hooks/editorStore/consoleRecords.ts'

export type OutputPipeline = 'popout' | 'ndi' | 'decklink' | 'osr'

const pipelines: Partial<Record<DestinationKind, OutputPipeline>> = {
  popout: 'popout',
  'native-display': 'popout',
  ndi: 'ndi',
  decklink: 'decklink',
  virtualcam: 'osr',
  rtmp: 'osr',
  record: 'osr',
}
/** None for what the audience service feeds: those have rows of their own. */
const outputKindToPipeline = (kind: DestinationKind): OutputPipeline | undefined => pipelines[kind]

const FRAME_STALL_MS = 3000
/** An output that is on and got no picture for too long. Times in milliseconds. */
export const isRecheckDue = (
  armed: boolean,
  lastFrameAt: number | null | undefined,
  now: number,
  thresholdMs = FRAME_STALL_MS,
): boolean => armed && (lastFrameAt == null || now - lastFrameAt >= thresholdMs)

/** Windows are painted by the system, which tells nobody. */
export const hasFrameHeartbeat = (kind: DestinationKind): boolean =>
  (outputKindToPipeline(kind) ?? 'popout') !== 'popout'

interface OutputHealthRow extends ScreenHealthRow {
  kind: OutputPipeline
}
export function buildOutputHealthRow(
  { id, kind, label, status, recovering, errorMessage, displayCoverage }: OutputDestination,
  { lastFrameAt, now, audioFlowing }: { lastFrameAt: number | undefined; now: number; audioFlowing: boolean },
): OutputHealthRow | null {
  const pipeline = outputKindToPipeline(kind)
  if (!pipeline) return null
  const armed = status === 'armed' || status === 'arming'
  const coverage = kind === 'native-display' ? displayCoverage : undefined
  const hasNoFrames = hasFrameHeartbeat(kind) && isRecheckDue(armed, lastFrameAt, now)
  const detail = errorMessage ?? (recovering ? 'recovering' : undefined)
  return {
    id,
    kind: pipeline,
    label,
    stalled: armed && (recovering === true || coverage?.covering === false || hasNoFrames),
    stale: {},
    armed,
    ...(hasFrameHeartbeat(kind) && lastFrameAt !== undefined && { lastFrameAt }),
    ...(coverage && { coverage }),
    ...(audioFlowing && { audio: true }),
    ...(detail && { detail }),
  }
}

export const buildPreviewHealthRow = (live: { hasLiveContent: boolean; healthy: boolean }): ScreenHealthRow => ({
  id: 'preview',
  kind: 'preview',
  label: 'Live preview',
  stalled: live.hasLiveContent && !live.healthy,
  stale: {},
  armed: live.hasLiveContent,
})

export const buildReceiverHealthRow = (
  kind: 'phones' | 'tv',
  count: number,
  isThemeStale: boolean,
): ScreenHealthRow => ({
  id: kind,
  kind,
  label: kind === 'phones' ? 'Phones' : 'TV',
  stalled: false,
  stale: { theme: count > 0 && isThemeStale },
  armed: count > 0,
  count,
})

export const buildSiteHealthRow = (site: { registered: boolean; anyStale: boolean }): ScreenHealthRow => ({
  id: 'site',
  kind: 'site',
  label: 'Site',
  stalled: false,
  stale: { page: site.registered && site.anyStale },
  armed: site.registered,
})

/** Undefined until something was sent in this run. */
let sentThemeId: string | null | undefined
/** With every picture that goes to the audience service. */
export function recordLiveSnapshotTheme(themeId: string | null | undefined): void {
  sentThemeId = themeId ?? null
}
/** The audience still sees an older theme. */
export const isLiveSnapshotThemeStale = (themeId: string | null | undefined): boolean =>
  sentThemeId !== undefined && sentThemeId !== (themeId ?? null)
