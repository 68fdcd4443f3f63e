import { jsonValuesEqual } from '../../model/equality.ts'
import { counted } from '../../services/app/amountTexts.ts'
import type { CurationRow, MenuItem, SiteCuration } from './records.ts'

/** Added, removed and changed ones; a row has moved when it is none of the longest run that kept its order. */
function changedRowCount(before: readonly CurationRow[] = [], after: readonly CurationRow[] = []): number {
  const places = after.map((row) => before.findIndex((old) => jsonValuesEqual(old, row))).filter((place) => place >= 0)
  const runs: number[] = []
  places.forEach((place, index) =>
    runs.push(1 + Math.max(0, ...runs.filter((_run, at) => at < index && places[at]! < place))),
  )
  return new Set([...before, ...after].map(({ id }) => id)).size - Math.max(0, ...runs)
}

function menuLines(before: readonly MenuItem[], after: readonly MenuItem[]): string[] {
  const lines = after.flatMap(({ id, label, href, hidden }) => {
    const old = before.find((item) => item.id === id)
    if (!old) return []
    return [
      old.label !== label && `Menu: ${old.label} renamed to ${label}`,
      old.href !== href && `Menu: ${label} now links to ${href}`,
      !old.hidden !== !hidden && `Menu: ${label} ${hidden ? 'hidden' : 'shown'}`,
    ].filter((line) => line !== false)
  })
  const isReordered = after.some(({ id }, index) => before[index]?.id !== id)
  return !lines.length && isReordered ? ['Menu reordered'] : lines
}

export function diffCuration(published: SiteCuration, working: SiteCuration) {
  const sectionIn = ({ sections }: SiteCuration, id: string) => sections.find((section) => section.id === id)
  const pageIn = ({ pages }: SiteCuration, slug: string) => pages.find((page) => page.slug === slug)
  const sectionsOnlyIn = (one: SiteCuration, other: SiteCuration) =>
    one.sections.filter(({ id }) => !sectionIn(other, id)).map(({ label }) => label)
  const pagesOnlyIn = (one: SiteCuration, other: SiteCuration) =>
    one.pages.filter(({ slug }) => !pageIn(other, slug)).map(({ title }) => title)
  const sectionIds = new Set([...published.sections, ...working.sections].map(({ id }) => id))
  const rowCounts = Array.from(sectionIds, (id) =>
    changedRowCount(sectionIn(published, id)?.rows, sectionIn(working, id)?.rows),
  )
  const [before, after] = [new Map(Object.entries(published.packs)), new Map(Object.entries(working.packs))]
  const packKeys = [...new Set([...before.keys(), ...after.keys()])]
  return {
    featuredChanged: !jsonValuesEqual(published.home.featured, working.home.featured),
    sectionsAdded: sectionsOnlyIn(working, published),
    sectionsRemoved: sectionsOnlyIn(published, working),
    sectionsRenamed: working.sections
      .map(({ id, label: to }) => ({ from: sectionIn(published, id)?.label ?? to, to }))
      .filter(({ from, to }) => from !== to),
    rowsChanged: rowCounts.reduce((sum, count) => sum + count, changedRowCount(published.home.rows, working.home.rows)),
    packsOverridden: packKeys.filter((key) => !jsonValuesEqual(before.get(key), after.get(key))).length,
    packsHidden: packKeys.filter((key) => after.get(key)?.hidden && !before.get(key)?.hidden).length,
    pagesAdded: pagesOnlyIn(working, published),
    pagesRemoved: pagesOnlyIn(published, working),
    pagesEdited: working.pages
      .filter((page) => !jsonValuesEqual(pageIn(published, page.slug) ?? page, page))
      .map(({ title }) => title),
    menuChanged: menuLines(published.nav.rail, working.nav.rail),
    footerChanged: !jsonValuesEqual(published.nav.footer, working.nav.footer),
    empty: jsonValuesEqual(published, working),
  }
}
export type CurationDiff = ReturnType<typeof diffCuration>

export function describeCurationDiff(diff: CurationDiff): string[] {
  const listed = (names: string[], noun: string, verb: string) =>
    names.length > 0 && `${counted(names.length, noun)} ${verb}: ${names.join(', ')}`
  const lines = [
    diff.featuredChanged && 'Featured pack changed',
    listed(diff.sectionsAdded, 'section', 'added'),
    listed(diff.sectionsRemoved, 'section', 'removed'),
    ...diff.sectionsRenamed.map(({ from, to }) => `Section renamed: ${from} → ${to}`),
    diff.rowsChanged > 0 && `${counted(diff.rowsChanged, 'row')} changed`,
    diff.packsOverridden > 0 &&
      `${counted(diff.packsOverridden, 'pack')} overridden${diff.packsHidden ? `, ${diff.packsHidden} newly hidden` : ''}`,
    listed(diff.pagesAdded, 'page', 'added'),
    listed(diff.pagesRemoved, 'page', 'removed'),
    listed(diff.pagesEdited, 'page', 'edited'),
    ...diff.menuChanged,
    diff.footerChanged && 'Footer links changed',
  ].filter((line) => line !== false)
  // Such as the order of the sections, an icon or a blurb.
  return lines.length || diff.empty ? lines : ['Other changes']
}
