import type { Point } from '../../fills/fill.ts'
import type { Layer } from '../../layers/layer.ts'
import type { LayerShadow } from '../../services/projectFolder/model/layerShadows.ts'

const isOnGlyphs = ({ scope = 'glyph' }: LayerShadow) => scope === 'glyph'

/** Those thrown by the letters or the layer's outline, or by what lies behind a text. */
export function storedShadows(
  { effects }: Pick<Layer, 'effects'>,
  kind: { inner: boolean; scope: 'glyph' | 'background' },
): LayerShadow[] {
  const shadows = (effects?.['shadows'] ?? []) as LayerShadow[]
  return shadows.filter(
    (shadow) => shadow.enabled && !!shadow.inner === kind.inner && isOnGlyphs(shadow) === (kind.scope === 'glyph'),
  )
}

/** To the right for 0°, and downwards for 90°. */
export function shadowOffset({ offsetX, offsetY, angle, distance }: LayerShadow): Point {
  if (angle === undefined && distance === undefined) return { x: offsetX ?? 0, y: offsetY ?? 0 }
  const radians = ((angle ?? 0) * Math.PI) / 180
  return { x: Math.cos(radians) * (distance ?? 0), y: Math.sin(radians) * (distance ?? 0) }
}
