import { getLayerFills } from '../../../layers/fillLists.ts'
import type { SlideRenderState } from '../../../layers/renderState.ts'
import { applyVideoTransport, type VideoTransport } from '../../output/videoTransport.ts'
import { listListeners, postOutputPayload } from './posting.ts'

export interface TransportTarget {
  fillId: string
  /** Seconds. */
  startTime: number
  endTime: number | null
  videoFillCount: number
  isBackground: boolean
}

/** The clip that the operator's controls act on: that of the background, else the first one. */
export function findTransportTarget({ layers }: Pick<SlideRenderState, 'layers'>): TransportTarget | null {
  const clips = layers.flatMap((layer) =>
    getLayerFills(layer)
      .filter(({ type, visible, video }) => type === 'video' && visible && (video?.src || video?.assetRef))
      .map((fill) => ({ fill, isBackground: layer.tier === 'background' })),
  )
  const target = clips.find(({ isBackground }) => isBackground) ?? clips[0]
  if (!target) return null
  const { startTime = 0, endTime = null } = target.fill.video!
  const { fill, isBackground } = target
  return { fillId: fill.id, startTime: Math.max(0, startTime), endTime, videoFillCount: clips.length, isBackground }
}

/** To this window's own copy at once, and to every output that follows the slide on air. */
export function sendVideoTransport(command: VideoTransport): void {
  applyVideoTransport(command)
  for (const { id } of listListeners()) {
    postOutputPayload(id, { transport: command }).catch((error: unknown) =>
      console.error('[ovc] An output did not hear what its clip is to do:', error),
    )
  }
}

/** All sound here is that of clips: those that have any stand still, and their pictures stay. What isn't said to sound is silent. */
export function pauseClipsWithSound({ layers, overlayLayers = [] }: SlideRenderState): void {
  for (const { id, type, video } of [...layers, ...overlayLayers].flatMap(getLayerFills))
    if (type === 'video' && video?.muted === false && video.volume !== 0)
      sendVideoTransport({ op: 'pause', fillId: id })
}

export interface PlayedPart {
  length: number
  position: number
}
export function playedPart(
  { startTime, endTime }: Pick<TransportTarget, 'startTime' | 'endTime'>,
  { currentTime, duration }: { currentTime: number; duration: number },
): PlayedPart {
  const length = Math.max(0, (endTime ?? duration) - startTime)
  return { length, position: Math.min(length, Math.max(0, currentTime - startTime)) }
}

const LONGEST_SKIP_SEC = 3600
/** What is no number of seconds leaves the presets as they are. */
export function withSkipPreset(presets: number[], index: number, typed: string): number[] {
  const seconds = Math.round(Number(typed))
  return seconds > 0 && seconds <= LONGEST_SKIP_SEC ? presets.with(index, seconds) : presets
}
