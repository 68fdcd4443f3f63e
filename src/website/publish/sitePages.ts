import { contentSiteBase } from '../../services/app/makerServices.ts'
import { addressOfKey, siteBase, type SiteManifest, type SitePageRecord } from '../../services/site/siteManifest.ts'
import type { SiteCatalogRow } from '../components/componentPreview.ts'
import { checkNavFormats, navRole, readNavItems } from '../components/navDesign.ts'
import { siteComponents } from '../components/starterComponents.ts'
import {
  buildAccountPageHtml,
  buildFavouritesPageHtml,
  buildRedirectPageHtml,
  buildSearchPageHtml,
} from '../html/ownPages.ts'
import type { SiteSurroundings } from '../html/pageFrame.ts'
import { buildSitePageHtml, showsTitle, type ResolvedSection } from '../html/sitePageHtml.ts'
import { ownRoutes, pageKeyOf } from '../siteRoutes.ts'
import type { PublishedPack } from './manifestKeys.ts'
import { selectRowPacks, type PlannedPage, type PlannedRow, type PublishPlan } from './publishPlan.ts'
import { exportComponentBundle, exportDesignSectionBundle, onSite, type PublishRun } from './siteBundles.ts'
import { rowInstanceForPack } from './sitePacks.ts'
import { createSectionResolver } from './siteTemplates.ts'
import { collectDescendants, cellId } from '../../layers/repeater.ts'

const hrefOf = (route: string) => addressOfKey(siteBase(), pageKeyOf(route))
const homeRouteOf = ({ pages }: PublishPlan) =>
  (pages.find(({ route }) => pageKeyOf(route) === pageKeyOf('/')) ?? pages[0])?.route ?? ownRoutes.search

/** By the catalogue as it is now; for a query that can't be answered, the packs of the last bake. */
function packsOfRow({ site, plan }: PublishRun, { bag, frame, ref }: PlannedRow): SiteCatalogRow[] {
  const cells = collectDescendants(createSectionResolver(site.files)(ref)!.layers, frame.id).map(({ id }) => id)
  return (
    (bag && selectRowPacks(bag, plan.rows)) ?? plan.rows.filter(({ slug }) => cells.includes(cellId(frame.id, slug, 0)))
  )
}

function rowTitleOf({ sections, file }: PlannedPage, { sectionIndex, frame }: PlannedRow): string {
  const section = sections[sectionIndex]!
  return ('title' in section && section.title) || frame.name || file.file.name
}

/** The rows of the home page, which the program's own catalogue follows. */
export function homeRowsOf(run: PublishRun): SiteManifest['rows'] {
  const home = run.plan.pages.find(({ route }) => route === homeRouteOf(run.plan))
  return (home?.repeaters ?? []).map((row) => ({
    title: rowTitleOf(home!, row),
    slugs: packsOfRow(run, row).map(({ slug }) => slug),
  }))
}

interface Writing {
  run: PublishRun
  packs: ReadonlyMap<string, PublishedPack>
  /** The keys of the bundles that the page holds. */
  bundles: Set<string>
}

async function resolveRow(
  { run, packs, bundles }: Writing,
  page: PlannedPage,
  row: PlannedRow,
): Promise<ResolvedSection> {
  const rows = packsOfRow(run, row)
  const card = run.site.templates.get(siteComponents.card.id)
  const shared = card && rows[0] && (await exportComponentBundle(run, card, rows[0]))
  if (shared) bundles.add(shared.key)
  const instances = rows.map(async (one) => {
    const { design, layers } = packs.get(one.slug)!
    const key = shared ? design : layers
    const own = key && (await run.files.readBundle(key))
    return rowInstanceForPack(one, run.plan.pages, own ? onSite(key, own).bundle : undefined)
  })
  return {
    kind: 'repeaterRow',
    title: rowTitleOf(page, row),
    component: shared?.bundle,
    instances: await Promise.all(instances),
  }
}

