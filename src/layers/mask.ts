import type { Point } from '../fills/fill.ts'

export interface Size {
  width: number
  height: number
}
/** One painted stroke, in the coordinate space of its source's `originalBounds`. */
export interface MaskStroke {
  id: string
  /** x0, y0, x1, y1, …; two numbers make a dot. */
  points: number[]
  brushSize: number
  /** 0 to 1. */
  brushHardness: number
  opacity: number
  mode: 'reveal' | 'hide'
  timestamp: number
}
export interface BrushSource {
  strokes: MaskStroke[]
  /** What the unpainted area does with the layer. */
  base: 'reveal' | 'hide'
  originalBounds?: Size
}
export interface GradientMaskSource {
  type: 'linear' | 'radial'
  start: Point
  end: Point
  startValue: number
  endValue: number
  midpoint?: number
  originalBounds?: Size
}
export interface TextureMaskSource {
  src: string
  assetHash?: string
  fit: 'cover' | 'contain' | 'fill' | 'tile' | 'none'
  channel: 'luma' | 'alpha'
  invert: boolean
  levels: { black: number; white: number }
  scale: number
  rotation: number
  offset: Point
  originalBounds?: Size
  /** Whether the area outside the image shows (255) or hides (0). */
  defaultColor?: number
}
/** Masks combine in list order; the stack starts fully shown. */
export interface LayerMask {
  id: string
  type: 'brush' | 'gradient' | 'texture' | 'shape' | 'ink-bleed' | 'ai-removal'
  name: string
  visible: boolean
  opacity: number
  blendMode: string
  feather: number
  invert: boolean
  expand: number
  tone?: { black: number; white: number; gamma: number; curve?: { input: number; output: number }[] }
  brushSource?: BrushSource
  gradientSource?: GradientMaskSource
  textureSource?: TextureMaskSource
  shapeSource?: { layerId: string; useStroke: boolean }
  shapeDefinition?: {
    type: 'rect' | 'rounded-rect' | 'ellipse' | 'circle' | 'triangle' | 'star'
    x: number
    y: number
    width: number
    height: number
    cornerRadius?: number
  }
  inkBleedSource?: Record<string, number | string>
  aiSource?: { status: 'processing' | 'complete' | 'error'; downloadProgress?: number }
  cachedDataUrl?: string
}
