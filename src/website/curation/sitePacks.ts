import { counted } from '../../services/app/amountTexts.ts'
import { runCatalogQuery } from '../../services/packs/catalogQuery.ts'
import {
  effectivePack,
  overrideOf,
  type PackOverride,
  type RowQuery,
  type SiteCuration,
  type SitePack,
} from './records.ts'

/** As the site will have them: with their corrections, and without the hidden ones. */
export const shownPacks = (packs: readonly SitePack[], curation: SiteCuration): SitePack[] =>
  packs
    .filter((pack) => !overrideOf(curation, pack).hidden)
    .map((pack) => effectivePack(pack, overrideOf(curation, pack)))

export function previewRowQuery(query: RowQuery, packs: readonly SitePack[]) {
  const items = packs.map((pack) => ({ ...pack, kind: pack.kind || undefined, categoryIds: [], pack }))
  const found =
    query.kind === 'catalog' ? runCatalogQuery(items, { query: '', ...query, kind: 'catalog' }, Date.now()) : null
  return { status: found ? 'ok' : 'decline', count: found?.length ?? 0, packs: found?.map(({ pack }) => pack) ?? [] }
}

/** The values of a field that occur, the most frequent first. */
export function valueOptions(packs: readonly SitePack[], field: 'kind' | 'tags' | 'categories') {
  const counts = new Map<string, number>()
  for (const value of packs.flatMap((pack) => pack[field])) if (value) counts.set(value, (counts.get(value) ?? 0) + 1)
  return [...counts]
    .sort((a, b) => b[1] - a[1])
    .map(([value, count]) => ({ value, label: value, hint: counted(count, 'pack') }))
}

/** Visitors' browsers refuse a picture that doesn't come over a safe connection. */
export const isUsableArt = (art: string): boolean => URL.canParse(art) && new URL(art).protocol === 'https:'

export const packFilters = {
  missingPreviews: { label: 'No previews', holds: ({ items }) => !items.length },
  noTags: { label: 'No tags', holds: ({ tags }) => !tags.length },
  oddArt: { label: 'Odd art', holds: ({ art }) => !isUsableArt(art) },
  hidden: { label: 'Hidden', holds: (_pack, { hidden }) => hidden === true },
  overridden: { label: 'Overridden', holds: (_pack, override) => Object.keys(override).length > 0 },
} satisfies Record<string, { label: string; holds: (effective: SitePack, override: PackOverride) => boolean }>
export type PackFlag = keyof typeof packFilters

export const flagsOf = (pack: SitePack, override: PackOverride): PackFlag[] =>
  (Object.keys(packFilters) as PackFlag[]).filter((flag) =>
    packFilters[flag].holds(effectivePack(pack, override), override),
  )

export function filterPackRows(
  packs: readonly SitePack[],
  curation: SiteCuration,
  filters: { text: string; flags: readonly PackFlag[] },
): SitePack[] {
  const wanted = filters.text.trim().toLowerCase()
  return packs.filter((pack) => {
    const override = overrideOf(curation, pack)
    const { title, kind, tags, slug } = effectivePack(pack, override)
    const isFound = [title, kind, ...tags, slug].join(' ').toLowerCase().includes(wanted)
    return isFound && filters.flags.every((flag) => flagsOf(pack, override).includes(flag))
  })
}
