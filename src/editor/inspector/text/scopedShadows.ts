import type { Layer } from '../../../layers/layer.ts'
import { generateUuid } from '../../../model/ids.ts'
import { applyShadowsToFx, type ShadowEntry } from '../../../model/layerShadows.ts'
import { moveEntry } from '../../../ui/fields/useListDrag.ts'
import { patched } from '../../properties/effects/editedLayer.ts'

/** The letters of a text, or the box behind them. */
export type ShadowSide = 'glyph' | 'box'

/** The shadows of one side, and the layer's styles after each change of them. Those of the other side keep their places. */
export function scopedShadowList(effects: Layer['effects'], side: ShadowSide) {
  const all = (effects?.['shadows'] ?? []) as ShadowEntry[]
  const isOwn = ({ scope = 'glyph' }: ShadowEntry) => (scope === 'glyph') === (side === 'glyph')
  const shadows = all.filter(isOwn)
  const replacing = (id: string, by: (shadow: ShadowEntry) => ShadowEntry[]) =>
    applyShadowsToFx(
      effects,
      all.flatMap((shadow) => (shadow.id === id ? by(shadow) : shadow)),
    )
  return {
    shadows,
    addShadow: (id: string, seed: Partial<ShadowEntry>) =>
      applyShadowsToFx(effects, [...all, { id, enabled: true, scope: side, ...seed }]),
    updateShadow: (id: string, patch: Record<string, unknown>) => replacing(id, (shadow) => [patched(shadow, patch)]),
    removeShadow: (id: string) => replacing(id, () => []),
    duplicateShadow: (id: string) =>
      replacing(id, (shadow) => [shadow, { ...structuredClone(shadow), id: generateUuid() }]),
    reorderShadow(movedId: string, targetId: string) {
      const moved = moveEntry(shadows, movedId, targetId)
      return applyShadowsToFx(
        effects,
        all.map((shadow) => (isOwn(shadow) ? moved.shift()! : shadow)),
      )
    },
  }
}
