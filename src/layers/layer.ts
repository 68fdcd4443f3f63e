import type { TextBuildRecord } from '../motion/resolveTextBuild.ts'
import type { BoxAdjust, Fill, ImageFill, MediaSource, Point, Stroke } from '../fills/fill.ts'
import type { SwatchRef } from '../fills/swatchRef.ts'
import type { StructuredText, TextValue } from '../text/textValue.ts'
import type { LayerMask, Size } from './mask.ts'

export type LayerType = 'text' | 'shape' | 'vector' | 'group' | 'frame' | 'image' | 'input' | 'drawing' | 'adjustment'

export interface TextRecord {
  content: TextValue
  structuredText?: StructuredText
  fontFamily: string
  fontFamilyRef?: SwatchRef
  fontSize: number
  /** Chosen by text fitting; drawn in place of `fontSize` while set. */
  fittedFontSize?: number
  minFontSize?: number
  maxFontSize?: number
  fontWeight?: number | string
  fontStyle?: string
  textDecoration?: string | Record<string, unknown>
  align?: 'left' | 'center' | 'right' | (string & {})
  verticalAlign?: 'top' | 'middle' | 'bottom' | 'justify'
  /** A multiple of the font size. */
  lineHeight?: number
  letterSpacing?: number
  paragraphSpacing?: number
  fills?: Fill[]
  strokes?: Stroke[]
  strokeStacking?: string
  resize?: 'fixed' | 'auto-width' | 'auto-height'
  textFit?: string
  wrap?: 'word' | 'none'
  trim?: string
  direction?: 'ltr' | 'rtl' | 'auto'
  backgroundScope?: string
  backgroundAdjust?: BoxAdjust
  backgroundCornerRadius?: number
  /** Text layout knows more properties (lists, chords, areas, features); each is described where it is read. */
  [property: string]: unknown
}

export interface LegacyStrokeFields {
  strokeEnabled?: boolean
  stroke?: string
  strokeWidth?: number
  strokeOpacity?: number
  strokeDashArray?: number[] | string | null
}

export interface ShapeRecord extends LegacyStrokeFields {
  type: string
  cornerRadius?: number
  numSides?: number
  numPoints?: number
  /** A fraction of the outer radius. */
  innerRadius?: number
  arrowCorner?: Point
  fills?: Fill[]
  strokes?: Stroke[]
  strokeStacking?: string
  fillType?: string
  fill?: string
  fillOpacity?: number
  gradient?: unknown
  imageFill?: ImageFill
  [parameter: string]: unknown
}

export interface VectorRecord extends LegacyStrokeFields {
  /** In the box of `originalBounds`, from which it is scaled to the layer's size. */
  pathData: string
  originalBounds?: Size
  fillRule?: 'nonzero' | 'evenodd'
  fillType?: 'color' | 'none' | (string & {})
  fill?: string
  fills?: Fill[]
  strokes?: Stroke[]
  strokeStacking?: string
  [property: string]: unknown
}

export interface ImageRecord extends MediaSource {
  fit?: string
  [property: string]: unknown
}

export interface FrameRecord {
  clipChildren: boolean
  layout: 'free' | (string & {})
  gap: number
  padding: { top: number; right: number; bottom: number; left: number }
  alignment?: { primary: string; cross: string }
  cornerRadius?: number
  autoSizeX?: boolean
  autoSizeY?: boolean
  componentSwatchId?: string
  repeater?: unknown
  strokes?: Stroke[]
  strokeStacking?: string
  [property: string]: unknown
}

export interface GroupRecord {
  componentSwatchId?: string
  componentLayout?: string
  trivia?: unknown
  layoutMode?: string
  strokes?: Stroke[]
  strokeStacking?: string
  [property: string]: unknown
}

export type AnchorPoint = 'tl' | 't' | 'tr' | 'l' | 'c' | 'r' | 'bl' | 'b' | 'br'
export interface LayerAnchor {
  targetLayerId: string
  point: AnchorPoint
  /** On the layer itself; absent means the same as `point`. */
  selfPoint?: AnchorPoint
  /** "ink" measures a text by its letters. */
  bounds?: 'frame' | 'ink'
  dx: number
  dy: number
  followSize?: 'width' | 'height' | 'both'
  [property: string]: unknown
}

/**
 * An element of a variant's flat layer list. Positions are canvas pixels; children of a frame are placed from
 * the frame's corner, children of a group on the canvas. With `pivotOverride` (`x`, `y`) is the pivot, not the corner.
 */
export interface Layer {
  id: string
  type: LayerType
  name: string
  x: number
  y: number
  width: number
  height: number
  /** Degrees about the pivot: the box's centre unless `pivotOverride` says otherwise. */
  rotation: number
  pivotOverride?: Point
  scaleX?: number
  scaleY?: number
  skewX?: number
  skewY?: number
  /** Width and height keep their ratio when one of them is typed. */
  aspectLocked?: boolean
  flipX?: boolean
  flipY?: boolean
  visible: boolean
  opacity: number
  blendMode?: string
  locked: boolean
  lockedProperties?: string[]
  /** A higher value is drawn above a lower one. */
  zIndex: number
  /** A group or frame of the same list; older files may hold its name. */
  parentId?: string
  collapsed?: boolean
  /** On a game's slide: "join" makes way when the game is played, "poster" as soon as it runs. */
  gameOverlay?: string
  role?: string
  inferredRole?: string
  roleConfidence?: number
  tier?: 'background' | (string & {})
  fills?: Fill[]
  masks?: LayerMask[]
  isMaskSourceFor?: string[]
  fx?: { filters?: unknown; gradientMap?: unknown; [property: string]: unknown }
  effects?: (LegacyStrokeFields & Record<string, unknown>) | undefined
  edgeFeather?: unknown
  distort?: unknown
  motion?: unknown
  /** How this text comes and goes, in place of its slide's build. */
  textBuild?: TextBuildRecord
  /** The click on which it appears; with its slide when absent. */
  buildStep?: number
  originalBounds?: Size
  cropOrigin?: Point
  anchor?: LayerAnchor
  constraints?: { hMode: string; vMode: string }
  excludeFromTranslation?: boolean
  /** Lent by a theme's template: the next theme takes it back. What the user put there himself never has it. */
  templateProvenance?: { themeId?: string; templateSlideId: string; assetHash?: string }
  /** On the main text of a projected slide: which words it showed, should the slide lose its source. */
  spineOrigin?: { role?: string; contentHash?: string; streamId?: string; projectedAt?: string }
  /** What a press on it does for the audience, such as a vote. */
  action?: { providerId: string; actionId: string; options?: Record<string, unknown> }
  /** Its looks while it is chosen, right or wrong. */
  states?: Record<string, { fills?: Fill[]; strokes?: Stroke[]; opacity?: number }>
  /** What it is within an interactive part. */
  componentChildRole?: string
  intent?: string
  text?: TextRecord
  shape?: ShapeRecord
  vector?: VectorRecord
  image?: ImageRecord
  frame?: FrameRecord
  group?: GroupRecord
  input?: { placeholder?: string; [property: string]: unknown }
  drawing?: Record<string, unknown>
  adjustment?: Record<string, unknown>
}
