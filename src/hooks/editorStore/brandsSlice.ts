import type { SwatchTable } from '../../fills/resolveValue.ts'
import { loadConfig, updateConfig } from '../../services/app/config.ts'
import type { BrandSnapshot } from '../../services/brands/brandRecords.ts'
import type { SliceCreator } from './state.ts'

export interface BrandsSlice {
  /** Of the brands that the open project subscribes to. */
  brandSnapshots: BrandSnapshot[]
  /** The brand that new content takes. */
  activeBrandId: string | null
  hydrate(snapshots: readonly BrandSnapshot[]): void
  /** For when no project is open. */
  clear(): void
  /** By brand and swatch id. */
  brandSwatches(): Record<string, SwatchTable>
  setActiveBrand(brandId: string | null): Promise<void>
  hydrateActiveBrandFromConfig(): Promise<void>
}

export const createBrandsSlice: SliceCreator<BrandsSlice> = (set, get) => ({
  brandSnapshots: [],
  activeBrandId: null,
  hydrate(snapshots) {
    const former = new Map(get().brandSnapshots.map((snapshot) => [snapshot.brandId, snapshot]))
    // Slides keep the colours of a brand whose drive went away while they are open.
    const withLastKnown = (snapshot: BrandSnapshot): BrandSnapshot => {
      const known = snapshot.isOffline && former.get(snapshot.brandId)
      return known ? { ...snapshot, swatches: known.swatches, brandMeta: known.brandMeta } : snapshot
    }
    set({ brandSnapshots: snapshots.map(withLastKnown) })
  },
  clear: () => set({ brandSnapshots: [], activeBrandId: null }),
  brandSwatches: () => Object.fromEntries(get().brandSnapshots.map(({ brandId, swatches }) => [brandId, swatches])),
  async setActiveBrand(brandId) {
    set({ activeBrandId: brandId })
    await updateConfig({ activeBrandId: brandId })
  },
  async hydrateActiveBrandFromConfig() {
    const { activeBrandId } = await loadConfig()
    set({ activeBrandId: activeBrandId ?? null })
  },
})
