import { createFill } from '../fills/createFill.ts'
import type { Layer } from '../layers/layer.ts'
import type { Size } from '../layers/mask.ts'
import { collectSubtree } from '../layers/repeater.ts'
import { computeTemplateHash } from '../layers/signatures.ts'
import { baseLayer } from '../content/layouts/defaultLayers.ts'
import { plainTextOf } from '../services/document/documentScript.ts'
import { oklchOf } from '../services/brands/oklch.ts'
import { isRecord } from '../model/equality.ts'
import { remapLayerIds } from '../model/layerIds.ts'
import type { RichTextNode } from '../model/records.ts'

export interface SlideAddress {
  fileId: string
  slideId: string
  formatId?: string
}
interface Headed {
  title?: string
  subtitle?: string
}
export type SiteSection =
  | { kind: 'design'; ref: SlideAddress }
  | ({ kind: 'repeater'; ref: SlideAddress & { layerId: string } } & Headed)
  | ({ kind: 'text'; content: RichTextNode } & Headed)
  | { kind: 'unknown'; raw: unknown }
/** A design file that is a page of the website: its sections from top to bottom. */
export interface SitePage {
  route: string
  sections: SiteSection[]
  assembledHeight?: number
  assembledKey?: string
}
export interface SectionSource {
  layers: readonly Layer[]
  canvasSize: Size
}
export type SectionResolver = (address: SlideAddress) => SectionSource | undefined
export type SiteSectionStatus = Pick<SiteSection, 'kind'> &
  ({ ok: true; height: number; title?: string } | { ok: false; reason: string })
export interface AssembledSitePage extends Size {
  layers: Layer[]
  sections: SiteSectionStatus[]
}

const isText = (value: unknown): value is string => typeof value === 'string'

function parseSiteSection(raw: unknown): SiteSection {
  const unknown = { kind: 'unknown', raw } as const
  if (!isRecord(raw)) return unknown
  const { kind, ref, content, title, subtitle } = raw
  const headed = { ...(isText(title) && { title }), ...(isText(subtitle) && { subtitle }) }
  if (kind === 'text' && isRecord(content)) return { kind, content: { type: 'doc', ...content }, ...headed }
  if (!isRecord(ref)) return unknown
  const { fileId, slideId, formatId, layerId } = ref
  if (!isText(fileId) || !isText(slideId)) return unknown
  if (kind === 'design') return { kind, ref: { fileId, slideId, ...(isText(formatId) && { formatId }) } }
  return kind === 'repeater' && isText(layerId) ? { kind, ref: { fileId, slideId, layerId }, ...headed } : unknown
}

/** Null for a file that is no page. */
export function readSitePage({ page }: { page?: unknown }): SitePage | null {
  if (!isRecord(page) || !isText(page.route)) return null
  const { route, sections, assembledHeight, assembledKey } = page
  return {
    route,
    sections: Array.isArray(sections) ? sections.map(parseSiteSection) : [],
    ...(typeof assembledHeight === 'number' && { assembledHeight }),
    ...(isText(assembledKey) && { assembledKey }),
  }
}

export const paragraphsOf = (text: string): RichTextNode => ({
  type: 'doc',
  content: text.split('\n').map((line) => ({ type: 'paragraph', content: line ? [{ type: 'text', text: line }] : [] })),
})

const textSection = { fontSize: 32, lineHeight: 1.5, letterWidth: 0.55 }

function buildTextSectionLayer(content: RichTextNode, { width, y, number, textColor }: Place): Layer {
  const { fontSize, lineHeight, letterWidth } = textSection
  const words = plainTextOf(content)
  const lettersPerLine = width / (fontSize * letterWidth)
  const lines = words.split('\n').reduce((sum, { length }) => sum + Math.max(1, Math.ceil(length / lettersPerLine)), 0)
  const height = (lines + 1) * fontSize * lineHeight
  const id = `s${number}_text`
  const fills = [createFill('color', { id: `${id}_fill`, color: textColor })]
  const font = { fontFamily: 'Inter', fontWeight: 'normal', fontStyle: 'normal', fontSize }
  return {
    ...baseLayer('text', { name: 'Text Section', x: 0, y, width, height, zIndex: 0 }),
    id,
    text: { content: words, ...font, align: 'left', letterSpacing: 0, lineHeight, fills },
  }
}

/** What lies in a frame counts from the frame's corner, and moves with it by itself. */
function placeLayers(layers: readonly Layer[], number: number, dx: number, dy: number): Layer[] {
  const byId = new Map(layers.map((layer) => [layer.id, layer]))
  const frames = layers.filter(({ type }) => type === 'frame')
  const framed = new Set(frames.flatMap(({ id }) => collectSubtree(id, layers).slice(1)))
  const moved = layers.map((layer) => {
    const { parentId, ...loose } = layer
    const kept = parentId && byId.has(parentId) ? layer : loose
    return framed.has(layer) ? layer : { ...kept, x: layer.x + dx, y: layer.y + dy }
  })
  return remapLayerIds(moved, new Map(layers.map(({ id }) => [id, `s${number}_${id}`])))
}

interface Place {
  number: number
  y: number
  width: number
  textColor: string
}
/** Or the reason why it can't be built. */
function buildSection(section: SiteSection, place: Place, resolve: SectionResolver) {
  const { number, y } = place
  if (section.kind === 'unknown') return 'Unrecognized section kind'
  if (section.kind === 'text') {
    const layer = buildTextSectionLayer(section.content, place)
    return { layers: [layer], height: layer.height }
  }
  const source = resolve(section.ref)
  if (!source) return `The slide that section ${number + 1} shows was not found`
  if (section.kind === 'design')
    return { layers: placeLayers(source.layers, number, 0, y), height: source.canvasSize.height }
  const { layerId, slideId } = section.ref
  const row = collectSubtree(layerId, source.layers)
  const [frame] = row
  if (!frame) return `Frame layer "${layerId}" not found on slide "${slideId}"`
  return { layers: placeLayers(row, number, -frame.x, y - frame.y), height: frame.height }
}

/** Stacks a page's sections into one tall list of layers. One that fails leaves no gap. */
export function assembleSitePageLayers(
  file: { page?: unknown; defaultSize: Size; backgroundColor?: string | undefined },
  resolve: SectionResolver,
): AssembledSitePage {
  const page: AssembledSitePage = { layers: [], width: file.defaultSize.width, height: 0, sections: [] }
  const textColor = oklchOf(file.backgroundColor ?? '#ffffff').l < 0.6 ? '#eeeeee' : '#111111'
  for (const [number, section] of (readSitePage(file)?.sections ?? []).entries()) {
    const { kind } = section
    const built = buildSection(section, { number, y: page.height, width: page.width, textColor }, resolve)
    if (isText(built)) {
      page.sections.push({ kind, ok: false, reason: built })
      continue
    }
    page.sections.push({ kind, ok: true, height: built.height, ...('title' in section && { title: section.title }) })
    page.layers.push(...built.layers.toSorted((a, b) => a.zIndex - b.zIndex))
    page.height += built.height
  }
  return { ...page, layers: page.layers.map((layer, zIndex) => ({ ...layer, zIndex })) }
}

/** Another one whenever a design that the page shows has changed. */
export const assembledPageKey = ({ layers, width, height }: AssembledSitePage): string =>
  computeTemplateHash({ layers, canvasSize: { width, height } })
