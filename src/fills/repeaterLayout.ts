import type { RepeaterSettings } from './fill.ts'

export interface RepeaterSlot {
  i: number
  /** From the frame's centre, in design units. */
  x: number
  y: number
  /** Radians. */
  ang: number
}
export interface RepeaterInstance {
  i: number
  x: number
  y: number
  scale: number
  /** Radians. */
  rotation: number
  alpha: number
  /** 0 for the first copy, 1 for the last. */
  t: number
}
interface Size {
  width: number
  height: number
}

const toRadians = (degrees: number) => (degrees * Math.PI) / 180

/** The same numbers for the same seed on every machine (Mulberry32). */
export function createSeededRandom(seed: number): () => number {
  let state = seed | 0
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
}

function rings({ count, rings, radius, radiusStep, startAngle, sweep }: RepeaterSettings, side: number) {
  const slots: RepeaterSlot[] = []
  for (let ring = 0; ring < Math.max(1, rings); ring++) {
    const distance = ((radius + ring * radiusStep) / 100) * side
    for (let copy = 0; copy < count; copy++) {
      // A full circle ends where it began: the last copy must not lie on the first.
      const share = sweep >= 360 ? copy / count : count > 1 ? copy / (count - 1) : 0
      const ang = toRadians(startAngle + sweep * share)
      slots.push({ i: slots.length, x: Math.cos(ang) * distance, y: Math.sin(ang) * distance, ang })
    }
  }
  return slots
}

export function layoutRepeaterSlots(settings: RepeaterSettings, width: number, height: number): RepeaterSlot[] {
  const { layout, columns, rows, count, spacing } = settings
  if (layout === 'radial') return rings(settings, Math.max(width, height))
  const [stepX, stepY] = [(spacing.x / 100) * width, (spacing.y / 100) * height]
  const isGrid = layout === 'grid'
  return Array.from({ length: isGrid ? columns * rows : count }, (_, i) => {
    const [column, row] = isGrid ? [i % columns, Math.floor(i / columns)] : [i, i]
    const [lastColumn, lastRow] = isGrid ? [columns - 1, rows - 1] : [count - 1, count - 1]
    return { i, x: (column - lastColumn / 2) * stepX, y: (row - lastRow / 2) * stepY, ang: 0 }
  })
}

/** Where each copy of a repeated picture lies, from the frame's centre. */
export function layoutRepeaterInstances(settings: RepeaterSettings, { width, height }: Size): RepeaterInstance[] {
  const { step, opacity, jitter, offsetIndex, orientToCenter, layout, seed } = settings
  const slots = layoutRepeaterSlots(settings, width, height)
  const random = createSeededRandom(seed)
  const spread = (jitter.position / 100) * Math.max(width, height)
  const swing = () => 2 * random() - 1
  return slots.map(({ i, x, y, ang }) => {
    // All five are always drawn: else one kind of jitter would change the pattern of the others.
    const [jx, jy, js, jr, jo] = [swing(), swing(), swing(), swing(), swing()]
    const position = i + offsetIndex
    const t = slots.length > 1 ? i / (slots.length - 1) : 0
    const outward = layout === 'radial' && orientToCenter ? ang + Math.PI / 2 : 0
    const alpha = (opacity.start + (opacity.end - opacity.start) * t) * (1 + jo * jitter.opacity)
    return {
      i,
      x: x + jx * spread,
      y: y + jy * spread,
      scale: Math.max(0, (1 + step.scale) ** position * (1 + js * jitter.scale)),
      rotation: toRadians(step.rotation * position + jr * jitter.rotation) + outward,
      alpha: Math.min(1, Math.max(0, alpha)),
      t,
    }
  })
}
