import { joinAssetPorts, type LibraryAssetRef } from '../../services/projectFolder/assets/assetPorts.ts'

export interface MissingPack {
  packSlug: string
  items: LibraryAssetRef[]
}

let packs: readonly MissingPack[] = []
const coming = new Set<string>()
const keyOf = ({ packSlug, relPath }: LibraryAssetRef) => `${packSlug}/${relPath}`
const listeners = new Set<() => void>()
function set(next: readonly MissingPack[]): void {
  packs = next
  for (const listener of Array.from(listeners)) listener()
}

/** Media of content packs that a project uses and this computer lacks. */
export const missingPacks = {
  list: (): readonly MissingPack[] => packs,
  subscribe: (listener: () => void): (() => void) => {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  },
  dismiss: (packSlug: string): void => set(packs.filter((pack) => pack.packSlug !== packSlug)),
  /** The same picture is missed again with every slide that shows it. */
  report: (references: readonly LibraryAssetRef[]): void => {
    let next = packs
    for (const item of references) {
      // Media of another project, not of a pack.
      if (!item.packSlug || coming.has(keyOf(item))) continue
      const known = next.find(({ packSlug }) => packSlug === item.packSlug)
      if (known?.items.some(({ relPath }) => relPath === item.relPath)) continue
      const pack: MissingPack = { packSlug: item.packSlug, items: [...(known?.items ?? []), item] }
      next = known ? next.map((one) => (one === known ? pack : one)) : [...next, pack]
    }
    if (next !== packs) set(next)
  },
}
function markLibraryAssetComing(item: LibraryAssetRef, isComing: boolean): void {
  if (!isComing) return void coming.delete(keyOf(item))
  coming.add(keyOf(item))
  const rest = packs.map((pack) => ({ ...pack, items: pack.items.filter((one) => keyOf(one) !== keyOf(item)) }))
  set(rest.filter(({ items }) => items.length))
}
joinAssetPorts({ reportMissingLibraryRefs: missingPacks.report, markLibraryAssetComing })
