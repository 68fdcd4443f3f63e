import { measureLineWidth, measureRunMetrics, type MeasureStyle } from './measureText.ts'

export interface TextCircle {
  radius: number
  /** Degrees, clockwise from the top. */
  startAngle?: number
  /** Pixels between letters, beyond their own. */
  spacing?: number
  direction?: 'cw' | 'ccw'
  side?: 'outside' | 'inside'
}
export interface CircleGlyph {
  /** One letter with its marks. */
  char: string
  index: number
  /** Its anchor on the circle. */
  x: number
  y: number
  /** Radians. */
  rotation: number
  width: number
}

let segmenter: Intl.Segmenter | undefined
const letters = (text: string) => {
  segmenter ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' })
  return Array.from(segmenter.segment(text), ({ segment, index }) => ({ char: segment, index }))
}

/** Sets letters one by one along a circle. Empty without text or radius. */
export function layoutTextOnCircle(
  text: string,
  path: TextCircle,
  font: MeasureStyle,
  align = 'left',
  centre = { x: 0, y: 0 },
): CircleGlyph[] {
  const { radius, startAngle = 0, spacing = 0, direction, side } = path
  if (!(radius > 0) || !text) return []
  const single = { ...font, letterSpacing: 0 }
  const measured = letters(text.replace(/\r?\n/g, ' ')).map((letter) => {
    const width = measureLineWidth(letter.char, single)
    return { ...letter, width, angle: width / radius }
  })
  const gap = (font.letterSpacing + spacing) / radius
  const total = measured.reduce((sum, { angle }) => sum + angle, 0) + gap * (measured.length - 1)
  const base = ((startAngle - 90) * Math.PI) / 180
  const sign = direction === 'ccw' ? -1 : 1
  const turn = side === 'inside' ? -Math.PI / 2 : Math.PI / 2
  let offset = align === 'center' || align === 'justify' ? -total / 2 : align === 'right' ? -total : 0
  return measured.flatMap(({ char, index, width, angle }) => {
    const at = base + sign * (offset + angle / 2)
    offset += angle + gap
    if (!char.trim()) return []
    const [x, y] = [centre.x + radius * Math.cos(at), centre.y + radius * Math.sin(at)]
    return [{ char, index, x, y, rotation: at + turn, width }]
  })
}

/** From a letter's own place, with y down, to the layer. */
export function fromGlyph({ x, y, rotation }: CircleGlyph, dx: number, dy: number): [number, number] {
  const [cos, sin] = [Math.cos(rotation), Math.sin(rotation)]
  return [x + dx * cos - dy * sin, y + dx * sin + dy * cos]
}

export function measureCircleTextBounds(
  glyphs: readonly CircleGlyph[],
  ascent: number,
  descent: number,
  anchorY: number,
) {
  if (!glyphs.length) return { x: 0, y: 0, width: 0, height: 0 }
  const height = ascent + descent
  const corners = glyphs.flatMap((glyph) =>
    [-glyph.width / 2, glyph.width / 2].flatMap((dx) =>
      [-anchorY * height, (1 - anchorY) * height].map((dy) => fromGlyph(glyph, dx, dy)),
    ),
  )
  const [xs, ys] = [corners.map(([x]) => x), corners.map(([, y]) => y)]
  const [left, top] = [Math.min(...xs), Math.min(...ys)]
  return { x: left, y: top, width: Math.max(...xs) - left, height: Math.max(...ys) - top }
}

/** Where the circle passes through the letters, as a share of their height from the top. */
export function circleTextAnchor(font: MeasureStyle, side: TextCircle['side']) {
  const { ascent, descent } = measureRunMetrics(font)
  const share = ascent / Math.max(1e-6, ascent + descent)
  return { ascent, descent, anchorY: side === 'inside' ? 1 - share : share }
}
