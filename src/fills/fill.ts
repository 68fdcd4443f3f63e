import type { AssetRef, SwatchRef } from './swatchRef.ts'

export type PaintFillType = 'color' | 'gradient' | 'image' | 'video' | 'repeat'
/** Every other type is an effect row: it acts on what the stack paints below it. */
export type FillType = PaintFillType | (string & {})

const paintFillTypes: readonly string[] = ['color', 'gradient', 'image', 'video', 'repeat']
export const isPaintFill = (fill: Pick<Fill, 'type'>): boolean => paintFillTypes.includes(fill.type)

export const fillOpacity = ({ opacity }: Pick<Fill, 'opacity'>): number => Math.min(1, Math.max(0, opacity ?? 1))

/** Where a fill paints on a text layer; "glyph" when absent. */
export type FillScope = 'glyph' | 'box' | 'lines' | 'lines-uniform' | 'lines-full' | 'content'

export interface ColorStop {
  /** 0 to 1. */
  offset: number
  color: string
  opacity: number
  colorRef?: SwatchRef
}
export interface GradientFill {
  enabled?: boolean
  type: 'linear' | 'radial'
  /** Degrees, linear only. */
  angle?: number
  /** Fractions of the box, radial only; 0.5 when absent. */
  centerX?: number
  centerY?: number
  radius?: number
  colorStops: ColorStop[]
}
export interface Point {
  x: number
  y: number
}
/** The medium's centre in the layer's content coordinates; when present it alone decides the placement. */
export interface FillTransform {
  cx: number
  cy: number
  /** Degrees about the centre. */
  rotation?: number
  scale?: number
  scaleX?: number
  scaleY?: number
}
export interface MediaPlacement {
  fit?: 'cover' | 'contain' | 'fill' | (string & {})
  align?: { x?: 'left' | 'center' | 'right'; y?: 'top' | 'middle' | 'bottom' }
  position?: Point
  offset?: Point
  scale?: number
  transform?: FillTransform
}
export interface MediaSource {
  src?: string
  assetHash?: string
  assetRef?: AssetRef
}
export interface ImageFill extends MediaSource, MediaPlacement {
  /** A picture of another slide. */
  source?: { kind: 'slide-render'; ref: unknown }
  backgroundRemoval?: unknown
  originalAssetPath?: string
}
export interface VideoFill extends MediaSource, MediaPlacement {
  playbackMode?: 'loop' | 'once' | 'freeze-last' | 'bounce'
  /** "user" when the mode was chosen by hand. */
  playbackModeSource?: string
  showOnPhones?: boolean
  muted?: boolean
  volume?: number
  playbackRate?: number
  startTime?: number
  endTime?: number
  posterTime?: number
  manualStart?: boolean
  chromaKey?: Record<string, unknown>
  fadeIn?: number
  fadeOut?: number
  posterRecipeHash?: string
  liveInput?: { protocol: string; source: string; [field: string]: unknown }
  source?: { kind: 'live-input'; ref: unknown } | { kind: 'generative'; recipe: GenerativeRecipe }
}
/** What a generative background is made of; the generators define its parameters. */
export interface GenerativeRecipe {
  generator?: string
  version?: number
  seed?: number
  /** 1 is the generator's own pace. */
  speed?: number
  colors?: PaletteEntry[]
  params?: ParamMap
  /** The share of the fill's size that it is drawn at; the generator's own when absent. */
  renderScale?: number
  /** Seconds at which the whole layer stands still. */
  still?: { t: number }
  drift?: Record<string, ParamDrift>
}
export interface PaletteEntry {
  color: string
  colorRef?: SwatchRef
}
export type RepeatPrimitive =
  | { kind: 'line'; width: number; gap: number }
  | { kind: 'dot'; radius: number; coverage: number }
  | { kind: 'square'; size: number }
  | { kind: 'wave'; amplitude: number; wavelength: number; thickness: number }
