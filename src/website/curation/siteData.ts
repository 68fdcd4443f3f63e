import { isRecord } from '../../model/equality.ts'
import { siteDataAddress } from '../../services/app/makerServices.ts'
import { readCurationRows } from './readCuration.ts'
import { menuItems, type SiteCuration, type SiteData, type SitePack } from './records.ts'

const textOf = (value: unknown, otherwise = '') => (typeof value === 'string' ? value : otherwise)
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
const textsOf = (value: unknown) => listOf(value).filter((entry) => typeof entry === 'string')
const named = (value: unknown, key: string) =>
  listOf(value)
    .filter(isRecord)
    .filter((entry) => textOf(entry[key]))

function readPack(raw: Record<string, unknown>): SitePack {
  const { id, slug, title, kind, summary, descriptionHtml, art, tags, categories, items, formats } = raw
  return {
    ...raw,
    id: typeof id === 'string' || typeof id === 'number' ? id : undefined,
    slug: textOf(slug),
    title: textOf(title) || textOf(slug),
    kind: textOf(kind),
    summary: textOf(summary),
    descriptionHtml: textOf(descriptionHtml),
    art: textOf(art),
    tags: textsOf(tags),
    categories: textsOf(categories),
    items: listOf(items),
    formats: Array.isArray(formats) ? textsOf(formats) : undefined,
  }
}

export function normalizeSiteData(raw: unknown): SiteData | null {
  if (!isRecord(raw) || !Array.isArray(raw['packs'])) return null
  const home = isRecord(raw['home']) ? raw['home'] : {}
  return {
    ...raw,
    generatedAt: textOf(raw['generatedAt'], new Date(0).toISOString()),
    packs: named(raw['packs'], 'slug').map(readPack),
    home: { featured: textOf(home['featured']), rows: home['rows'] },
    sections: named(raw['sections'], 'id').map(({ id, label, icon, blurb, rows }) => ({
      id: textOf(id),
      label: textOf(label, textOf(id)),
      icon: textOf(icon, 'Sparkles'),
      blurb: textOf(blurb),
      rows,
    })),
    pages: named(raw['pages'], 'slug').map(({ slug, title, body }) => ({
      slug: textOf(slug),
      title: textOf(title),
      body: textOf(body),
    })),
  }
}

/** Null when the site is out of reach or gives no such document. */
export async function fetchSiteData(): Promise<SiteData | null> {
  const response = await fetch(siteDataAddress(), { cache: 'no-cache' }).catch(() => null)
  return response?.ok ? normalizeSiteData(await response.json().catch(() => null)) : null
}

/** The site's rows may lack an id, and may list their packs in place of a query. */
function convertRows(rows: unknown, context: string) {
  const filled = listOf(rows)
    .filter(isRecord)
    .map((row, index) => ({
      ...row,
      id: textOf(row['id']) || `${context}-${index + 1}`,
      title: textOf(row['title']),
      query: row['query'] ?? { kind: 'slugs', value: textsOf(row['slugs'] ?? row['packs']) },
    }))
  return readCurationRows(filled, context, [])
}

/** The site as it is today, written as a curation. */
export function defaultCuration({ packs, home, sections, pages }: SiteData): SiteCuration {
  const featured = packs.find(({ slug }) => slug === home.featured) ?? packs[0]
  return {
    version: 1,
    home: { featured: featured ? { pack: featured.id ?? featured.slug } : null, rows: convertRows(home.rows, 'home') },
    sections: sections.map(({ id, label, icon, blurb, rows }) => ({
      id,
      label,
      icon,
      ...(blurb && { blurb }),
      rows: convertRows(rows, id),
    })),
    packs: {},
    pages,
    nav: {
      rail: menuItems.map(({ id, label, href }) => ({ id, label, href })),
      footer: pages.map(({ slug, title }) => ({ label: title || slug, href: `/${slug}/` })),
    },
  }
}
