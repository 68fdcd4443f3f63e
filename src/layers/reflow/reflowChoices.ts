import type { Size } from '../mask.ts'
import type { RoleRule } from './placeByRole.ts'

export type Gravity =
  | 'center'
  | 'top'
  | 'bottom'
  | 'left'
  | 'right'
  | 'top-left'
  | 'top-right'
  | 'bottom-left'
  | 'bottom-right'
export type TurnedTextMode = 'scale-to-fit' | 'reflow' | 'preserve-size'

/** How a design gets into a canvas of another shape, and the options of each way. */
export interface ReflowOptions {
  type: 'reflow' | 'scale' | 'rotate' | 'crop' | 'template'
  reflowOptions?: { role: string | null }
  scaleOptions?: { scaleFactor: number }
  rotateOptions?: { direction: 'cw' | 'ccw'; rotateNonText: boolean; textMode: TurnedTextMode }
  cropOptions?: { gravity: Gravity; offset?: { x: number; y: number } }
  templateOptions?: { templateId: string }
  /** In place of the built-in rules. */
  roleOverrides?: Record<string, RoleRule>
}
export interface ReflowChoice {
  type: ReflowOptions['type']
  recommended: boolean
  /** For the user. */
  reason: string
  defaultOptions: ReflowOptions
}

type Orientation = 'landscape' | 'portrait'
export interface FormatChangeAnalysis {
  sourceRatio: number
  targetRatio: number
  isSameRatio: boolean
  isOrientationChange: boolean
  sourceOrientation: Orientation
  targetOrientation: Orientation
  widthScale: number
  heightScale: number
  scaleFactor: number
}

/** Sizes in whole pixels of one shape still differ by this much. */
const sameRatioWithin = 0.01
/** Up to here the edges that a crop takes away are narrow, and a reflow needs no question. */
const smallDifference = 0.5

const orientationOf = ({ width, height }: Size): Orientation => (width > height ? 'landscape' : 'portrait')

export function analyzeFormatChange(source: Size, target: Size): FormatChangeAnalysis {
  const [sourceRatio, targetRatio] = [source.width / source.height, target.width / target.height]
  const [widthScale, heightScale] = [target.width / source.width, target.height / source.height]
  const isSameRatio = Math.abs(sourceRatio - targetRatio) < sameRatioWithin
  const [sourceOrientation, targetOrientation] = [orientationOf(source), orientationOf(target)]
  const hasSquare = sourceRatio === 1 || targetRatio === 1
  return {
    sourceRatio,
    targetRatio,
    isSameRatio,
    isOrientationChange: sourceOrientation !== targetOrientation && !hasSquare,
    sourceOrientation,
    targetOrientation,
    widthScale,
    heightScale,
    scaleFactor: isSameRatio ? widthScale : Math.min(widthScale, heightScale),
  }
}

const isSmallChange = ({ sourceRatio, targetRatio, isOrientationChange }: FormatChangeAnalysis) =>
  !isOrientationChange && Math.abs(sourceRatio - targetRatio) < smallDifference

/** What a new format does to the slides: nothing to decide, a design that fits in again by itself, or a question. */
export function formatChangeOf(source: Size, target: Size): 'same-shape' | 'reflow' | 'ask' {
  const analysis = analyzeFormatChange(source, target)
  if (analysis.isSameRatio) return 'same-shape'
  return isSmallChange(analysis) ? 'reflow' : 'ask'
}

/** The ways into a new shape, the first recommended one first. */
export function listReflowChoices(source: Size, target: Size): ReflowChoice[] {
  const analysis = analyzeFormatChange(source, target)
  const { isSameRatio, isOrientationChange, sourceOrientation, targetOrientation, scaleFactor } = analysis
  const choice = (recommended: boolean, reason: string, defaultOptions: ReflowOptions): ReflowChoice => ({
    type: defaultOptions.type,
    recommended,
    reason,
    defaultOptions,
  })
  const scale = choice(
    isSameRatio,
    isSameRatio
      ? 'Same aspect ratio - uniform scaling preserves layout perfectly'
      : 'Uniform scaling may leave empty space or crop content',
    { type: 'scale', scaleOptions: { scaleFactor } },
  )
  const template = choice(false, 'Apply a template layout with designated content regions', {
    type: 'template',
    templateOptions: { templateId: '' },
  })
  if (isSameRatio) return [scale, template]
  const reflow = choice(true, 'Reflow the design into the new shape — keeps the artwork, re-fits the text', {
    type: 'reflow',
    reflowOptions: { role: null },
  })
  const direction = sourceOrientation === 'landscape' ? 'ccw' : 'cw'
  const turn = choice(
    false,
    `Orientation change detected (${sourceOrientation} → ${targetOrientation}) - rotate canvas and reflow text`,
    { type: 'rotate', rotateOptions: { direction, rotateNonText: true, textMode: 'scale-to-fit' } },
  )
  const crop = choice(
    false,
    isSmallChange(analysis)
      ? 'Small aspect ratio difference - crop to fit while preserving most content'
      : 'Significant aspect ratio difference - may crop substantial content',
    { type: 'crop', cropOptions: { gravity: 'center' } },
  )
  return [reflow, scale, ...(isOrientationChange ? [turn] : []), crop, template]
}
