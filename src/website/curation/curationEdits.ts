import {
  knownMenuItem,
  overrideOf,
  packKeyOf,
  slugProblem,
  type CurationPage,
  type CurationRow,
  type CurationSection,
  type FooterLink,
  type MenuGroup,
  type MenuItem,
  type PackOverride,
  type SiteCuration,
  type SitePack,
} from './records.ts'

/** A section's id is never empty. */
export const homeScope = ''

/** A field that is undefined is taken out. */
export type Changes<Fields> = { [Key in keyof Fields]?: Fields[Key] | undefined }
export const merged = <Fields extends object>(fields: Fields, changes: Changes<Fields>): Fields =>
  Object.fromEntries(Object.entries({ ...fields, ...changes }).filter(([, value]) => value !== undefined)) as Fields

export const moved = <Entry>(list: readonly Entry[], from: number, to: number): Entry[] =>
  from in list && to in list ? list.toSpliced(from, 1).toSpliced(to, 0, list[from]!) : [...list]
const changing = <Entry extends { id: string }>(list: readonly Entry[], id: string, changes: Changes<Entry>) =>
  list.map((entry) => (entry.id === id ? merged(entry, changes) : entry))

function freeId(word: string, taken: readonly { id: string }[]): string {
  let number = taken.length + 1
  while (taken.some(({ id }) => id === `${word}-${number}`)) number++
  return `${word}-${number}`
}

export const setFeaturedPack = (curation: SiteCuration, pack: string | number): SiteCuration => ({
  ...curation,
  home: { ...curation.home, featured: { pack } },
})

export function addSection(curation: SiteCuration) {
  const id = freeId('section', curation.sections)
  return {
    id,
    curation: {
      ...curation,
      sections: [...curation.sections, { id, label: 'New section', icon: 'Sparkles', rows: [] }],
    },
  }
}
export const updateSection = (curation: SiteCuration, id: string, changes: Changes<CurationSection>): SiteCuration => ({
  ...curation,
  sections: changing(curation.sections, id, changes),
})
export const moveSection = (curation: SiteCuration, from: number, to: number): SiteCuration => ({
  ...curation,
  sections: moved(curation.sections, from, to),
})
export const removeSection = (curation: SiteCuration, id: string): SiteCuration => ({
  ...curation,
  sections: curation.sections.filter((section) => section.id !== id),
})

export const rowsOf = ({ home, sections }: SiteCuration, scope: string): CurationRow[] =>
  scope === homeScope ? home.rows : (sections.find(({ id }) => id === scope)?.rows ?? [])
function withRows(curation: SiteCuration, scope: string, change: (rows: CurationRow[]) => CurationRow[]): SiteCuration {
  const rows = change(rowsOf(curation, scope))
  return scope === homeScope
    ? { ...curation, home: { ...curation.home, rows } }
    : updateSection(curation, scope, { rows })
}
export function addRow(curation: SiteCuration, scope: string) {
  const id = freeId('row', rowsOf(curation, scope))
  const row = { id, title: 'New row', query: { kind: 'catalog', query: 'newest', limit: 12 } }
  return { id, curation: withRows(curation, scope, (rows) => [...rows, row]) }
}
export const updateRow = (curation: SiteCuration, scope: string, id: string, changes: Changes<CurationRow>) =>
  withRows(curation, scope, (rows) => changing(rows, id, changes))
export const moveRow = (curation: SiteCuration, scope: string, from: number, to: number) =>
  withRows(curation, scope, (rows) => moved(rows, from, to))
export const removeRow = (curation: SiteCuration, scope: string, id: string) =>
  withRows(curation, scope, (rows) => rows.filter((row) => row.id !== id))

/** With its last field a pack's entry goes: else the pack would count as changed. */
export function setOverrideField<Field extends keyof PackOverride>(
  curation: SiteCuration,
  pack: SitePack,
  field: Field,
  value: PackOverride[Field],
): SiteCuration {
  const override = merged(overrideOf(curation, pack), { [field]: value })
  return {
    ...curation,
    packs: merged(curation.packs, { [packKeyOf(pack)]: Object.keys(override).length ? override : undefined }),
  }
}
export const resetOverrideField = (curation: SiteCuration, pack: SitePack, field: keyof PackOverride) =>
  setOverrideField(curation, pack, field, undefined)

export function addPage(
  curation: SiteCuration,
  typed: { slug: string; title: string },
  siteSlugs: readonly string[],
): { curation: SiteCuration } | { problem: string } {
  const slug = typed.slug.trim()
  if (!slug) return { problem: 'Give the page an address.' }
  const reason = slugProblem(slug)
  if (reason) return { problem: `That address can't be used: ${reason}.` }
  if (siteSlugs.includes(slug) || curation.pages.some((page) => page.slug === slug))
    return { problem: 'Another page has that address.' }
  return {
    curation: { ...curation, pages: [...curation.pages, { slug, title: typed.title.trim() || slug, body: '' }] },
  }
}
export const updatePage = (curation: SiteCuration, slug: string, changes: Changes<CurationPage>): SiteCuration => ({
  ...curation,
  pages: curation.pages.map((page) => (page.slug === slug ? merged(page, changes) : page)),
})
export const removePage = (curation: SiteCuration, slug: string): SiteCuration => ({
  ...curation,
  pages: curation.pages.filter((page) => page.slug !== slug),
})

const withNav = (curation: SiteCuration, nav: Partial<SiteCuration['nav']>): SiteCuration => ({
  ...curation,
  nav: { ...curation.nav, ...nav },
})
export const menuGroupOf = ({ nav }: SiteCuration, group: MenuGroup): MenuItem[] =>
  nav.rail.filter(({ id }) => knownMenuItem(id)?.group === group)

/** The places count within the group. */
export function moveMenuItem(curation: SiteCuration, group: MenuGroup, from: number, to: number): SiteCuration {
  const items = menuGroupOf(curation, group)
  const inOrder = moved(items, from, to)
  return withNav(curation, { rail: curation.nav.rail.map((item) => inOrder[items.indexOf(item)] ?? item) })
}
export const updateMenuItem = (curation: SiteCuration, id: string, changes: Changes<MenuItem>) =>
  withNav(curation, { rail: changing(curation.nav.rail, id, changes) })

export const addFooterLink = (curation: SiteCuration) =>
  withNav(curation, { footer: [...curation.nav.footer, { label: 'New link', href: '/' }] })
export const updateFooterLink = (curation: SiteCuration, index: number, changes: Partial<FooterLink>) =>
  withNav(curation, { footer: curation.nav.footer.map((link, at) => (at === index ? { ...link, ...changes } : link)) })
export const removeFooterLink = (curation: SiteCuration, index: number) =>
  withNav(curation, { footer: curation.nav.footer.toSpliced(index, 1) })
export const moveFooterLink = (curation: SiteCuration, from: number, to: number) =>
  withNav(curation, { footer: moved(curation.nav.footer, from, to) })
