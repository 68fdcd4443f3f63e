import type { ResolverContext } from '../../fills/resolveValue.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { getThumbnailGenerator } from '../../previews/ThumbnailGenerator.ts'
import { contentSiteBase, webEditorBase } from '../../services/app/makerServices.ts'
import { resizeImageToBlob } from '../../services/projectFolder/assets/resizeImage.ts'
import { hashData } from '../../services/projectFolder/contentDigest.ts'
import { addressOfKey, siteBase, type PictureKeys, type SiteManifest } from '../../services/site/siteManifest.ts'
import type { TileBundle } from '../../services/site/tileBundle.ts'
import type { SiteCatalogRow } from '../components/componentPreview.ts'
import { siteBackground } from '../components/siteDesigns.ts'
import { siteComponents } from '../components/starterComponents.ts'
import type { RowInstance } from '../html/sitePageHtml.ts'
import { pageKeyOf } from '../siteRoutes.ts'
import { createFeaturedDesignSource, type FeaturedDesign } from './featuredDesign.ts'
import { componentKeyOf, type PublishedPack } from './manifestKeys.ts'
import { digestOf, exportSiteBundle, fillComponent, type PublishRun } from './siteBundles.ts'
import type { SiteTemplate } from './siteTemplates.ts'

const scales = [1, 2]
/** A component is shown at about a third of the size at which it is designed. */
const displayShare = 1 / 3
const cardMaxSide = 640

interface RenderInputs {
  templates: readonly Pick<SiteTemplate, 'componentId' | 'templateHash'>[]
  scales: readonly number[]
  fields: Record<string, unknown>
  coverUrl?: string | undefined
  coverEtag?: string | null
  designHash?: string | undefined
  tokensVersion: string
}
const byName = ([a]: [string, unknown], [b]: [string, unknown]) => a.localeCompare(b)

/** The same for as long as a pack's pictures would come out the same. */
export const packRenderKey = (inputs: RenderInputs): string =>
  digestOf({
    t: inputs.templates
      .map(({ componentId, templateHash }): [string, string] => [componentId, templateHash])
      .sort(byName),
    s: inputs.scales.toSorted((a, b) => a - b),
    f: Object.fromEntries(Object.entries(inputs.fields).sort(byName)),
    c: inputs.coverUrl ?? null,
    e: inputs.coverEtag ?? null,
    d: inputs.designHash ?? null,
    v: inputs.tokensVersion,
  })

interface PictureRequest {
  layers: readonly Layer[]
  canvasSize: Size
  displaySize: Size
  backgroundColor?: string
  resolverCtx: ResolverContext | undefined
  sourceProjectPath: string
}
export const renderPackTileImage = ({ layers, canvasSize, displaySize, ...look }: PictureRequest): Promise<Blob> =>
  getThumbnailGenerator().renderDisplayResBlob(layers, canvasSize, displaySize, { ...look, fullResolution: true })

function packHref(slug: string, pages: readonly { route: string }[]): string {
  const own = pages.find(({ route }) => route.split('/').includes(slug))
  return own
    ? addressOfKey(siteBase(), pageKeyOf(own.route))
    : `${contentSiteBase()}/downloads/${encodeURIComponent(slug)}/`
}

export function rowInstanceForPack(
  row: SiteCatalogRow,
  pages: readonly { route: string }[],
  layers?: TileBundle,
): RowInstance {
  const { slug, title, designer, summary, tags, coverUrl, contentHints } = row
  const query = `?slug=${encodeURIComponent(slug)}`
  const isOnlyClips = contentHints.length > 0 && contentHints.every((hint) => hint === 'motions')
  return {
    slug,
    title,
    ...(designer && { subtitle: designer }),
    ...(summary && { summary }),
    ...(tags.length > 0 && { tags }),
    ...(coverUrl && { cover: { '1x': coverUrl } }),
    ...(layers && { layers }),
    caption: title,
    href: packHref(slug, pages),
    deepLink: `zavivuvido://open${query}`,
    ...(!isOnlyClips && { webEditorLink: `${webEditorBase()}/open${query}` }),
  }
}

export interface PackWork {
  row: SiteCatalogRow
  key: string
  featured: FeaturedDesign | null
  /** What an earlier publish made of it, where that still holds. */
  unchanged: PublishedPack | null
}

