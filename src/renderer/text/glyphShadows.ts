import type { Layer } from '../../layers/layer.ts'
import type { LayerShadow } from '../../services/projectFolder/model/layerShadows.ts'

interface ShadowStep {
  x: number
  y: number
  scale: number
  alpha: number
}
export interface GlyphShadow {
  id: string
  color: string
  colorRef: unknown
  opacity: number
  blurPx: number
  spreadPx: number
  steps: ShadowStep[]
}
interface LongShadow {
  kind?: string
  generator?: { steps?: number; fade?: number; taper?: number }
}

/** To the right for 0°, and downwards for 90°. */
export function shadowOffset({ offsetX, offsetY, angle, distance }: LayerShadow): { x: number; y: number } {
  if (angle === undefined && distance === undefined) return { x: offsetX ?? 0, y: offsetY ?? 0 }
  const radians = ((angle ?? 0) * Math.PI) / 180
  return { x: Math.cos(radians) * (distance ?? 0), y: Math.sin(radians) * (distance ?? 0) }
}

/** From far to near, so that the nearest copy lies on top. */
function longSteps(
  { steps = 24, fade = 0, taper = 0 }: NonNullable<LongShadow['generator']>,
  offset: { x: number; y: number },
) {
  const count = Math.min(64, Math.max(1, Math.round(steps)))
  return Array.from({ length: count }, (_, index): ShadowStep => {
    const reach = (count - index) / count
    return { x: offset.x * reach, y: offset.y * reach, scale: 1 - taper * reach, alpha: 1 - fade * reach }
  })
}

/** The drop shadows that a text's letters throw. */
export function glyphShadows({ effects }: Pick<Layer, 'effects'>): GlyphShadow[] {
  const shadows = (effects?.['shadows'] ?? []) as (LayerShadow & { transform?: LongShadow })[]
  return shadows
    .filter((shadow) => shadow.enabled && !shadow.inner && (shadow.scope ?? 'glyph') === 'glyph')
    .map((shadow) => {
      const { id, color = '#000000', colorRef, blur = 5, opacity = 0.5, spread = 0, transform } = shadow
      const offset = shadowOffset(shadow)
      const share = Math.min(100, Math.max(0, spread)) / 100
      const isLong = transform?.kind === 'long'
      const steps = isLong ? longSteps(transform.generator ?? {}, offset) : [{ ...offset, scale: 1, alpha: 1 }]
      return { id, color, colorRef, opacity, blurPx: blur * (1 - share), spreadPx: blur * share, steps }
    })
}
