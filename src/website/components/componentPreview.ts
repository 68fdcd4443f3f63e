import { roleOfLayer } from '../../content/pour/roles.ts'
import type { RoleSchema } from '../../content/pour/roleSchemas.ts'
import { createFill } from '../../fills/createFill.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import type { CardPouring, RepeaterEntry } from '../../layers/repeater.ts'
import { pourSlide, type PourResult } from '../../services/content/pourSlide.ts'
import type { CatalogPack } from '../../services/packs/catalogClient.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import { siteFormat } from './siteDesigns.ts'

/** A pack of the catalogue, as the website shows it. */
export interface SiteCatalogRow extends RepeaterEntry {
  title: string
  designer?: string
  summary?: string
  tags: string[]
  updatedAt?: string
  contentHints: string[]
}
export function toSiteCatalogRow(pack: CatalogPack & { designer?: unknown }): SiteCatalogRow {
  const { slug, name, designer, description, thumbnailUrl, updatedAt, contentHints } = pack
  return {
    slug,
    title: name,
    tags: contentHints,
    contentHints,
    ...(typeof designer === 'string' && { designer }),
    ...(description && { summary: description }),
    ...(thumbnailUrl && { coverUrl: thumbnailUrl }),
    ...(updatedAt && { updatedAt }),
  }
}

const fieldsOf = ({ title, designer, summary, tags = [] }: Partial<SiteCatalogRow>) => ({
  heading: title,
  subheading: designer && `By ${designer}`,
  body: summary,
  caption: tags.join(' · '),
})

/** Only the boxes that the designer gave the component: a field without one would get a box of its own. */
function schemaOf(slideRole: string, layers: readonly Layer[]): RoleSchema {
  const slots = Object.keys(fieldsOf({})).filter((slot) => layers.some((layer) => roleOfLayer(layer) === slot))
  const fields = slots.map((slot) => ({ key: slot, slot, label: slot }))
  return { slideRole, primarySlot: 'heading', primaryField: 'heading', streaming: false, fields }
}

/** A component holds the cover of the pack that it was made with, which a pack without one must not show. */
function withoutCover(layer: Layer): Layer {
  const fills = roleOfLayer(layer) === 'media' && layer.shape?.fills?.filter(({ type }) => type !== 'image')
  return fills ? { ...layer, shape: { ...layer.shape!, fills } } : layer
}

interface PreviewRequest {
  componentId: string
  templateLayers: Layer[]
  format: Size & { id: string; label: string }
  row: RepeaterEntry
}
/** A component of the website with the words of one pack. */
export function pourSiteComponentPreview(request: PreviewRequest): Promise<PourResult> {
  const { componentId: role, templateLayers, row } = request
  const layers = row.coverUrl ? templateLayers : templateLayers.map(withoutCover)
  const { id, label, width, height } = request.format
  const canvasSize = { width, height }
  const schema = schemaOf(role, layers)
  const fields = Object.entries(fieldsOf(row)).filter(([key]) => schema.fields.some(({ slot }) => slot === key))
  const place = { languageCode: 'en', formatId: id, snapshotId: 'main', snapshotName: 'Main', createdAt: 0 }
  const variants = { [getVariantKey('en', id, 'main')]: { ...place, canvasSize, layers } }
  const names = { id: 'site-preview-template', name: role, designRole: role }
  const slide = { ...names, order: 0, createdAt: 0, primaryLanguage: 'en', primaryFormatId: id, variants, layers }
  return pourSlide({
    role,
    schema,
    fields: Object.fromEntries(fields),
    clearUnfilled: 'targeted',
    target: { canvasSize, formats: [siteFormat(id, label, width, height)] },
    brandTemplates: [{ designRole: role, slide }],
  })
}

/** A shape without a picture gets one on top of its fills. Layers that can show none stay as they are. */
function setLayerImageSource(layer: Layer, source: { src: string; fit: string }): Layer {
  if (layer.type === 'image' && layer.image) return { ...layer, image: source }
  const { shape } = layer
  if (layer.type !== 'shape' || !shape?.fills) return layer
  const at = shape.fills.findIndex(({ type }) => type === 'image')
  const fills =
    at < 0
      ? [...shape.fills, createFill('image', { image: source })]
      : shape.fills.with(at, { ...shape.fills[at]!, image: source })
  return { ...layer, shape: { ...shape, fills } }
}
export const withCover = (layers: readonly Layer[], src: string | undefined): Layer[] =>
  layers.map((layer) =>
    src && roleOfLayer(layer) === 'media' ? setLayerImageSource(layer, { src, fit: 'cover' }) : layer,
  )

export const sitePouring: CardPouring = {
  pour: pourSiteComponentPreview,
  applyCoverOverride: ({ variants }, { src }) => ({
    variants: Object.fromEntries(
      Object.entries(variants).map(([key, { layers = [] }]) => [key, { layers: withCover(layers, src) }]),
    ),
  }),
}
