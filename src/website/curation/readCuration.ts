import { isRecord } from '../../model/equality.ts'
import { isSitePath } from '../safeLinks.ts'
import {
  slugProblem,
  type CurationPage,
  type CurationRow,
  type CurationSection,
  type FooterLink,
  type MenuItem,
  type PackOverride,
  type RowQuery,
  type SiteCuration,
} from './records.ts'

const isText = (value: unknown): value is string => typeof value === 'string'
const isWords = (value: unknown): value is string => isText(value) && value.trim() !== ''
const isTextList = (value: unknown): value is string[] => Array.isArray(value) && value.every(isText)
export const isMenuLink = (href: unknown): href is string =>
  isText(href) && (isSitePath(href) || /^https:\/\/[^\s/]\S*$/.test(href))

const olderKinds = new Map<unknown, [query: string, field?: string]>([
  ['newest', ['newest']],
  ['hasLoop', ['hasMotion']],
  ['tag', ['byTag', 'tag']],
  ['category', ['byCategory', 'category']],
  ['kindIs', ['byKind', 'packKind']],
])

/** Null for what has no current form. */
export function upgradeRowQuery(raw: unknown): RowQuery | null {
  if (!isRecord(raw)) return null
  const { kind, query, value, limit } = raw
  if (kind === 'catalog') return isText(query) ? (raw as RowQuery) : null
  if (kind === 'slugs') return isTextList(value) ? { kind: 'catalog', query: 'slugs', slugs: value } : null
  const [current, field] = olderKinds.get(kind) ?? []
  if (!current || (field && !isText(value))) return null
  return {
    kind: 'catalog',
    query: current,
    ...(field && { [field]: value }),
    ...(typeof limit === 'number' && { limit }),
  }
}

/** `read` answers an entry, or the warning with which it is dropped; of entries with one key the first stays. */
function readEntries<Entry>(
  list: readonly unknown[],
  warnings: string[],
  read: (entry: Record<string, unknown>, index: number, isRepeated: (key: string) => boolean) => Entry | string,
): Entry[] {
  const seen = new Set<string>()
  const isRepeated = (key: string) => seen.has(key) || !seen.add(key)
  return list.flatMap((raw, index) => {
    const entry = read(isRecord(raw) ? raw : {}, index, isRepeated)
    if (isText(entry)) warnings.push(entry)
    return isText(entry) ? [] : [entry]
  })
}

/** Undefined for a list that is missing, or is none. */
function listAt(name: string, input: unknown, warnings: string[]): unknown[] | undefined {
  if (Array.isArray(input)) return input
  if (input !== undefined) warnings.push(`${name} is not a list; using the default`)
  return undefined
}

export function readCurationRows(input: unknown, where: string, warnings: string[]): CurationRow[] {
  if (!Array.isArray(input)) {
    if (input !== undefined) warnings.push(`${where}: rows is not a list; ignored`)
    return []
  }
  return readEntries<CurationRow>(input, warnings, ({ id, title, query, formats }, index, isRepeated) => {
    if (!isText(id) || !id || !isText(title) || !isRecord(query) || !isText(query['kind']))
      return `${where}: row ${index} needs an id, a title and a query; dropped`
    if (isRepeated(id)) return `${where}: duplicate row id "${id}"; dropped`
    return { id, title, query: upgradeRowQuery(query) ?? (query as RowQuery), ...(formats === true && { formats }) }
  })
}

function readCurationSections(input: unknown, warnings: string[]): CurationSection[] | undefined {
  const list = listAt('sections', input, warnings)
  return (
    list &&
    readEntries<CurationSection>(list, warnings, ({ id, label, icon, blurb, rows }, index, isRepeated) => {
      if (!isText(id) || !id || !isText(label)) return `sections[${index}] needs an id and a label; dropped`
      if (isRepeated(id)) return `sections: duplicate id "${id}"; dropped`
      const own = readCurationRows(rows, `section "${id}"`, warnings)
      return { id, label, icon: isText(icon) ? icon : 'Sparkles', ...(isText(blurb) && blurb && { blurb }), rows: own }
    })
  )
}

const overrideFields: [field: keyof PackOverride, fits: (value: unknown) => boolean, wanted: string][] = [
  ['kind', isText, 'text'],
  ['summary', isText, 'text'],
  ['descriptionHtml', isText, 'text'],
  ['art', isText, 'text'],
  ['tags', isTextList, 'a list of text'],
  ['hidden', (value) => typeof value === 'boolean', 'true/false'],
]
function readPackOverride(key: string, input: unknown, warnings: string[]): PackOverride | null {
  if (!isRecord(input)) return (warnings.push(`packs.${key} is not an object; dropped`), null)
  const taken = overrideFields.filter(([field, fits, wanted]) => {
    if (input[field] !== undefined && !fits(input[field]))
      warnings.push(`packs.${key}.${field} is not ${wanted}; ignored`)
    return fits(input[field])
  })
  return Object.fromEntries(taken.map(([field]) => [field, input[field]]))
}

