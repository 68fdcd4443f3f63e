import type { Credit } from '../../../content/credits.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import type { CanvasFormat } from '../../../model/canvasFormats.ts'

export const DEFAULT_PHONE_FORMAT_ID = 'orvane-fluid'
export const DEFAULT_SCREEN_FORMAT_ID = 'hd'
export type ReceiverKind = 'phone' | 'tv'

export interface SnapshotLayer extends Layer {
  /** Of a picture that stands for what a receiver can't draw: that layer's id, or "slide". */
  bakedFrom?: string
  bakedSignature?: string
  /** Other layers that went into the picture. */
  bakedWith?: Layer[]
  /** What a phone shows in place of the picture, where it can. */
  bakedOriginal?: { layer: SnapshotLayer }[]
  credits?: Credit[]
}
export interface SnapshotVariant {
  layers: SnapshotLayer[]
  overlayLayers?: SnapshotLayer[]
  transition?: object
  canvasSize?: Size
  deliveryTier?: 'flat' | 'hybrid'
  /** The words of a flat one, for those who have them read aloud. */
  textContent?: string
}
export interface SnapshotSlide {
  id: string
  name: string
  variants: Record<string, SnapshotVariant>
  creditsRollup?: Credit[]
  buildSteps?: number
  shareImageUrl?: string
}
export interface FontRequest {
  family: string
  weight: number
  style: string
}
export interface DeliveredFont extends FontRequest {
  url: string
  format: string
  /** Another family's letters stand in. */
  substituted?: true
}
/** A presentation as phones and paired screens get it: plain values, and only their formats. */
export interface LiveSnapshot {
  phoneFormatId: string
  formats: CanvasFormat[]
  slides: SnapshotSlide[]
  strokeSpecVersion: number
  overlaySlides?: SnapshotSlide[]
  playOrder?: string[]
  trivia?: object
  attendeeBrowse?: string
  warnings?: string[]
  fonts?: DeliveredFont[]
}
