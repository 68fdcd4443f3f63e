import type { VideoInputConfig } from '../fills/liveInput.ts'
import type { ResolvedTextBuild, ResolvedTransition } from '../motion/resolved.ts'
import type { Layer } from './layer.ts'

/** Without a value nobody publishes it now. */
export interface LiveValue {
  providerId: string
  variableId: string
  value?: unknown
}

/** What an output draws for one slide. Plain data: console, host and output windows share it. */
export interface SlideRenderState {
  /** In drawing order, the background layer first. */
  layers: Layer[]
  backgroundColor: string | null
  backgroundEnabled: boolean
  backgroundUrl: null
  width: number
  height: number
  /** Another key means another slide and runs the transition; the same key repaints. */
  slideKey: string
  motion: ResolvedTransition
  backgroundMotion: ResolvedTransition
  textBuild?: ResolvedTextBuild
  overlayLayers?: Layer[]
  overlayMotion?: ResolvedTransition
  overlayTextBuild?: ResolvedTextBuild
  overlayLeave?: { entries: { slideId: string; layerIds: string[]; startAtHostMs: number }[] }
  buildStep?: number
  /** Host milliseconds: when the operator cued it, and when outputs are to show it. */
  cueAt?: number
  applyAt?: number
  /** Host milliseconds: when a background that moves by itself came up, maybe with an earlier slide. */
  backgroundSince?: number
  /** The slide has none of its own, and goes on with the one before. */
  keepsBackground?: true
  /** Others show it already: its clips are not started anew. */
  isJoined?: true
  ownerProjectPath?: string
  direction?: 1 | -1
  /** Those that its layers follow. They travel beside the layers, so that a tick of a clock is no new slide or overlay. */
  liveValues?: LiveValue[]
}

/** Where clips were at a time of the host, in seconds. */
export interface ClipTimes {
  at: number
  clips: { mediaKey: string; time: number; isPaused: boolean }[]
}

/** One message to an output window. A message holds content, a warm-up or a command. */
export interface OutputSlidePayload {
  slideId?: string | null
  renderState?: SlideRenderState | null
  thumbnailUrl?: string | null
  prewarm?: unknown
  prewarmState?: SlideRenderState | null
  transport?: unknown
  /** Beside a picture that others show already. */
  clipTimes?: ClipTimes
  qrFullscreen?: unknown
  trace?: unknown
  /** Of those in the picture: how they are set up, and what the renderers among them show. */
  liveInputs?: { configs: VideoInputConfig[]; feeds: Record<string, SlideRenderState> }
}

const content = ['slideId', 'thumbnailUrl', 'renderState', 'qrFullscreen'] as const
/** Commands and warm-ups must not replace the content that a window asks for when it opens later. */
export const isControlOnly = (payload: OutputSlidePayload): boolean =>
  ('transport' in payload || 'prewarmState' in payload) && !content.some((field) => field in payload)
