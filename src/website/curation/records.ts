import type { CatalogQuery } from '../../services/packs/catalogQuery.ts'

/** One of a kind that this version doesn't know is kept as it came. */
export type RowQuery = Partial<Omit<CatalogQuery, 'kind'>> & { kind: string }
export interface CurationRow {
  id: string
  title: string
  query: RowQuery
  /** It shows the site's switch between formats. */
  formats?: true
}
export interface CurationSection {
  id: string
  label: string
  icon: string
  blurb?: string
  rows: CurationRow[]
}
/** What is there replaces the site data's value. */
export interface PackOverride {
  kind?: string
  summary?: string
  descriptionHtml?: string
  art?: string
  tags?: string[]
  hidden?: boolean
}
export interface CurationPage {
  slug: string
  title: string
  body: string
}
export interface FooterLink {
  label: string
  href: string
}
export interface MenuItem extends FooterLink {
  id: string
  hidden?: true
}
/** All that staff decide about the content site. The backend builds the site from it. */
export interface SiteCuration {
  version: number
  home: { featured: { pack: string | number } | null; rows: CurationRow[] }
  sections: CurationSection[]
  /** By `packKeyOf`. */
  packs: Record<string, PackOverride>
  pages: CurationPage[]
  nav: { rail: MenuItem[]; footer: FooterLink[] }
}

export interface SitePack extends Required<Omit<PackOverride, 'hidden'>> {
  id?: string | number
  slug: string
  title: string
  items: unknown[]
  categories: string[]
  formats?: string[]
  hasMotion?: boolean
  publishedAt?: string
  trending?: number
}
/** The content site's own data, on which a curation lies. */
export interface SiteData {
  generatedAt: string
  packs: SitePack[]
  home: { featured: string; rows: unknown }
  sections: { id: string; label: string; icon: string; blurb: string; rows: unknown }[]
  pages: CurationPage[]
}

export const packKeyOf = ({ id, slug }: SitePack): string => String(id ?? slug)
export const overrideOf = ({ packs }: SiteCuration, pack: SitePack): PackOverride =>
  Object.hasOwn(packs, packKeyOf(pack)) ? packs[packKeyOf(pack)]! : {}
export const effectivePack = (pack: SitePack, { hidden: _hidden, ...fields }: PackOverride): SitePack => ({
  ...pack,
  ...fields,
})

export type MenuGroup = 'top' | 'bottom'
/** What the site's renderer knows; the sections stand between the two groups. */
export const menuItems: readonly (MenuItem & { group: MenuGroup; icon: string })[] = [
  { id: 'search', label: 'Search', href: '/search/', group: 'top', icon: 'Search' },
  { id: 'home', label: 'Home', href: '/', group: 'top', icon: 'House' },
  { id: 'live', label: 'Live', href: '/live/', group: 'top', icon: 'Radio' },
  { id: 'favourites', label: 'Favourites', href: '/favourites/', group: 'bottom', icon: 'Heart' },
  { id: 'account', label: 'Account', href: '/account/', group: 'bottom', icon: 'User' },
]
export const knownMenuItem = (id: unknown) => menuItems.find((item) => item.id === id)

const reservedSlugs = ['api', 'assets', 'downloads', 'login', 'packs', 'sections', ...menuItems.map(({ id }) => id)]
/** Why a page can't have this address; null when it can. */
export function slugProblem(slug: string): string | null {
  if (!/^[a-z\d]+(-[a-z\d]+)*$/.test(slug)) return 'use small letters, digits and single dashes'
  return reservedSlugs.includes(slug) ? 'the site uses that address itself' : null
}