function readPacks(input: unknown, warnings: string[]): SiteCuration['packs'] {
  if (input !== undefined && !isRecord(input)) warnings.push('packs is not an object; ignored')
  const entries = Object.entries(isRecord(input) ? input : {}).flatMap(([key, raw]) => {
    const override = readPackOverride(key, raw, warnings)
    return override ? [[key, override] as const] : []
  })
  return Object.fromEntries(entries)
}

function readCurationPages(input: unknown, warnings: string[]): CurationPage[] | undefined {
  const list = listAt('pages', input, warnings)
  return (
    list &&
    readEntries<CurationPage>(list, warnings, ({ slug, title, body }, index, isRepeated) => {
      if (!isText(slug) || !isText(title) || !isText(body))
        return `pages[${index}] needs a slug, a title and a body; dropped`
      const problem = slugProblem(slug)
      if (problem) return `pages[${index}]: slug "${slug}" can't be used (${problem}); dropped`
      return isRepeated(slug) ? `pages: duplicate slug "${slug}"; dropped` : { slug, title, body }
    })
  )
}

function readRail(list: unknown[], usual: readonly MenuItem[], warnings: string[]): MenuItem[] {
  const items = readEntries<MenuItem>(list, warnings, ({ id, label, href, hidden }, index, isRepeated) => {
    const known = usual.find((item) => item.id === id)
    if (!known) return `nav.rail[${index}] is not a menu item this renderer knows; dropped`
    if (isRepeated(known.id)) return `nav.rail: duplicate "${known.id}"; dropped`
    if (!isMenuLink(href))
      warnings.push(`nav.rail "${known.id}": link must be a path or an https address; using the default`)
    return {
      id: known.id,
      label: isWords(label) ? label : known.label,
      href: isMenuLink(href) ? href : known.href,
      ...(hidden === true && { hidden }),
    }
  })
  return [...items, ...usual.filter(({ id }) => !items.some((item) => item.id === id)).map((item) => ({ ...item }))]
}

function readCurationNav(input: unknown, usual: SiteCuration['nav'], warnings: string[]): SiteCuration['nav'] {
  if (input !== undefined && !isRecord(input)) warnings.push('nav is not an object; using the default')
  if (!isRecord(input)) return usual
  const railList = listAt('nav.rail', input['rail'], warnings)
  const rail = railList ? readRail(railList, usual.rail, warnings) : usual.rail
  const footerList = listAt('nav.footer', input['footer'], warnings)
  const footer =
    footerList &&
    readEntries<FooterLink>(footerList, warnings, ({ label, href }, index) =>
      isWords(label) && isMenuLink(href)
        ? { label, href }
        : `nav.footer[${index}] needs a label and a path or https link; dropped`,
    )
  return { rail, footer: footer ?? usual.footer }
}

function readHome(input: unknown, usual: SiteCuration['home'], warnings: string[]): SiteCuration['home'] {
  if (input !== undefined && !isRecord(input)) warnings.push('home is not an object; using the default')
  if (!isRecord(input)) return usual
  const { featured: given, rows } = input
  const pack = isRecord(given) ? given['pack'] : undefined
  const isNamed = isWords(pack) || typeof pack === 'number'
  if (given != null && !isNamed) warnings.push('home.featured needs a pack id; using the default')
  const featured = isNamed ? { pack } : given === null ? null : usual.featured
  return { featured, rows: rows === undefined ? usual.rows : readCurationRows(rows, 'home', warnings) }
}

/** Any JSON value as a valid curation, with a warning for each thing that was mended. */
export function readCuration(input: unknown, usual: SiteCuration): { curation: SiteCuration; warnings: string[] } {
  if (!isRecord(input)) return { curation: usual, warnings: ['curation is not an object; using the defaults'] }
  const warnings: string[] = []
  const version = typeof input['version'] === 'number' ? input['version'] : 1
  if (version !== input['version']) warnings.push('curation has no version; reading it as version 1')
  if (version > 1)
    warnings.push(`curation version ${version} is newer than this renderer understands; unknown fields ignored`)
  const home = readHome(input['home'], usual.home, warnings)
  const packs = readPacks(input['packs'], warnings)
  const sections = readCurationSections(input['sections'], warnings) ?? usual.sections
  const pages = readCurationPages(input['pages'], warnings) ?? usual.pages
  const nav = readCurationNav(input['nav'], usual.nav, warnings)
  return { curation: { version, home, sections, packs, pages, nav }, warnings }
}
