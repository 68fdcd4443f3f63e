import type { ComponentDefinition } from '../../layers/components.ts'
import type { Layer } from '../../layers/layer.ts'
import {
  collectDescendants,
  collectSubtree,
  isRepeaterBakeStale,
  type BakeResult,
  type RepeaterBake,
} from '../../layers/repeater.ts'
import { computeComponentTemplateHash } from '../../layers/signatures.ts'
import { errorText } from '../../services/app/errorText.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import type { SiteCatalogRow } from '../components/componentPreview.ts'
import type { SiteCatalogRows } from '../components/siteComponentsProject.ts'
import { placeholderCopy, siteComponentIds } from '../components/starterComponents.ts'
import { assembleSitePageLayers, readSitePage, type SitePage, type SlideAddress } from '../sitePage.ts'
import { pageKeyOf, routeProblem } from '../siteRoutes.ts'
import {
  createSectionResolver,
  slideKeyOf,
  type SiteFile,
  type SiteTemplate,
  type SiteTemplates,
} from './siteTemplates.ts'

export interface PlannedRow {
  sectionIndex: number
  frame: Layer
  bag: RepeaterBake | undefined
  ref: SlideAddress & { layerId: string }
}
export interface PlannedPage extends Pick<SitePage, 'route' | 'sections'> {
  file: SiteFile
  repeaters: PlannedRow[]
}
export interface PublishPlan {
  refusals: string[]
  notes: string[]
  templates: SiteTemplate[]
  pages: PlannedPage[]
  rows: SiteCatalogRow[]
  /** Slides whose rows were baked anew for this run alone, by `slideKeyOf`. */
  layerOverrides: Map<string, Layer[]>
}
export type Rebake = (
  frame: Layer,
  component: ComponentDefinition,
  packs: SiteCatalogRow[],
  options: { columns: number; existingChildren: Layer[]; templateHash: string },
) => Promise<BakeResult | null>
interface Planning {
  componentIds?: string[]
  fetchRows: () => Promise<SiteCatalogRows>
  rebake: Rebake
}

/** Undefined for a query that can't be answered here. */
export function selectRowPacks(
  { source }: RepeaterBake,
  rows: readonly SiteCatalogRow[],
): SiteCatalogRow[] | undefined {
  const { query, tag, limit = 0 } = source ?? {}
  const first = (list: readonly SiteCatalogRow[]) => list.slice(0, limit > 0 ? limit : undefined)
  if (query === 'all') return first(rows)
  if (query === 'byTag') return first(rows.filter(({ tags }) => !tag || tags.includes(tag)))
  if (query !== 'newest' && query !== 'featured') return undefined
  return first(rows.toSorted(({ updatedAt: a = '' }, { updatedAt: b = '' }) => Number(b > a) - Number(b < a)))
}

/** By the words: a poured layer keeps its first name. */
function placeholdersIn(layers: readonly Layer[]): string {
  const words = layers.map(({ text }) => resolveTextContent(text?.content).trim())
  return Object.values(placeholderCopy)
    .filter((copy) => words.includes(copy))
    .join(', ')
}

function planTemplates(site: SiteTemplates, componentIds: string[] | undefined, refusals: string[]): SiteTemplate[] {
  for (const id of componentIds ?? [])
    if (!site.templates.has(id)) refusals.push(`No slide tagged ${id} in Site Components.`)
  const templates = (componentIds ?? siteComponentIds).flatMap((id) => site.templates.get(id) ?? [])
  if (!templates.length && !refusals.length) refusals.push('No site components found in the Site Components project.')
  for (const { componentId, layers } of templates) {
    const texts = placeholdersIn(layers)
    if (texts)
      refusals.push(`The ${componentId} component still carries placeholder copy (${texts}) — nothing was published.`)
  }
  return templates
}

