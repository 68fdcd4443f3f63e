import type { ResolvedTextBuild, ResolvedTransition } from '../motion/resolved.ts'
import type { Layer } from './layer.ts'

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
  ownerProjectPath?: string
  direction?: 1 | -1
}

/** One message to an output window. A message holds content, a warm-up or a command. */
export interface OutputSlidePayload {
  slideId?: string | null
  renderState?: SlideRenderState | null
  thumbnailUrl?: string | null
  prewarm?: unknown
  prewarmState?: SlideRenderState | null
  transport?: unknown
  qrFullscreen?: unknown
  trace?: unknown
}

const content = ['slideId', 'thumbnailUrl', 'renderState', 'qrFullscreen'] as const
/** Commands and warm-ups must not replace the content that a window asks for when it opens later. */
export const isControlOnly = (payload: OutputSlidePayload): boolean =>
  ('transport' in payload || 'prewarmState' in payload) && !content.some((field) => field in payload)
