import type { BoxAdjust, ColorStop } from '../../../fills/fill.ts'
import type { SimpleFill } from '../../../layers/boxPaint.ts'
import type { Size } from '../../../layers/mask.ts'
import type { ListStyle } from '../../../text/listsAndCase.ts'
import type { Rgb } from '../colors.ts'

/** Where a picture is found; the first that is set counts. */
export interface MediaAddress {
  /** Inside the bundle. */
  bundlePath?: string
  absolutePath?: string
  /** The same file, from the user's Documents folder. */
  documentsRelativePath?: string
  /** Any address. ProPresenter itself shows none of the "data:" kind. */
  dataUrl?: string
}
export interface Box extends Size {
  x: number
  y: number
  rotation?: number
}
export interface ProPresenterImageLayer extends MediaAddress, Box {
  name?: string
}

export interface TextRun {
  text: string
  fontFamily?: string
  fontSize?: number
  color?: string
  bold?: boolean
  italic?: boolean
  underline?: boolean
  strikethrough?: boolean
}
export interface TextGradient {
  type: 'linear' | 'radial'
  angle?: number
  colorStops: Pick<ColorStop, 'color' | 'offset' | 'opacity'>[]
}
export type TextFill = { type: 'color'; color: string; opacity: number } | { type: 'gradient'; gradient: TextGradient }
/** Opacities run from 0 to 100, and angles against the clock. */
export interface TextEffects {
  dropShadow?: { enabled: boolean; angle: number; distance: number; size: number; opacity: number; color: string }
  stroke?: { enabled: boolean; size: number; color: string; opacity: number; position: string }
}
export interface Chord {
  chord: string
  /** Of the character that it stands before. */
  position: number
}

export interface ProPresenterTextLayer extends Partial<Box> {
  text: string
  name?: string
  role?: string
  opacity?: number
  fontSize?: number
  fontFamily?: string
  fontWeight?: string | number
  fontStyle?: string
  color?: Rgb
  textFill?: TextFill
  alignment?: string
  verticalAlign?: string
  /** A multiple of the font size. */
  lineHeight?: number
  paragraphSpacing?: number
  letterSpacing?: number
  textTransform?: string
  underline?: boolean
  strikethrough?: boolean
  effects?: TextEffects
  runs?: TextRun[]
  listStyle?: ListStyle
  backgroundFill?: SimpleFill & { opacity?: number }
  backgroundScope?: string
  backgroundAdjust?: BoxAdjust
  inset?: { top?: number; right?: number; bottom?: number; left?: number }
  chords?: Chord[]
}

/** Layers are listed from front to back. */
export interface ProPresenterSlideData extends Size {
  textLayers?: ProPresenterTextLayer[]
  imageLayers?: ProPresenterImageLayer[]
  backgroundDataUrl?: string
  backgroundMedia?: MediaAddress
  /** It would cover a background picture. */
  backgroundColor?: string
}
export interface ProPresenterSlideInput {
  slideData: ProPresenterSlideData
  name: string
  sectionName?: string
  notes?: string
}

export interface ProPresenterBuildInput {
  name: string
  uuid?: string
  slides: ProPresenterSlideInput[]
  /** Whether slides of one section name share a group wherever they stand (the default), or only side by side. */
  grouping?: 'merge-by-name' | 'contiguous-runs'
  /** Hex colours by section name. */
  groupColors?: Record<string, string>
  /** For sections whose group is called otherwise. */
  groupNames?: Record<string, string>
  /** Section names in the order in which they are sung. */
  arrangement?: readonly string[]
  ccli?: {
    author?: string
    songTitle?: string
    publisher?: string
    copyrightYear?: number
    ccliNumber?: string
    display?: boolean
  }
  backgroundColor?: string
  musicKey?: string
}