function planPage(site: SiteTemplates, file: SiteFile, { route, sections }: SitePage, refusals: string[]): PlannedPage {
  const resolve = createSectionResolver(site.files)
  const sectionName = (index: number) => `${file.filename} — section ${index + 1}`
  for (const [index, status] of assembleSitePageLayers(file.file, resolve).sections.entries())
    if (!status.ok) refusals.push(`${sectionName(index)}: ${status.reason}`)
  const repeaters = sections.flatMap((section, sectionIndex): PlannedRow[] => {
    if (section.kind !== 'repeater') return []
    const [frame, ...cells] = collectSubtree(section.ref.layerId, resolve(section.ref)?.layers ?? [])
    if (!frame) return []
    const texts = placeholdersIn(cells)
    if (!cells.length)
      refusals.push(`${sectionName(sectionIndex)}: this row has never been baked. Bake it in Design before publishing.`)
    else if (texts) refusals.push(`${sectionName(sectionIndex)} still carries placeholder copy (${texts}).`)
    else return [{ sectionIndex, frame, bag: frame.frame?.repeater as RepeaterBake | undefined, ref: section.ref }]
    return []
  })
  return { file, route, sections, repeaters }
}

function planPages(site: SiteTemplates, refusals: string[]): PlannedPage[] {
  const pages: PlannedPage[] = []
  for (const file of site.files) {
    const page = readSitePage(file.file)
    if (!page) continue
    const problem = routeProblem(page.route)
    const earlier = pages.find(({ route }) => pageKeyOf(route) === pageKeyOf(page.route))
    if (problem) refusals.push(`${file.filename} — ${problem}`)
    else if (earlier)
      refusals.push(
        `"${file.filename}" and "${earlier.file.filename}" both publish to ${page.route} — routes must be unique.`,
      )
    else pages.push(planPage(site, file, page, refusals))
  }
  return pages
}

/** Answers what the person should know about the row, if anything. */
async function refreshRow(site: SiteTemplates, plan: PublishPlan, { frame, bag, ref }: PlannedRow, rebake: Rebake) {
  if (!bag) return null
  const component = site.componentSwatches.get(bag.componentSwatchId)
  if (!component) return "a row's component master is missing — published the last bake."
  const templateHash = computeComponentTemplateHash(component)
  if (!isRepeaterBakeStale(frame, templateHash)) return null
  const packs = selectRowPacks(bag, plan.rows)
  if (!packs?.length) return "couldn't refresh a row's arrangement — published the last bake."
  const { layers } = createSectionResolver(site.files, plan.layerOverrides)(ref)!
  const existingChildren = collectDescendants(layers, frame.id)
  try {
    const bake = await rebake(frame, component, packs, { columns: bag.columns ?? 3, existingChildren, templateHash })
    if (!bake) return "couldn't re-bake a row — published the last bake."
    const others = layers.filter((layer) => layer.id !== frame.id && !existingChildren.includes(layer))
    plan.layerOverrides.set(slideKeyOf(ref), [...others, bake.frame, ...bake.children])
    return "a row's design changed since it was baked — refreshed it for this publish. The page file was not modified."
  } catch (error) {
    return `couldn't re-bake a row (${errorText(error)}) — published the last bake.`
  }
}

/** Everything that can be known before a picture is drawn. It writes no file. */
export async function planSitePublish(
  site: SiteTemplates,
  { componentIds, fetchRows, rebake }: Planning,
): Promise<PublishPlan> {
  const refusals = [...site.problems]
  const templates = planTemplates(site, componentIds, refusals)
  const pages = planPages(site, refusals)
  const { rows, fromCache } = await fetchRows().catch(() => ({ rows: [], fromCache: false }))
  const notes = fromCache ? ['Published from a cached catalog — the live catalog was unreachable.'] : []
  if (!rows.length) refusals.push("Can't reach the catalog — nothing was published.")
  const plan = { refusals, notes, templates, pages, rows, layerOverrides: new Map<string, Layer[]>() }
  for (const { file, repeaters } of refusals.length ? [] : pages)
    for (const row of repeaters) {
      const note = await refreshRow(site, plan, row, rebake)
      if (note) notes.push(`${file.filename}: ${note}`)
    }
  return plan
}
