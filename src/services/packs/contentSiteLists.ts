import { getValidBearerToken } from '../account/index.ts'
import { accountTimeLimit, bearerHeader } from '../account/jsonAnswers.ts'
import { contentSiteBase } from '../app/makerServices.ts'
import { toSlug } from '../projectFolder/fileNames.ts'
import { isRecord } from '../../model/equality.ts'

export interface PackCategory {
  id: number
  name: string
  slug: string
  description: string
}
export interface PackTag {
  name: string
  slug: string
  count: number
}
export interface PublishedPack {
  slug: string
  title: string
  description?: string
  categories: { id: number; name: string }[]
  tags: { name: string }[]
}

/** For when the site's own list can't be had; the ids are the site's. */
const defaultPackCategories: PackCategory[] = Object.entries({
  'Sermon Series': 'Multi-week sermon graphics packages',
  Holidays: 'Christmas, Easter, and other holiday designs',
  Events: 'Special events, conferences, and outreach',
  'Social Media': 'Instagram, Facebook, and social posts',
  Announcements: 'General church announcements',
  Worship: 'Worship lyrics and backgrounds',
  'Kids Ministry': "Children's ministry graphics",
  'Youth Ministry': 'Youth group and teen graphics',
}).map(([name, description], index) => ({ id: index + 1, name, slug: toSlug(name), description }))

const decodeHtmlEntities = (text: string): string =>
  String(text)
    .replaceAll('&amp;', '&')
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replace(/&quot;|&#822[01];/g, '"')
    .replace(/&#0?39;|&#821[67];/g, "'")
const withPlainNames = <Entry extends { name: string }>(list: unknown): Entry[] =>
  (Array.isArray(list) ? (list.filter(isRecord) as unknown as Entry[]) : []).map((entry) => ({
    ...entry,
    name: decodeHtmlEntities(entry.name),
  }))

/** Null for every failure: the forms work without these lists. */
async function readFromSite(path: string, what: string, token?: string): Promise<unknown> {
  try {
    const request = { headers: bearerHeader(token), signal: accountTimeLimit() }
    const response = await fetch(`${contentSiteBase()}/wp-json/${path}`, request)
    if (response.ok) return await response.json()
    if (response.status !== 404) console.warn(`Failed to fetch ${what}:`, response.status)
  } catch (error) {
    console.warn(`Error fetching ${what}:`, error)
  }
  return null
}

export async function fetchPackCategories(): Promise<PackCategory[]> {
  const list = await readFromSite('vty/v1/categories', 'categories')
  return Array.isArray(list) ? withPlainNames(list) : defaultPackCategories
}
export const fetchPackTags = async (): Promise<PackTag[]> =>
  withPlainNames(await readFromSite('wp/v2/edd-tags?per_page=100&orderby=count&order=desc', 'tags'))

/** What the signed-in person has published; null when that can't be told. */
export async function fetchMySubmissions(): Promise<PublishedPack[] | null> {
  const token = await getValidBearerToken()
  const answer = token && (await readFromSite('vty/v1/submissions/mine', 'my submissions', token))
  if (!isRecord(answer)) return null
  return (Array.isArray(answer['packs']) ? (answer['packs'] as PublishedPack[]) : []).map((pack) => ({
    ...pack,
    title: decodeHtmlEntities(pack.title),
    categories: withPlainNames(pack.categories),
    tags: withPlainNames(pack.tags),
  }))
}
