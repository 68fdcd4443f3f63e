import { createEngineTileRasterizer } from '../../exports/tiles/index.ts'
import type { ResolverContext } from '../../fills/resolveValue.ts'
import { materializePresentationAssets, valuesOfProject } from '../../hooks/deck/deckMedia.ts'
import { bakeRepeater } from '../../layers/repeater.ts'
import { errorText } from '../../services/app/errorText.ts'
import type { SiteThemeTokens } from '../../services/brands/siteThemeTokens.ts'
import { inParallel } from '../../services/app/inParallel.ts'
import { isSafeSlug } from '../../services/projectFolder/assets/libraryAssets.ts'
import { readSiteManifest, type SiteManifest } from '../../services/site/siteManifest.ts'
import { createSiteUploader } from '../../services/site/siteStorage.ts'
import { sitePouring } from '../components/componentPreview.ts'
import { fetchSiteCatalogRows, projectReaderAt } from '../components/siteComponentsProject.ts'
import { siteComponents } from '../components/starterComponents.ts'
import { ownRoutes } from '../siteRoutes.ts'
import { buildSiteManifest, keysOfManifest, publishedSiteKeys, type PublishedPack } from './manifestKeys.ts'
import { planSitePublish, type Rebake } from './publishPlan.ts'
import { digestOf, type PublishRun } from './siteBundles.ts'
import { SiteFiles } from './siteFiles.ts'
import { examinePack, renderPack, type PackWork } from './sitePacks.ts'
import { homeRowsOf, writeOwnPages, writeSitePages } from './sitePages.ts'
import { loadSiteTemplates, type ProjectReader, type SiteTemplates } from './siteTemplates.ts'
import type { HeskFile } from '../../model/records.ts'

export interface PublishProgress {
  text: string
  done: number
  total: number
}
export interface PublishOptions {
  componentsProjectPath: string
  theme: SiteThemeTokens
  rendererJs: string
  dryRun?: boolean
  rebuildAll?: boolean
  resolverCtx?: ResolverContext
  onProgress?: (progress: PublishProgress) => void
}
export interface PublishResult {
  ok: boolean
  refusals: string[]
  notes: string[]
  counts: Record<'components' | 'packs' | 'rendered' | 'skipped' | 'tiles' | 'pages' | 'uploads', number>
  plan: string[]
  failedRows: string[]
  manifest: SiteManifest | null
  supersededS3Keys: string[]
  prunedLocal: number
  elapsedMs: number
}

export const refusedPublish = (refusals: string[]): PublishResult => ({
  ok: false,
  refusals,
  notes: [],
  counts: { components: 0, packs: 0, rendered: 0, skipped: 0, tiles: 0, pages: 0, uploads: 0 },
  plan: [],
  failedRows: [],
  manifest: null,
  supersededS3Keys: [],
  prunedLocal: 0,
  elapsedMs: 0,
})

/** The project need not be the open one: its designs come with addresses that their media load from. */
export function loadSiteProject(projectPath: string): Promise<SiteTemplates> {
  const stored = projectReaderAt(projectPath)
  const readJSON = async (path: string) => {
    const file = await stored.readJSON<HeskFile>(path)
    return file && path.startsWith('files/') ? materializePresentationAssets(file, projectPath) : file
  }
  return loadSiteTemplates(projectPath, { readJSON } as ProjectReader)
}

const rebake: Rebake = (frame, component, packs, { templateHash, ...options }) =>
  bakeRepeater(sitePouring, frame, { component, siteComponentId: siteComponents.card.id, templateHash }, packs, options)

async function startRun({ componentsProjectPath: path, theme, resolverCtx }: PublishOptions): Promise<PublishRun> {
  const site = await loadSiteProject(path)
  const plan = await planSitePublish(site, { fetchRows: fetchSiteCatalogRows, rebake })
  // A slug comes from the network and becomes a folder.
  for (const { slug } of plan.rows)
    if (!isSafeSlug(slug)) plan.notes.push(`Left out the pack "${slug}": its name can't be a folder.`)
  plan.rows = plan.rows.filter(({ slug }) => isSafeSlug(slug))
  const fontServable = (family: string) =>
    theme.fontLinks.some(({ href }) =>
      new URL(href).searchParams.getAll('family').some((name) => name.split(':')[0] === family),
    )
  const values = { ...resolverCtx, projectSwatches: valuesOfProject(path).projectSwatches }
  const tileOptions = {
    rasterizer: createEngineTileRasterizer(path),
    resolverCtx: values,
    liveText: true,
    fontServable,
  }
  return { site, plan, files: await SiteFiles.open(), tileOptions, exported: new Map() }
}

