import type { Fill, GradientFill, RepeatFill } from '../fills/fill.ts'
import type { SwatchRef } from '../fills/swatchRef.ts'
import { isRecord } from './equality.ts'

type LegacyFill = Omit<Partial<Fill>, 'type'> & { type?: string; [field: string]: unknown }

const stripesToRepeat = (stripes: Record<string, unknown>): RepeatFill =>
  ({
    source: {
      kind: 'primitive',
      primitive: { kind: 'line', width: stripes.width ?? 8, gap: stripes.gap ?? 8 },
    },
    tiling: { mode: 'grid', spacing: { x: 100, y: 100 }, offset: 0, angle: stripes.angle ?? 45, scale: 100 },
    ...(stripes.gapColor !== undefined && { gapColor: stripes.gapColor }),
    ...(stripes.gapColorRef !== undefined && { gapColorRef: stripes.gapColorRef }),
  }) as RepeatFill

/** Changes the list's records in place. */
export function migrateStripesFills(fills: unknown): boolean {
  if (!Array.isArray(fills)) return false
  const striped = fills.filter((fill): fill is LegacyFill => isRecord(fill) && fill.type === 'stripes')
  for (const fill of striped) {
    fill.type = 'repeat'
    fill.repeat = stripesToRepeat(isRecord(fill.stripes) ? fill.stripes : {})
    delete fill.stripes
  }
  return striped.length > 0
}

function overlayToFill(fill: LegacyFill): LegacyFill | null {
  if (fill.type === 'pattern-overlay') return null
  if (fill.type === 'gradient-overlay') return fill.gradient ? { ...fill, type: 'gradient' } : null
  const { colorOverlay, ...rest } = fill
  const overlay = (isRecord(colorOverlay) ? colorOverlay : {}) as { color?: string; colorRef?: SwatchRef }
  const colorRef = overlay.colorRef ?? fill.colorRef
  return { ...rest, type: 'color', color: overlay.color ?? fill.color ?? '#ffffff', ...(colorRef && { colorRef }) }
}
const overlayTypes = ['color-overlay', 'gradient-overlay', 'pattern-overlay']

export function migrateOverlayFills(fills: readonly unknown[]): { fills: unknown[]; changed: boolean } {
  const isOverlay = (fill: unknown): fill is LegacyFill => isRecord(fill) && overlayTypes.includes(fill.type as string)
  return {
    fills: fills.flatMap((fill) => (isOverlay(fill) ? (overlayToFill(fill) ?? []) : [fill])),
    changed: fills.some(isOverlay),
  }
}

interface LegacyTextPaint {
  gradient?: { enabled?: boolean; gradient?: GradientFill }
  fill?: unknown
  textFill?: {
    type?: string
    color?: string
    gradient?: GradientFill
    image?: { src?: string; fit?: string }
    opacity?: number
  }
}
const glyphFill = (type: Fill['type'], fields: Partial<Fill>, opacity = 1): Fill => ({
  id: 'legacy-text-paint',
  type,
  visible: true,
  opacity,
  blendMode: 'normal',
  scope: 'glyph',
  ...fields,
})

/** The one fill that says what a text's old paint fields said. */
export function legacyTextPaintToFill(text: object): Fill | undefined {
  const { gradient, fill, textFill } = text as LegacyTextPaint
  if (gradient?.enabled && gradient.gradient) return glyphFill('gradient', { gradient: gradient.gradient })
  if (typeof fill === 'string' && fill) return glyphFill('color', { color: fill })
  if (!isRecord(textFill)) return undefined
  const { type, color, gradient: ramp, image, opacity } = textFill as NonNullable<LegacyTextPaint['textFill']>
  if (type === 'gradient' && ramp) return glyphFill('gradient', { gradient: ramp }, opacity)
  if (type === 'image' && image?.src)
    return glyphFill('image', { image: { src: image.src, fit: image.fit ?? 'cover' } }, opacity)
  return color ? glyphFill('color', { color }, opacity) : undefined
}
