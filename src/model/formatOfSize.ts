import type { Size } from '../layers/mask.ts'
import { CANVAS_FORMAT_PRESETS, type CanvasFormat, type CanvasIntent } from './canvasFormats.ts'

/**
 * What a canvas size is called. Callers differ in tolerance and in what they need, so there are four answers; a new
 * caller wants `formatForCanvasSize`.
 */
export interface DetectedFormat {
  /** As variant keys name it, which is not always a preset's id. */
  id: string
  label: string
  ratio: string
}
type Guess = [ratio: number, tolerance: number, id: string, label: string, text: string]

const square: Guess = [1, 0.01, 'square', 'Square', '1:1']
const social: Guess = [4 / 5, 0.01, 'social', 'Social', '4:5']
const vertical: Guess = [9 / 16, 0.01, 'vertical', 'Vertical', '9:16']
const ultrawide: Guess = [32 / 9, 0.05, 'ultrawide', 'Ultrawide', '32:9']
const widescreen: Guess = [16 / 9, 0.01, 'widescreen', 'Widescreen', '16:9']

const ratioOf = ({ width, height }: Size) => (height ? width / height : 1)
const plainRatio = ({ width, height }: Size) => `${width}:${height}`

function guess(size: Size, guesses: readonly Guess[], tolerance?: number): DetectedFormat | undefined {
  const match = guesses.find(([ratio, own]) => Math.abs(ratioOf(size) - ratio) < (tolerance ?? own))
  return match && { id: match[2], label: match[3], ratio: match[4] }
}

export function detectCanvasFormat(size: Size): DetectedFormat {
  const known = guess(size, [square, social, vertical, ultrawide, widescreen])
  if (known) return known
  const [, , id, label] = ratioOf(size) > 1 ? widescreen : vertical
  return { id, label, ratio: plainRatio(size) }
}

/** For a single slide that was opened without its file. */
export const guessSlideFormat = (size: Size, ownFormatId: string): DetectedFormat =>
  guess(size, [widescreen, vertical, social, square], 0.05) ?? {
    id: ownFormatId,
    label: 'Original',
    ratio: plainRatio(size),
  }

const intentOfRatio = (size: Size, ratio: string): CanvasIntent => {
  if (['9:16', '1:1', '4:5'].includes(ratio)) return 'social'
  return ratioOf(size) > 5 && size.height <= 360 ? 'lower-third' : 'presentation'
}

/** For an id that slides use and no list describes. */
export function synthesizeCanvasFormat(id: string, size: Size): CanvasFormat {
  const isCustom = id.startsWith('custom_')
  const ratio = guess(size, [widescreen, vertical, square, social])?.ratio ?? plainRatio(size)
  const label = isCustom ? `Custom (${size.width}×${size.height})` : id
  const { width, height } = size
  const intent = intentOfRatio(size, ratio)
  return { id, label, shortLabel: label, width, height, ratio, intent, isBuiltIn: false, isCustom }
}

/** The preset of exactly that size, or a custom format. A preset of another size would resize every new slide. */
export const formatForCanvasSize = (size: Size): CanvasFormat =>
  CANVAS_FORMAT_PRESETS.find((preset) => preset.width === size.width && preset.height === size.height) ??
  synthesizeCanvasFormat(`custom_${Math.round(size.width)}x${Math.round(size.height)}`, size)
