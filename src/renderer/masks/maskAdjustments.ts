import { evaluateSmoothCurve } from '../../geometry/smoothCurve.ts'
import type { LayerMask } from '../../layers/mask.ts'
import { applyEdgeRepeatBlurToCanvas } from '../canvas2d/blur.ts'
import type { MaskPen } from './brush.ts'

type Tone = NonNullable<LayerMask['tone']>

/** Where a blurred edge has this value, it has moved by the radius of the blur. */
const GROWN_EDGE = 0.1587
/** The slope of the blurred edge there, for a radius of one pixel. */
const EDGE_SLOPE = 0.242
const clamp01 = (value: number) => Math.min(1, Math.max(0, value))

/** Puts every value of a grey picture through a table. */
export function mapValues(pen: MaskPen, map: (value: number) => number): void {
  const { width, height } = pen.canvas
  const table = Uint8ClampedArray.from({ length: 256 }, (_, value) => 255 * map(value / 255))
  const picture = pen.getImageData(0, 0, width, height)
  const { data } = picture
  for (let at = 0; at < data.length; at += 4) data[at] = data[at + 1] = data[at + 2] = table[data[at]!]!
  pen.putImageData(picture, 0, 0)
}

export const levelsOf =
  ({ black = 0, white = 255 }: { black?: number; white?: number } = {}) =>
  (value: number): number =>
    clamp01((value * 255 - black) / (white - black || 1))

const changesTone = ({ black = 0, white = 255, gamma = 1, curve }: Partial<Tone>) =>
  black !== 0 || white !== 255 || gamma !== 1 || !!curve?.some(({ input, output }) => input !== output)

function toneMap(tone: Partial<Tone>): (value: number) => number {
  const levels = levelsOf(tone)
  const curve = tone.curve?.map(({ input, output }) => ({ x: input / 255, y: output / 255 })) ?? []
  return (value) => evaluateSmoothCurve(curve, levels(value) ** (1 / Math.max(0.01, tone.gamma ?? 1)))
}

function invert(pen: MaskPen): void {
  pen.globalCompositeOperation = 'difference'
  pen.fillStyle = '#ffffff'
  pen.fillRect(0, 0, pen.canvas.width, pen.canvas.height)
  pen.globalCompositeOperation = 'source-over'
}
function blur(pen: MaskPen, radiusPx: number): void {
  pen.drawImage(applyEdgeRepeatBlurToCanvas(pen.canvas, radiusPx, true), 0, 0)
}

/** Grows the white area, or shrinks it: blurred, then made sharp again further out. */
function expand(pen: MaskPen, pixels: number): void {
  const radius = Math.abs(pixels)
  blur(pen, radius)
  const edge = pixels > 0 ? GROWN_EDGE : 1 - GROWN_EDGE
  const half = Math.min(0.15, Math.max(1 / 255, EDGE_SLOPE / radius / 2))
  mapValues(pen, (value) => clamp01((value - edge + half) / (2 * half)))
}

/** Tone, inversion, growth and soft edges of one mask's picture. `scale` is pixels per unit of the layer. */
export function applyMaskAdjustments(pen: MaskPen, mask: LayerMask, scale: number): void {
  if (mask.tone && changesTone(mask.tone)) mapValues(pen, toneMap(mask.tone))
  if (mask.invert) invert(pen)
  if (mask.expand) expand(pen, mask.expand * scale)
  if (mask.feather > 0) blur(pen, mask.feather * scale)
}

/** A mask that is its picture and no more can be painted on while it is shown. */
export const isPlainMask = ({ tone, invert: inverts, expand: grows, feather, opacity }: LayerMask): boolean =>
  !(tone && changesTone(tone)) && !inverts && !grows && !(feather > 0) && (opacity ?? 1) >= 1