export interface RepeatFill {
  source: { kind: 'primitive'; primitive: RepeatPrimitive } | ({ kind: 'media' } & MediaSource)
  tiling: { mode: 'grid' | 'brick' | 'hex'; spacing: Point; offset: number; angle: number; scale: number }
  gapColor?: string
  gapColorRef?: SwatchRef
}

export type ParamValue = number | boolean | string | { color: string; colorRef?: SwatchRef } | unknown[]
export type ParamMap = Record<string, ParamValue>
export interface ParamDrift {
  /** 0 to 1. */
  amount: number
  /** Seconds of show time. */
  period: number
}
export interface EffectSettings {
  type: string
  /** Laid over the catalogue's defaults, so missing keys are fine. */
  params: ParamMap
  still?: { t: number }
  drift?: Record<string, ParamDrift>
}
export interface WarpSettings {
  params: ParamMap
  colors?: PaletteEntry[]
  speed?: number
  renderScale?: number
  still?: { t: number }
  drift?: Record<string, ParamDrift>
}
export interface RepeaterSettings {
  layout: 'grid' | 'linear' | 'radial'
  count: number
  columns: number
  rows: number
  /** Percent of the frame's width and height. */
  spacing: Point
  /** Percent of the frame's larger side. */
  radius: number
  radiusStep: number
  rings: number
  startAngle: number
  sweep: number
  orientToCenter: boolean
  offsetIndex: number
  composite: 'below' | 'above'
  step: { scale: number; rotation: number }
  opacity: { start: number; end: number }
  jitter: { position: number; scale: number; rotation: number; opacity: number }
  seed: number
  clipToSource: boolean
}

/**
 * One entry of a fill stack, painted from the first (bottom) to the last (top). The records named after single
 * effects are an older field set that some filters still read.
 */
export interface Fill {
  id: string
  type: FillType
  visible: boolean
  /** 0 to 1. */
  opacity: number
  blendMode: string
  scope?: FillScope
  adjust?: BoxAdjust
  color?: string
  colorRef?: SwatchRef
  gradient?: GradientFill
  gradientRef?: SwatchRef
  image?: ImageFill
  video?: VideoFill
  repeat?: RepeatFill
  effect?: EffectSettings
  warp?: WarpSettings
  repeater?: RepeaterSettings
  brightnessContrast?: Record<string, unknown>
  hueSaturation?: Record<string, unknown>
  levels?: Record<string, unknown>
  curves?: Record<string, unknown>
  blur?: Record<string, unknown>
  gradientMap?: Record<string, unknown>
  vibrance?: Record<string, unknown>
  threshold?: Record<string, unknown>
  posterize?: Record<string, unknown>
  noise?: Record<string, unknown>
  pixelate?: Record<string, unknown>
  sharpen?: Record<string, unknown>
  vignette?: Record<string, unknown>
  motionBlur?: Record<string, unknown>
  radialBlur?: Record<string, unknown>
  bevelEmboss?: Record<string, unknown>
  glow?: Record<string, unknown>
  outline?: Record<string, unknown>
}

/** Padding and offset of a box that is painted behind text, in design units. */
export interface BoxAdjust {
  padX?: number
  padY?: number
  offsetX?: number
  offsetY?: number
}

export interface StrokeDash {
  length: number
  gap: number
}
export interface Stroke {
  id: string
  enabled: boolean
  paint: Fill
  opacity: number
  width: number
  offset: number
  dash: StrokeDash | number[] | null
  dashOffset?: number
  /** Makes the dashes march, in design units a second. */
  flow?: { speed: number }
  cap?: 'butt' | 'round' | 'square'
  join?: 'miter' | 'round' | 'bevel'
  /** "behind" draws it below the fills. */
  placement?: 'front' | 'behind' | (string & {})
  scope?: FillScope
  adjust?: BoxAdjust
  /** Degrees and length of a shift of the whole stroke. */
  angle?: number
  distance?: number
  widthProfile?: string
  /** Moves this stroke's portion along a trimmed outline. */
  trimOffset?: number
  /** The edges of a box that have the stroke; all when absent. */
  sides?: { top?: boolean; right?: boolean; bottom?: boolean; left?: boolean }
  [field: string]: unknown
}
