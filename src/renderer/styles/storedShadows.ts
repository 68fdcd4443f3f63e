import type { Layer } from '../../layers/layer.ts'
import type { ShadowEntry } from '../../model/layerShadows.ts'

const isOnGlyphs = ({ scope = 'glyph' }: ShadowEntry) => scope === 'glyph'

/** Those thrown by the letters or the layer's outline, or by what lies behind a text. */
export function storedShadows(
  { effects }: Pick<Layer, 'effects'>,
  kind: { inner: boolean; scope: 'glyph' | 'background' },
): ShadowEntry[] {
  const shadows = (effects?.['shadows'] ?? []) as ShadowEntry[]
  return shadows.filter(
    (shadow) => shadow.enabled && !!shadow.inner === kind.inner && isOnGlyphs(shadow) === (kind.scope === 'glyph'),
  )
}
