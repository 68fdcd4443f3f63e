import { FillPattern, Matrix } from 'pixi.js'
import { canvasTexture } from '../gpu/canvasTexture.ts'
import { REPEATER_DEFAULTS } from '../../fills/createFill.ts'
import type { RepeaterSettings } from '../../fills/fill.ts'
import { layoutRepeaterInstances } from '../../fills/repeaterLayout.ts'
import type { Size } from '../../layers/mask.ts'
import type { RepeatSpec } from './repeatSpec.ts'
import { buildRepeatTile, cellSize, preparePen } from './repeatTile.ts'

const LARGEST_SIDE = 4096
const tiled = new Set(['grid', 'brick', 'hex'])

/** Layouts without a repeating tile, and level waves, which run through the whole box. */
export const usesFullTexture = ({ primitive, image, tiling }: RepeatSpec): boolean =>
  !tiled.has(tiling.mode) ||
  (!image && primitive.kind === 'wave' && tiling.mode === 'grid' && !tiling.angle && tiling.scale === 100)

const patternOf = (canvas: OffscreenCanvas, resolution: number): FillPattern =>
  new FillPattern(canvasTexture(canvas, resolution), 'repeat')

function canvasFor({ width, height }: Size, k: number): OffscreenCanvas {
  return new OffscreenCanvas(Math.max(1, Math.round(width * k)), Math.max(1, Math.round(height * k)))
}

/** Rows of waves across the box, as many as fit, centred. */
function buildWaveLinesPattern(spec: RepeatSpec, size: Size, k: number): OffscreenCanvas {
  const { primitive, tiling } = spec
  const wave = primitive.kind === 'wave' ? primitive : { amplitude: 6, wavelength: 26, thickness: 4 }
  const canvas = canvasFor(size, k)
  const pen = preparePen(canvas, spec)
  const [amplitude, thickness] = [Math.max(0, wave.amplitude), Math.max(1, wave.thickness)]
  pen.lineWidth = thickness * k
  const waves = Math.max(1, Math.round(size.width / Math.max(2, wave.wavelength)))
  const pitch = Math.max(1, ((2 * amplitude + 3 * thickness) * Math.max(1, tiling.spacing.y) * k) / 100)
  const rows = Math.max(1, Math.round(canvas.height / pitch))
  const first = (canvas.height - (rows - 1) * pitch) / 2
  for (let row = 0; row < rows; row++) {
    pen.beginPath()
    for (let x = 0; x <= canvas.width; x++) {
      const phase = (x / canvas.width) * waves * 2 * Math.PI
      pen.lineTo(x, first + row * pitch + amplitude * k * Math.sin(phase))
    }
    pen.stroke()
  }
  return canvas
}

/** A tiling without tiles is a repeater's layout whose steps are one cell apart. */
function repeaterFor(spec: RepeatSpec, { width, height }: Size): RepeaterSettings {
  const { mode, spacing } = spec.tiling
  const cell = cellSize(spec)
  const [stepX, stepY] = [(cell.width * spacing.x) / 100, (cell.height * spacing.y) / 100]
  const side = Math.max(width, height)
  const reach = Math.hypot(width, height) / 2
  const rings = Math.min(60, Math.ceil(reach / Math.max(1, stepY)))
  return {
    ...REPEATER_DEFAULTS,
    layout: mode === 'radial' ? 'radial' : 'linear',
    count: mode === 'radial' ? 24 : Math.min(200, Math.ceil((2 * reach) / Math.max(1, stepX)) + 1),
    rings,
    radius: (stepY / side) * 100,
    radiusStep: (stepY / side) * 100,
    spacing: { x: (stepX / width) * 100, y: 0 },
    startAngle: spec.tiling.angle,
    orientToCenter: true,
  }
}

function drawPlaced(pen: OffscreenCanvasRenderingContext2D, spec: RepeatSpec, length: number, k: number): void {
  const { primitive, image } = spec
  if (image) {
    const [width, height] = [image.width * k, image.height * k]
    pen.drawImage(image.source, -width / 2, -height / 2, width, height)
  } else if (primitive.kind === 'line') {
    const thickness = Math.max(1, primitive.width) * k
    pen.fillRect(-length / 2, -thickness / 2, length, thickness)
  } else if (primitive.kind === 'square') {
    const side = Math.max(1, primitive.size) * k
    pen.fillRect(-side / 2, -side / 2, side, side)
  } else if (primitive.kind === 'dot') {
    pen.beginPath()
    pen.arc(0, 0, Math.max(0, primitive.radius) * Math.min(1, Math.max(0, primitive.coverage)) * k, 0, 2 * Math.PI)
    pen.fill()
  } else {
    const wavelength = Math.max(2, primitive.wavelength * k)
    pen.lineWidth = Math.max(1, primitive.thickness) * k
    pen.beginPath()
    for (let x = -length / 2; x <= length / 2; x++)
      pen.lineTo(x, Math.max(0, primitive.amplitude) * k * Math.sin((x / wavelength) * 2 * Math.PI))
    pen.stroke()
  }
}

function buildLayoutPattern(spec: RepeatSpec, size: Size, k: number): OffscreenCanvas {
  const canvas = canvasFor(size, k)
  const pen = preparePen(canvas, spec)
  const zoom = Math.max(1, spec.tiling.scale) / 100
  const length = Math.hypot(size.width, size.height) * k
  for (const { x, y, rotation, scale } of layoutRepeaterInstances(repeaterFor(spec, size), size)) {
    pen.setTransform(1, 0, 0, 1, canvas.width / 2 + x * k * zoom, canvas.height / 2 + y * k * zoom)
    pen.rotate(rotation)
    pen.scale(scale * zoom, scale * zoom)
    drawPlaced(pen, spec, length, k)
  }
  return canvas
}

/** A repeating fill over a box at the origin. Whoever fills with it owns its texture. */
export function buildRepeatPattern(spec: RepeatSpec, size: Size, resolution: number): FillPattern {
  if (usesFullTexture(spec)) {
    const k = Math.min(resolution, LARGEST_SIDE / Math.max(1, size.width, size.height))
    return patternOf((tiled.has(spec.tiling.mode) ? buildWaveLinesPattern : buildLayoutPattern)(spec, size, k), k)
  }
  const { angle, scale } = spec.tiling
  const zoom = Math.max(1, scale) / 100
  const cell = cellSize(spec)
  // Enlarged tiles are drawn as large as they show, else they would blur.
  const k = Math.min(resolution * Math.max(1, zoom), LARGEST_SIDE / 2 / Math.max(1, cell.width, cell.height))
  const pattern = patternOf(buildRepeatTile(spec, k), k)
  pattern.setTransform(new Matrix().scale(zoom, zoom).rotate((angle * Math.PI) / 180))
  return pattern
}
