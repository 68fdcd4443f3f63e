import { toSlug } from '../projectFolder/fileNames.ts'
import { normalizeFormatId } from '../../model/canvasFormats.ts'
import { isRecord } from '../../model/equality.ts'
import type { CatalogPack } from './catalogClient.ts'

export interface CatalogQuery {
  kind: 'catalog'
  query: string
  windowDays?: number
  tag?: string
  format?: string
  categoryId?: number
  category?: string
  packKind?: string
  slugs?: readonly string[]
  text?: string
  /** 0 is no limit. */
  limit?: number
}
/** What queries look at. A field that is missing is unknown, not false. */
export interface CatalogQueryItem {
  slug: string
  title: string
  summary?: string | undefined
  tags: readonly string[]
  categoryIds: readonly number[]
  categories?: readonly string[]
  formats?: readonly string[] | undefined
  hasMotion?: boolean | undefined
  publishedAt?: string | undefined
  featured?: boolean | undefined
  textIndex?: string
  trending?: number | undefined
  kind?: string
}
/** In place of a list, where the items can't answer the query: the caller falls back to its own choice. */
const DECLINED = null

/** Neither capitals nor accents keep a word from being found. */
const folded = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase().replace(/\s+/g, ' ').trim()
const wordsIn = (value: unknown): string =>
  typeof value === 'string'
    ? value
    : isRecord(value) || Array.isArray(value)
      ? Object.values(value).map(wordsIn).join(' ')
      : ''
const formatIdOf = (name: string) => normalizeFormatId(name.trim().toLowerCase())

function toCatalogQueryItem(pack: CatalogPack): CatalogQueryItem & { pack: CatalogPack } {
  const { slug, contentHints: tags, categoryIds, formats, featured } = pack
  return {
    pack,
    slug,
    title: pack.name,
    summary: pack.description,
    tags,
    categoryIds,
    formats: Array.isArray(formats)
      ? [...new Set(formats.map((name) => formatIdOf(String(name))).filter(Boolean))]
      : undefined,
    hasMotion: tags.length ? tags.includes('motions') : undefined,
    publishedAt: pack.publishedAt,
    featured,
    textIndex: folded(wordsIn(pack.textIndex)),
    trending: [pack.downloads7d, pack.trending].find((score) => typeof score === 'number'),
  }
}

type Test = (item: CatalogQueryItem) => boolean
const publishedMs = ({ publishedAt }: CatalogQueryItem) => Date.parse(publishedAt ?? '') || 0
const isNamed =
  (wanted = '') =>
  (name: string | undefined) =>
    name !== undefined && toSlug(name) === toSlug(wanted)
const offers =
  (format?: string): Test =>
  (item) =>
    !format || !item.formats || item.formats.includes(formatIdOf(format))
const publishedWithin =
  (days: number | undefined, now: number): Test =>
  (item) =>
    days === undefined || publishedMs(item) >= now - days * 86_400_000
const searchedText = ({ title, summary = '', tags, categories = [], textIndex = '' }: CatalogQueryItem) =>
  `${folded([title, summary, ...tags, ...categories].join(' '))} ${textIndex}`

function testOf(query: CatalogQuery, items: readonly CatalogQueryItem[], now: number): Test | typeof DECLINED {
  const text = folded(query.text ?? '')
  const hasFormat = offers(query.format)
  const ifKnown = (field: 'kind' | 'hasMotion' | 'trending', test: Test) =>
    items.some((item) => item[field] !== undefined) ? test : DECLINED
  switch (query.query) {
    case 'all':
      return () => true
    case 'featured':
      return (item) => item.featured === true
    case 'newest':
      return publishedWithin(query.windowDays, now)
    case 'trending':
      return ifKnown('trending', publishedWithin(query.windowDays ?? 14, now))
    case 'byTag':
      return (item) => item.tags.some(isNamed(query.tag))
    case 'byFormat':
      return hasFormat
    case 'byCategory':
      return (item) =>
        item.categoryIds.some((id) => id === query.categoryId) ||
        Boolean(item.categories?.some(isNamed(query.category)))
    case 'byKind':
      return ifKnown('kind', (item) => isNamed(query.packKind)(item.kind))
    case 'hasMotion':
      return ifKnown('hasMotion', (item) => item.hasMotion === true)
    case 'textContains':
      return (item) => hasFormat(item) && searchedText(item).includes(text)
    case 'search':
      return (item) => hasFormat(item) && text.split(' ').every((word) => searchedText(item).includes(word))
    default:
      return DECLINED
  }
}

/** Lists come with the newest first, unless the query names an order of its own. */
export function runCatalogQuery<Item extends CatalogQueryItem>(
  items: readonly Item[],
  query: CatalogQuery,
  now: number,
): Item[] | typeof DECLINED {
  const limited = (found: Item[]) => (query.limit ? found.slice(0, query.limit) : found)
  if (query.query === 'slugs')
    return limited((query.slugs ?? []).flatMap((slug) => items.find((item) => item.slug === slug) ?? []))
  const test = testOf(query, items, now)
  if (test === DECLINED) return DECLINED
  const rank = (item: Item) => (query.query === 'trending' ? (item.trending ?? 0) : 0)
  return limited(items.filter(test).sort((a, b) => rank(b) - rank(a) || publishedMs(b) - publishedMs(a)))
}

export const queryCatalog = (
  packs: readonly CatalogPack[],
  query: Omit<CatalogQuery, 'kind'>,
  now: number,
): CatalogPack[] | typeof DECLINED =>
  runCatalogQuery(packs.map(toCatalogQueryItem), { kind: 'catalog', ...query }, now)?.map(({ pack }) => pack) ??
  DECLINED

export interface CatalogShelf {
  categoryId: number | null
  title: string
  packs: CatalogPack[]
}
/** One: with a higher bar the packs of a small category would be on no shelf. */
const CATALOG_SHELF_MIN = 1

/** The rows of the catalogue's home, where the published site gives none. */
export function buildCatalogShelves(packs: readonly CatalogPack[], now: number): CatalogShelf[] {
  const items = packs.map(toCatalogQueryItem)
  const shelf = (categoryId: number | null, title: string, query: Omit<CatalogQuery, 'kind'>): CatalogShelf => {
    const found = runCatalogQuery(items, { kind: 'catalog', ...query }, now) ?? []
    return { categoryId, title, packs: found.map(({ pack }) => pack) }
  }
  const rank = (of: CatalogShelf) => Math.min(...of.packs.map((pack) => pack.categoryOrder ?? Number.MAX_SAFE_INTEGER))
  const ofCategories = [...new Set(packs.flatMap((pack) => pack.categoryIds))]
    .map((categoryId) => shelf(categoryId, `Category ${categoryId}`, { query: 'byCategory', categoryId }))
    .sort((a, b) => rank(a) - rank(b))
  const newest = shelf(null, 'New This Week', { query: 'newest', windowDays: 7 })
  return [newest, ...ofCategories].filter((one) => one.packs.length >= CATALOG_SHELF_MIN)
}