function describePlan({ plan }: PublishRun, work: readonly PackWork[]): PublishResult {
  const changed = work.filter(({ unchanged }) => !unchanged)
  const routes = [...plan.pages.map(({ route }) => route), ...Object.values(ownRoutes)]
  const [components, packs, rendered] = [plan.templates.length, work.length, changed.length]
  return {
    ...refusedPublish([]),
    ok: true,
    notes: plan.notes,
    counts: {
      components,
      packs,
      rendered,
      skipped: packs - rendered,
      tiles: components * packs,
      pages: routes.length,
      uploads: 0,
    },
    plan: [...routes.map((route) => `Page ${route}`), ...changed.map(({ row }) => `Pictures of ${row.title}`)],
  }
}

async function renderPacks(run: PublishRun, work: readonly PackWork[], { onProgress }: PublishOptions) {
  const [packs, failedRows] = [[] as PublishedPack[], [] as string[]]
  for (const [done, one] of work.entries()) {
    onProgress?.({ text: `Drawing ${one.row.title}…`, done, total: work.length })
    try {
      packs.push(one.unchanged ?? (await renderPack(run, one)))
    } catch (error) {
      failedRows.push(`${one.row.title}: ${errorText(error)}`)
    }
  }
  return { packs, failedRows }
}

async function writeSite(
  run: PublishRun,
  packs: PublishedPack[],
  { theme, rendererJs }: PublishOptions,
): Promise<SiteManifest> {
  const renderer = `renderer/tiles.${digestOf(rendererJs)}.js`
  const { site, pages } = await writeSitePages(run, packs, { theme, rendererJs })
  const rows = homeRowsOf(run)
  const manifest = buildSiteManifest({
    packs,
    generatedAt: new Date().toISOString(),
    tokensVersion: theme.tokensVersion,
    components: Object.fromEntries(
      run.plan.templates.map(({ componentId, templateHash }) => [componentId, { templateHash }]),
    ),
    pages,
    renderer,
    theme,
    featuredSlugs: rows[0]?.slugs.slice(0, 5) ?? [],
    rows,
    navSections: site.nav?.links.filter(({ id }) => id !== 'search').map(({ id, label }) => ({ id, label })),
  })
  run.files.add('renderer', renderer, rendererJs)
  writeOwnPages(run, site, manifest)
  run.files.add('manifest', 'site.json', JSON.stringify(manifest))
  return manifest
}

async function publish(options: PublishOptions): Promise<PublishResult> {
  const { onProgress, theme, rebuildAll } = options
  onProgress?.({ text: 'Checking the designs…', done: 0, total: 0 })
  const run = await startRun(options)
  const { plan, files } = run
  if (plan.refusals.length) return { ...refusedPublish(plan.refusals), notes: plan.notes }
  const previous = await readSiteManifest()
  const work: PackWork[] = []
  await inParallel([...plan.rows.entries()], 4, async ([index, row]) => {
    work[index] = await examinePack(run, row, rebuildAll ? null : previous, theme.tokensVersion)
  })
  const planned = describePlan(run, work)
  if (options.dryRun) return planned
  // Before this run's bundles take the places of those with the same name.
  const usedBefore = previous ? await keysOfManifest(previous, files.readBundle) : []
  const { packs, failedRows } = await renderPacks(run, work, options)
  if (failedRows.length) return { ...planned, ok: false, failedRows }
  onProgress?.({ text: 'Building the pages…', done: 0, total: 0 })
  const manifest = await writeSite(run, packs, options)
  const uploads = files.uploads()
  try {
    await createSiteUploader().upload(uploads, (done) =>
      onProgress?.({ text: 'Uploading…', done, total: uploads.length }),
    )
  } catch (error) {
    return { ...planned, ok: false, failedRows: [errorText(error)] }
  }
  const used = await publishedSiteKeys(files.readBundle, uploads, manifest)
  const prunedLocal = await files.keepLocally(used).catch((error: unknown) => {
    plan.notes.push(`The local copy of the site could not be written (${errorText(error)}).`)
    return 0
  })
  const supersededS3Keys = [...usedBefore].filter((key) => !used.has(key))
  return { ...planned, counts: { ...planned.counts, uploads: uploads.length }, manifest, supersededS3Keys, prunedLocal }
}

/** Turns the Site Components project and the catalogue into the website. Visitors never meet half of it. */
export async function publishSite(options: PublishOptions): Promise<PublishResult> {
  const startedAt = performance.now()
  return { ...(await publish(options)), elapsedMs: performance.now() - startedAt }
}
