import {
  exportLayeredTile,
  type TileDesign,
  type TileExportFormat,
  type TileExportOptions,
} from '../../exports/tiles/index.ts'
import type { Layer } from '../../layers/layer.ts'
import { remapLayerIds } from '../../model/layerIds.ts'
import { sha256Hex } from '../../model/digest.ts'
import { errorText } from '../../services/app/errorText.ts'
import { addressOfKey, siteBase } from '../../services/site/siteManifest.ts'
import { placeTileBundle, type TileBundle } from '../../services/site/tileBundle.ts'
import { takesPackWords } from '../../services/site/tileHtml.ts'
import { pourSiteComponentPreview, withCover, type SiteCatalogRow } from '../components/componentPreview.ts'
import type { SlideAddress } from '../sitePage.ts'
import { componentKeyOf } from './manifestKeys.ts'
import type { PublishPlan } from './publishPlan.ts'
import type { SiteFiles } from './siteFiles.ts'
import {
  designSectionFormats,
  siteVariantKey,
  slideKeyOf,
  type SiteTemplate,
  type SiteTemplates,
} from './siteTemplates.ts'

export const digestOf = (value: unknown): string =>
  sha256Hex(new TextEncoder().encode(typeof value === 'string' ? value : JSON.stringify(value))).slice(0, 16)

export interface SiteBundle {
  key: string
  /** With the addresses that its pictures will have. */
  bundle: TileBundle
}
/** What the steps of one publish share. */
export interface PublishRun {
  site: SiteTemplates
  plan: PublishPlan
  files: SiteFiles
  tileOptions: TileExportOptions
  exported: Map<string, Promise<SiteBundle | null>>
}
export interface SiteDesign {
  design: TileDesign
  formats: TileExportFormat[]
}

export const onSite = (key: string, bundle: TileBundle): SiteBundle => ({
  key,
  bundle: placeTileBundle(bundle, addressOfKey(siteBase(), key)),
})

/** Without a file name it is named by its content, so that it may be kept for ever. */
export async function exportSiteBundle(
  run: PublishRun,
  { design, formats }: SiteDesign,
  { folder, fileName, ...options }: { folder: string; fileName?: string } & Partial<TileExportOptions>,
): Promise<SiteBundle> {
  const { layers, assets } = await exportLayeredTile(design, formats, { ...run.tileOptions, ...options })
  const key = `layers/${folder}/${fileName ?? `${digestOf(layers)}.json`}`
  for (const { path, bytes } of assets) run.files.add('picture', `layers/${folder}/${path}`, bytes)
  run.files.addBundle(key, layers)
  return onSite(key, layers)
}

/** Pouring gives new ids. With the designer's own, a piece is the same tile in every format and every publish. */
const asNamedIn = (template: readonly Layer[], poured: Layer[]): Layer[] =>
  template.length === poured.length
    ? remapLayerIds(poured, new Map(poured.map(({ id }, at) => [id, template[at]!.id])))
    : poured

/** The component with one pack's words and cover, in each format that its designer made. */
export async function fillComponent(
  { site }: PublishRun,
  template: SiteTemplate,
  row: SiteCatalogRow,
): Promise<SiteDesign> {
  const { componentId, authoredVariants, templateHash } = template
  const others = site.files.find(({ id }) => id === template.fileId)?.file.availableFormats ?? []
  const formats = [template.format, ...others.filter(({ id }) => authoredVariants[id])]
  const variants: TileDesign['variants'] = {}
  for (const format of formats) {
    const templateLayers = authoredVariants[format.id] ?? template.layers
    const { slides } = await pourSiteComponentPreview({ componentId, templateLayers, format, row })
    variants[siteVariantKey(format.id)] = {
      layers: withCover(asNamedIn(templateLayers, slides[0]!.layers), row.coverUrl),
    }
  }
  const sizes = formats.map(({ id, width, height }) => ({ id, width, height, variantKey: siteVariantKey(id) }))
  return { design: { id: templateHash, variants }, formats: sizes }
}

function once(
  run: PublishRun,
  name: string,
  work: () => Promise<SiteBundle | null>,
  noteOf: (message: string) => string,
) {
  const noted = (error: unknown) => (run.plan.notes.push(noteOf(errorText(error))), null)
  if (!run.exported.has(name)) run.exported.set(name, work().catch(noted))
  return run.exported.get(name)!
}

/** One card for all packs: a page puts each pack's words and cover into it. */
export function exportComponentBundle(run: PublishRun, template: SiteTemplate, row: SiteCatalogRow) {
  const { componentId, templateHash } = template
  const place = { folder: componentKeyOf(componentId), fileName: `component.${templateHash.slice(0, 8)}.json` }
  return once(
    run,
    componentId,
    async () =>
      exportSiteBundle(run, await fillComponent(run, template, row), {
        ...place,
        isReplaced: ({ role }) => takesPackWords(role),
      }),
    (message) =>
      `Couldn't export the ${componentId} component for the site's rows (${message}) — the row published as its picture.`,
  )
}

export function exportDesignSectionBundle(run: PublishRun, address: SlideAddress) {
  const slideKey = slideKeyOf(address)
  const id = digestOf(slideKey)
  const work = async () => {
    const { slide, formats = [] } = designSectionFormats(run.site.files, address) ?? {}
    if (!slide || !formats.length) return null
    const [firstKey, first] = Object.entries(slide.variants)[0]!
    const variants = {
      ...slide.variants,
      [firstKey]: { ...first, layers: run.plan.layerOverrides.get(slideKey) ?? first.layers },
    }
    const fileName = `${slide.id.replace(/[^\w-]+/g, '-')}.${id.slice(0, 8)}.json`
    return exportSiteBundle(run, { design: { id, variants }, formats }, { folder: 'design', fileName })
  }
  return once(run, slideKey, work, (message) => `Couldn't export a page section's design (${message}).`)
}
