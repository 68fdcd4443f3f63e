import type { RepeatPrimitive } from '../../fills/fill.ts'
import type { Size } from '../../layers/mask.ts'
import type { RepeatSpec } from './repeatSpec.ts'

type Pen = OffscreenCanvasRenderingContext2D

/** The room that one stamp takes at 100 % spacing, in design units. */
export function cellSize({ primitive, image }: Pick<RepeatSpec, 'primitive' | 'image'>): Size {
  if (image) return { width: image.width, height: image.height }
  if (primitive.kind === 'line') {
    const pitch = Math.max(0, primitive.width) + Math.max(0, primitive.gap)
    return { width: pitch, height: pitch }
  }
  if (primitive.kind === 'dot') return { width: 2 * primitive.radius, height: 2 * primitive.radius }
  if (primitive.kind === 'square') return { width: 2 * primitive.size, height: 2 * primitive.size }
  const { amplitude, wavelength, thickness } = primitive
  return { width: Math.max(2, wavelength), height: 2 * Math.max(0, amplitude) + 3 * Math.max(1, thickness) }
}

/** Rows of hexagonally packed stamps lie closer than they are tall. */
const HEX_ROW = Math.sqrt(3) / 2

interface Grid {
  height: number
  /** The left edge and top of each row's stamps. */
  rows: [x: number, y: number][]
}

/** In pixels. Brick and hexagonal patterns repeat only after two rows. */
function layOut({ mode, offset }: RepeatSpec['tiling'], stepX: number, stepY: number): Grid {
  if (mode !== 'brick' && mode !== 'hex') return { height: stepY, rows: [[0, 0]] }
  const row = mode === 'hex' ? Math.max(1, Math.round(stepY * HEX_ROW)) : stepY
  const shift = Math.round((offset - Math.floor(offset)) * stepX)
  return {
    height: 2 * row,
    rows: [
      [0, 0],
      [shift, row],
    ],
  }
}

function strokeWave(pen: Pen, y: number, width: number, s: number, wave: RepeatPrimitive & { kind: 'wave' }): void {
  const waves = Math.max(1, Math.round(width / Math.max(2, wave.wavelength * s)))
  const amplitude = Math.max(0, wave.amplitude) * s
  pen.lineWidth = Math.max(1, wave.thickness) * s
  pen.beginPath()
  // From outside to outside: round ends within the tile would show as beads.
  for (let x = -2; x <= width + 2; x++) pen.lineTo(x, y + amplitude * Math.sin((x / width) * waves * 2 * Math.PI))
  pen.stroke()
}

interface Cell extends Size {
  x: number
  y: number
}
function drawStamp(pen: Pen, { primitive, image }: RepeatSpec, { x, y, width, height }: Cell, s: number): void {
  if (image) {
    pen.drawImage(image.source, x, y, image.width * s, image.height * s)
  } else if (primitive.kind === 'line') {
    pen.fillRect(0, y, pen.canvas.width, Math.round(Math.max(0, primitive.width) * s))
  } else if (primitive.kind === 'dot') {
    const radius = Math.max(0, primitive.radius) * Math.min(1, Math.max(0, primitive.coverage)) * s
    pen.beginPath()
    pen.arc(x + width / 2, y + height / 2, radius, 0, 2 * Math.PI)
    pen.fill()
  } else if (primitive.kind === 'square') {
    const side = Math.max(1, primitive.size) * s
    pen.fillRect(x, y, side, side)
    pen.fillRect(x + side, y + side, side, side)
  } else {
    strokeWave(pen, y + height / 2, pen.canvas.width, s, primitive)
  }
}

/** One tile that joins itself on all sides, drawn at `s` pixels per design unit. */
export function buildRepeatTile(spec: RepeatSpec, s: number): OffscreenCanvas {
  const cell = cellSize(spec)
  const { spacing } = spec.tiling
  const step = (size: number, percent: number) =>
    Math.max(1, Math.round(Math.max(1, Math.round((size * Math.max(1, percent)) / 100)) * s))
  const [width, height] = [step(cell.width, spacing.x), step(cell.height, spacing.y)]
  const grid = layOut(spec.tiling, width, height)
  const canvas = new OffscreenCanvas(width, grid.height)
  const pen = preparePen(canvas, spec)
  // Beside and above the tile too: what reaches over its edge goes on at the other one.
  for (const [x, y] of grid.rows)
    for (const column of [-width, 0, width])
      for (const top of [y - grid.height, y]) drawStamp(pen, spec, { x: x + column, y: top, width, height }, s)
  return canvas
}

export function preparePen(canvas: OffscreenCanvas, { ink, gapColor }: RepeatSpec): Pen {
  const pen = canvas.getContext('2d')!
  if (gapColor) {
    pen.fillStyle = gapColor
    pen.fillRect(0, 0, canvas.width, canvas.height)
  }
  pen.fillStyle = ink
  pen.strokeStyle = ink
  pen.lineCap = 'round'
  pen.lineJoin = 'round'
  return pen
}
