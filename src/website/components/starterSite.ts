import type { Swatch } from '../../fills/swatchRef.ts'
import { createSwatch } from '../../fills/swatches.ts'
import { captureComponent, componentOf } from '../../layers/components.ts'
import type { Layer } from '../../layers/layer.ts'
import { bakeRepeater, computeRepeaterCellSize } from '../../layers/repeater.ts'
import { computeComponentTemplateHash } from '../../layers/signatures.ts'
import type { CanvasFormat } from '../../model/canvasFormats.ts'
import type { HeskFile } from '../../model/records.ts'
import { assembledPageKey, assembleSitePageLayers, paragraphsOf, type SiteSection } from '../sitePage.ts'
import { pourSiteComponentPreview, sitePouring, withCover, type SiteCatalogRow } from './componentPreview.ts'
import { createNavDesign } from './navDesign.ts'
import { createSiteDesign, siteBackground, siteFormat } from './siteDesigns.ts'
import { buildStarterComponentLayers, createRootFrame, siteComponents, type BrandPalette } from './starterComponents.ts'

const samplePack: SiteCatalogRow = {
  slug: 'morning-light',
  title: 'Morning Light',
  designer: 'Sample Studio',
  summary: 'Warm backgrounds and titles for a new season.',
  tags: ['designs', 'motions'],
  contentHints: ['designs', 'motions'],
}
const featuredRow = { name: 'Featured Row', width: 1920, gap: 24, columns: 4 }
const homeText = 'Designs, graphics and motion backgrounds for your church, with new packs every week.'

const addressOf = ({ id, slides }: HeskFile) => ({ fileId: id, slideId: slides[0]!.id })
const firstVariantOf = ({ slides }: HeskFile) => Object.values(slides[0]!.variants)[0]!

async function createComponentDesign(format: CanvasFormat, row: SiteCatalogRow, palette: BrandPalette) {
  const templateLayers = buildStarterComponentLayers(format, palette)
  const { slides } = await pourSiteComponentPreview({ componentId: format.id, templateLayers, format, row })
  // They are the component's own: no template lent them.
  const own = slides[0]!.layers.map(({ templateProvenance: _lent, ...layer }) => layer)
  return createSiteDesign(format.label, [{ format, layers: withCover(own, row.coverUrl) }], format.id)
}

function createCardSwatch(card: HeskFile): Swatch {
  const [frame, ...children] = firstVariantOf(card).layers
  const value = { version: 1, ...captureComponent(frame!, children) }
  return createSwatch({ kind: 'component', name: card.name, value }, { editable: true, replaceable: true }, {})
}

/** Without packs, or when the cards can't be made, the frame stays empty. */
async function createFeaturedRowDesign(cardSwatch: Swatch, rows: readonly SiteCatalogRow[]) {
  const { name, width, gap, columns } = featuredRow
  const component = componentOf(cardSwatch)!
  const format = siteFormat('featured-row', name, width, computeRepeaterCellSize(width, gap, columns, component).cellH)
  const repeater = { componentSwatchId: cardSwatch.id, source: { kind: 'catalog', query: 'featured' }, columns }
  const frame = createRootFrame(name, format, { clipChildren: false, layout: 'auto-grid', gap, repeater })
  const templateHash = computeComponentTemplateHash(component)
  const template = { component, siteComponentId: siteComponents.card.id, templateHash }
  // The frame is one card high: more would lie over the section below it.
  const entries = rows.slice(0, columns)
  const bake = await bakeRepeater(sitePouring, frame, template, entries, { columns, existingChildren: [] }).catch(
    (error: unknown) => console.warn('[siteComponents] the featured row stays empty:', error),
  )
  const layers: Layer[] = bake ? [bake.frame, ...bake.children] : [frame]
  return { file: createSiteDesign(name, [{ format, layers }]), frameId: frame.id, baked: Boolean(bake?.rowCount) }
}

function createHomePageDesign(hero: HeskFile, row: HeskFile, layerId: string): HeskFile {
  const sections: SiteSection[] = [
    { kind: 'design', ref: addressOf(hero) },
    { kind: 'repeater', ref: { ...addressOf(row), layerId }, title: 'Featured' },
    { kind: 'text', content: paragraphsOf(homeText) },
  ]
  const { defaultSize } = hero
  const page = { route: '/', sections }
  const assembled = assembleSitePageLayers({ page, defaultSize, backgroundColor: siteBackground }, ({ fileId }) =>
    firstVariantOf(fileId === hero.id ? hero : row),
  )
  const format = siteFormat('home', 'Home', defaultSize.width, defaultSize.height)
  return {
    ...createSiteDesign('Home', [{ format, layers: assembled.layers }]),
    page: { ...page, assembledHeight: assembled.height, assembledKey: assembledPageKey(assembled) },
  }
}

/** What a new Site Components project holds, in the order of its files. */
export async function buildStarterSite(rows: readonly SiteCatalogRow[], palette: BrandPalette) {
  const design = (format: CanvasFormat) => createComponentDesign(format, rows[0] ?? samplePack, palette)
  const card = await design(siteComponents.card)
  const wide = await design(siteComponents.wide)
  const hero = await design(siteComponents.hero)
  const cardSwatch = createCardSwatch(card)
  const row = await createFeaturedRowDesign(cardSwatch, rows)
  const home = createHomePageDesign(hero, row.file, row.frameId)
  const files = [card, wide, hero, createNavDesign(palette.accent), row.file, home]
  return { files, cardSwatch, featuredRowBaked: row.baked }
}
