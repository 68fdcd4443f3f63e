import type { GradientFill, Stroke } from '../../../fills/fill.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { LayerMask, Size } from '../../../layers/mask.ts'
import type { ShadowEntry } from '../../../model/layerShadows.ts'
import type { AdjustedLayer, ManifestAdjustment } from './manifestAdjustments.ts'
import type { ManifestColor } from './manifestValues.ts'

interface Point {
  x: number
  y: number
}
interface StyleSwitch {
  enabled?: boolean
  /** Percent. */
  opacity?: number
  color?: ManifestColor
  size?: number
}
interface Overlay extends StyleSwitch {
  blend_mode?: string
}
/** A gradient as image programs keep it. */
export interface ManifestGradient {
  type?: string
  angle?: number
  /** Percent of the box that it runs across. */
  scale?: number | undefined
  reverse?: boolean
  /** Places in percent. */
  colors?: { color: ManifestColor; location: number; opacity?: number }[]
}
/** The styles that an image program put around a layer. */
export interface LayerEffects {
  color_overlay?: Overlay
  gradient_overlay?: Overlay & { gradient?: ManifestGradient }
  shadows?: ShadowEntry[]
  inner_shadow?: StyleSwitch & { distance?: number; angle?: number; choke?: number }
  outer_glow?: StyleSwitch & { spread?: number }
  inner_glow?: StyleSwitch & { spread?: number; source?: string }
  bevel_emboss?: StyleSwitch & {
    style?: string
    depth?: number
    direction?: string
    soften?: number
    angle?: number
    altitude?: number
    highlight_color?: ManifestColor
    highlight_opacity?: number
    shadow_color?: ManifestColor
    shadow_opacity?: number
  }
  stroke?: StyleSwitch & { position?: string }
}

export interface ManifestFont {
  family?: string
  size?: number
  weight?: number
  style?: string
  /** The PostScript name; where it is given, `family` is already the family. */
  raw_name?: string
}
export interface ManifestTextContent {
  text?: string
  font?: ManifestFont
  color?: ManifestColor
  alignment?: string
  verticalAlign?: 'top' | 'middle' | 'bottom'
  lineHeight?: number
  formatting?: {
    /** In type sizes. */
    letterSpacing?: number
    textDecoration?: string
    textTransform?: string
    ligatures?: boolean
  }
  warp?: unknown
  textRuns?: { start_index: number; end_index: number; font?: ManifestFont; color?: ManifestColor }[]
}
export interface ManifestPicture {
  src?: string
  file_path?: string
  fit?: string
  position?: Point
  naturalWidth?: number
  naturalHeight?: number
}
export interface ManifestPaint {
  fill?: ManifestColor
  fillType?: string
  gradient?: ManifestGradient & Partial<Pick<GradientFill, 'enabled' | 'colorStops'>>
  imageFill?: ManifestPicture
  stroke?: ManifestColor
  strokeWidth?: number
  strokes?: Stroke[]
}

/** A layer as design manifests hold it. Where `x` and `width` are there, it is one of the editor's own already. */
export interface ManifestLayer extends AdjustedLayer {
  id?: string
  name: string
  type: string
  zIndex?: number
  /** Or the parent's name; `parentGroup` is what other importers call it. */
  parentId?: string
  parentGroup?: string
  isClippingImage?: boolean
  isClippingAdjustment?: boolean
  bounds?: Partial<Size & Point>
  visible?: boolean
  opacity?: number
  /** Of the layer's own paint, without its styles. */
  fillOpacity?: number
  blendMode?: string
  rotation?: number
  skewX?: number
  flipHorizontal?: boolean
  flipVertical?: boolean
  pivotOverride?: Point
  masks?: LayerMask[]
  content?: ManifestTextContent
  textMode?: 'box' | 'point'
  /** A picture's file, below the manifest's folder. */
  file_path?: string
  assets?: {
    file_path?: string
    data_url?: string
    placement?: { cx: number; cy: number; scaleX: number; scaleY: number; rotation: number }
  }[]
  color?: ManifestColor
  layerEffects?: LayerEffects
  effects?: LayerEffects
  shape_data?: ManifestPaint & { type?: string; cornerRadius?: number }
  vector_data?: ManifestPaint & { pathData: string; originalBounds?: Size; fillRule?: 'nonzero' | 'evenodd' }
  frame_data?: { clipChildren?: boolean; layout?: string; cornerRadius?: number }
  adjustment_data?: ManifestAdjustment
}
export type DesignLayer = ManifestLayer | Layer