const textOf = ({ slug, title, designer, tags }: SiteCatalogRow, { plan }: PublishRun) => ({
  title,
  ...(designer && { designer }),
  tags,
  href: packHref(slug, plan.pages),
})

async function etagOf(address: string | undefined): Promise<string | null> {
  const response = address ? await fetch(address, { method: 'HEAD', cache: 'no-cache' }).catch(() => null) : null
  return response?.headers.get('etag') ?? null
}

/** `previous`: null when everything is to be drawn anew. */
export async function examinePack(
  run: PublishRun,
  row: SiteCatalogRow,
  previous: SiteManifest | null,
  tokensVersion: string,
): Promise<PackWork> {
  const { slug, title, designer, summary, tags, coverUrl } = row
  const { templates } = run.plan
  const [featured, coverEtag] = await Promise.all([
    createFeaturedDesignSource().fetchFeaturedDesign(row),
    etagOf(coverUrl),
  ])
  // The components' colours may follow swatches, which their own hash doesn't see.
  const fields = {
    title,
    designer,
    summary,
    tags,
    swatches: digestOf(run.tileOptions.resolverCtx?.projectSwatches ?? {}),
  }
  const key = packRenderKey({
    templates,
    scales,
    fields,
    coverUrl,
    coverEtag,
    designHash: featured?.contentHash,
    tokensVersion,
  })
  const entry = previous && Object.hasOwn(previous.packs, slug) ? previous.packs[slug] : undefined
  if (entry?.key !== key || (entry.layers && !(await run.files.readBundle(entry.layers))))
    return { row, key, featured, unchanged: null }
  const tiles = templates.map(({ componentId }) => ({
    componentId,
    urls: entry[componentKeyOf(componentId)] as PictureKeys,
  }))
  return {
    row,
    key,
    featured,
    unchanged: { slug, key, text: textOf(row, run), layers: entry.layers, design: entry.design, tiles },
  }
}

/** Drawn once, at the largest scale: without a graphics card a drawing takes most of a publish's time. */
async function renderPictures(run: PublishRun, template: SiteTemplate, row: SiteCatalogRow): Promise<PictureKeys> {
  const { design } = await fillComponent(run, template, row)
  const { width, height } = template.format
  const sizeAt = (scale: number) => ({
    width: Math.round(width * displayShare * scale),
    height: Math.round(height * displayShare * scale),
  })
  const largest = await renderPackTileImage({
    layers: design.variants[template.variantKey]!.layers,
    canvasSize: { width, height },
    displaySize: sizeAt(Math.max(...scales)),
    backgroundColor: siteBackground,
    resolverCtx: run.tileOptions.resolverCtx,
    sourceProjectPath: run.site.projectPath,
  })
  const keys: Record<string, string> = {}
  for (const scale of scales) {
    const isLargest = scale === Math.max(...scales)
    const picture = isLargest
      ? largest
      : await resizeImageToBlob(largest, { ...sizeAt(scale), fit: 'fill', format: 'webp', quality: 0.9 })
    const bytes = new Uint8Array(await picture.arrayBuffer())
    const key = `packs/${row.slug}/${componentKeyOf(template.componentId)}.${await hashData(bytes)}.${scale}x.webp`
    run.files.add('picture', key, bytes)
    keys[`${scale}x`] = key
  }
  return keys as unknown as PictureKeys
}

/** Its pictures in every component, and the tiles that show it: its own design, else the card. */
export async function renderPack(run: PublishRun, { row, key, featured }: PackWork): Promise<PublishedPack> {
  const pack: PublishedPack = { slug: row.slug, key, text: textOf(row, run), tiles: [] }
  for (const template of run.plan.templates)
    pack.tiles.push({ componentId: template.componentId, urls: await renderPictures(run, template, row) })
  const options = { folder: `packs/${row.slug}`, maxSide: cardMaxSide, liveText: false }
  const card = run.site.templates.get(siteComponents.card.id)
  if (featured) {
    const { slide, formats, projectSwatches } = featured
    const resolverCtx = { projectSwatches }
    pack.layers = pack.design = (
      await exportSiteBundle(run, { design: slide, formats }, { ...options, resolverCtx })
    ).key
  } else if (card) pack.layers = (await exportSiteBundle(run, await fillComponent(run, card, row), options)).key
  return pack
}
