import type { Layer } from '../../../layers/layer.ts'
import { generateUuid } from '../../../model/ids.ts'
import { applyShadowsToFx, type LayerShadow } from '../../../model/layerShadows.ts'
import { moveEntry } from '../../../ui/fields/useListDrag.ts'
import { patched } from '../../properties/effects/editedLayer.ts'

/** The letters of a text, or the box behind them. */
export type ShadowSide = 'glyph' | 'box'

/** The shadows of one side, and the layer's styles after each change of them. Those of the other side keep their places. */
export function scopedShadowList(effects: Layer['effects'], side: ShadowSide) {
  const all = (effects?.['shadows'] ?? []) as LayerShadow[]
  const isOwn = ({ scope = 'glyph' }: LayerShadow) => (scope === 'glyph') === (side === 'glyph')
  const shadows = all.filter(isOwn)
  const replacing = (id: string, by: (shadow: LayerShadow) => LayerShadow[]) =>
    applyShadowsToFx(
      effects,
      all.flatMap((shadow) => (shadow.id === id ? by(shadow) : shadow)),
    )
  return {
    shadows,
    add: (id: string, seed: Partial<LayerShadow>) =>
      applyShadowsToFx(effects, [...all, { id, enabled: true, scope: side, ...seed }]),
    update: (id: string, patch: Record<string, unknown>) => replacing(id, (shadow) => [patched(shadow, patch)]),
    remove: (id: string) => replacing(id, () => []),
    duplicate: (id: string) => replacing(id, (shadow) => [shadow, { ...structuredClone(shadow), id: generateUuid() }]),
    reorder(movedId: string, targetId: string) {
      const moved = moveEntry(shadows, movedId, targetId)
      return applyShadowsToFx(
        effects,
        all.map((shadow) => (isOwn(shadow) ? moved.shift()! : shadow)),
      )
    },
  }
}