async function resolveSection(writing: Writing, page: PlannedPage, index: number): Promise<ResolvedSection> {
  const section = page.sections[index]!
  const row = page.repeaters.find(({ sectionIndex }) => sectionIndex === index)
  if (row) return resolveRow(writing, page, row)
  if (section.kind === 'text') return section
  const design = section.kind === 'design' && (await exportDesignSectionBundle(writing.run, section.ref))
  if (!design) return { kind: 'failed', reason: 'its design could not be exported' }
  writing.bundles.add(design.key)
  return { kind: 'hero', layers: design.bundle, scrim: index === 0 && !showsTitle(design.bundle) }
}

/** An item whose page isn't there is drawn, as it is part of the design, but leads nowhere. */
async function exportNav(run: PublishRun) {
  const { site, plan } = run
  const [found] = site.files.flatMap(({ id, file }) =>
    file.slides.filter(({ designRole }) => designRole === navRole).map((slide) => ({ fileId: id, slide })),
  )
  const exported = found && (await exportDesignSectionBundle(run, { fileId: found.fileId, slideId: found.slide.id }))
  if (!exported) return null
  if (!checkNavFormats(found.slide.variants).ok)
    plan.notes.push("The navigation doesn't hold the same layers on every device.")
  const routes = [...plan.pages.map(({ route }) => route), ...Object.values(ownRoutes)].map(pageKeyOf)
  const links = readNavItems(Object.values(found.slide.variants)[0]!.layers).flatMap(({ id, label, route }) => {
    const target = route === '/' ? homeRouteOf(plan) : route
    if (routes.includes(pageKeyOf(target))) return { id, label, href: hrefOf(target) }
    plan.notes.push(`The navigation's "${label}" leads nowhere: no page has the route ${route}.`)
    return []
  })
  return { key: exported.key, component: exported.bundle, links }
}

/** Writes the designer's pages. The site's own need the manifest, which lists all: `writeOwnPages` follows. */
export async function writeSitePages(
  run: PublishRun,
  published: readonly PublishedPack[],
  look: Pick<SiteSurroundings, 'theme' | 'rendererJs'>,
) {
  const nav = await exportNav(run)
  const homeRoute = homeRouteOf(run.plan)
  const addresses = {
    homeHref: hrefOf(homeRoute),
    findHref: hrefOf(ownRoutes.search),
    signInHref: `${contentSiteBase()}/login/`,
  }
  const site: SiteSurroundings = { ...look, ...addresses, nav: nav ?? undefined }
  const packs = new Map(published.map((pack) => [pack.slug, pack]))
  const ownFormats = run.site.files.flatMap(({ file }) => file.availableFormats ?? [])
  const formatLabels = new Map(ownFormats.map(({ id, label }) => [id, label]))
  const records: SitePageRecord[] = []
  const recordOf = (route: string, bundles: Iterable<string> = []) => ({
    route,
    html: pageKeyOf(route),
    ...(route === homeRoute && { fallback: 'index.html' }),
    bundles: [...bundles, ...(nav ? [nav.key] : [])],
  })
  for (const page of run.plan.pages) {
    const writing = { run, packs, bundles: new Set<string>() }
    const sections: ResolvedSection[] = []
    for (const index of page.sections.keys()) sections.push(await resolveSection(writing, page, index))
    const shown = page.repeaters[0] && packs.get(packsOfRow(run, page.repeaters[0])[0]?.slug ?? '')
    const picture = shown?.tiles.at(-1)?.urls['2x']
    const og = { image: picture && addressOfKey(siteBase(), picture) }
    const spec = { title: page.file.file.name, sections, og, formatLabels }
    run.files.add('page', pageKeyOf(page.route), buildSitePageHtml(spec, site))
    records.push(recordOf(page.route, writing.bundles))
  }
  return { site, pages: [...records, ...Object.values(ownRoutes).map((route) => recordOf(route))] }
}

export function writeOwnPages({ files }: PublishRun, site: SiteSurroundings, manifest: SiteManifest): void {
  files.add('page', pageKeyOf(ownRoutes.search), buildSearchPageHtml(site, manifest))
  files.add('page', pageKeyOf(ownRoutes.favourites), buildFavouritesPageHtml(site, manifest))
  files.add('page', pageKeyOf(ownRoutes.account), buildAccountPageHtml(site))
  files.add('page', 'index.html', buildRedirectPageHtml(site.homeHref))
}
