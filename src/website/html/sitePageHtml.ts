import { normalizeRoleId } from '../../content/pour/roles.ts'
import { getCanvasFormat } from '../../model/canvasFormats.ts'
import type { RichTextNode } from '../../model/records.ts'
import { plainTextOf } from '../../services/document/documentScript.ts'
import { listTileSources, switchableFormats, type TileBundle } from '../../services/site/tileBundle.ts'
import { packTileOverrides, renderTileHtml, type PackTileData } from '../../services/site/tileHtml.ts'
import { escapeHtml, htmlElement } from '../../text/html.ts'
import { isSafeLink } from '../safeLinks.ts'
import { frameHtml, scriptValue, type SiteSurroundings } from './pageFrame.ts'
import { richTextToHtml } from './richText.ts'
import type { PageMount } from './visitorScript.ts'

export interface RowInstance extends PackTileData {
  slug?: string
  caption?: string
  /** The pack's own design, in place of the row's card. */
  layers?: TileBundle
  href?: string
  deepLink?: string
  webEditorLink?: string
}
interface RowSection {
  kind: 'repeaterRow'
  title?: string
  component?: TileBundle | undefined
  instances: RowInstance[]
}
export type ResolvedSection =
  | { kind: 'hero'; layers: TileBundle; scrim?: boolean }
  | RowSection
  | { kind: 'text'; content: RichTextNode; title?: string | undefined }
  | { kind: 'failed'; reason?: string }
export interface SitePageSpec {
  title: string
  sections: ResolvedSection[]
  defaultFormat?: string
  /** What people call the site's own formats, by id. */
  formatLabels?: ReadonlyMap<string, string>
  tileWidth?: number
  heroWidth?: number
  og?: { title?: string; description?: string; image?: string | undefined }
}

/** What the sections written so far leave for the next, and for the page's script. */
interface Writing {
  spec: SitePageSpec
  tileWidth: number
  format: string
  /** Until the first row has taken them. */
  formats: string[]
  hasHeading: boolean
  bundles: TileBundle[]
  mounts: PageMount[]
  srcResolver: (src: string) => string
}

export const showsTitle = ({ tiles }: TileBundle): boolean =>
  tiles.some(({ kind, role }) => kind === 'text' && normalizeRoleId(role) === 'heading')

function tileBox(page: Writing, bundle: TileBundle, width: number, mount: Omit<PageMount, 'b'>): string {
  if (!page.bundles.includes(bundle)) page.bundles.push(bundle)
  page.mounts.push({ b: page.bundles.indexOf(bundle), ...mount })
  return renderTileHtml(bundle, { format: page.format, width, overrides: mount.o, srcResolver: page.srcResolver })
}

function heroHtml(page: Writing, bundle: TileBundle, hasScrim: boolean): string {
  const look = { class: showsTitle(bundle) ? 'sr-only' : 'hero-heading' }
  const heading = page.hasHeading ? '' : htmlElement('h1', look, escapeHtml(page.spec.title))
  page.hasHeading = true
  const scrim = hasScrim ? '<div class="hero-scrim"></div>' : ''
  return `<section class="hero">${tileBox(page, bundle, page.spec.heroWidth ?? 1100, { w: 0 })}${scrim}${heading}</section>`
}

function cardHtml(page: Writing, instance: RowInstance, component: TileBundle | undefined): string {
  const { layers, slug, href, deepLink, webEditorLink, tags = [], caption = instance.title } = instance
  const bundle = layers ?? component
  if (!bundle) return ''
  const width = page.tileWidth
  const tiles = tileBox(page, bundle, width, { w: width, o: layers ? undefined : packTileOverrides(bundle, instance) })
  const appLink = (address: string, words: string) => htmlElement('a', { class: 'tile-applink', href: address }, words)
  const parts = [
    isSafeLink(href)
      ? htmlElement('a', { class: 'tile-link', href, 'aria-label': caption }, tiles)
      : htmlElement('div', { class: 'tile-link' }, tiles),
    caption && htmlElement('div', { class: 'tile-caption' }, escapeHtml(caption)),
    tags.length && htmlElement('div', { class: 'tile-sub' }, escapeHtml(tags.join(' · '))),
    deepLink?.startsWith('zavivuvido://') && appLink(deepLink, 'Open in Hesk Editor'),
    isSafeLink(webEditorLink) && appLink(webEditorLink, 'Open in web editor'),
  ]
  return htmlElement(
    'div',
    { class: 'tile-card', 'data-slug': slug, style: `width:${width}px` },
    parts.filter(Boolean).join(''),
  )
}

/** A pack's own format is told by its size: what it is called there, its published design doesn't say. */
function formatLabel({ formatLabels, sections }: SitePageSpec, id: string): string {
  const known = getCanvasFormat(id)?.label ?? formatLabels?.get(id)
  const found = sections.flatMap(bundlesOf).flatMap(({ formats }) => formats.find((format) => format.id === id) ?? [])
  return known ?? (found[0] ? `${found[0].w} × ${found[0].h}` : id)
}

function formatBar({ spec, formats, format }: Writing): string {
  const pills = formats.map((id) => {
    const attributes = { class: 'pill', type: 'button', 'data-format': id, 'aria-pressed': String(id === format) }
    return htmlElement('button', attributes, escapeHtml(formatLabel(spec, id)))
  })
  return pills.length ? `<div class="pill-bar" role="group" aria-label="Format">${pills.join('')}</div>` : ''
}

function rowHtml(page: Writing, { title, component, instances }: RowSection, index: number): string {
  const heading = htmlElement(
    page.hasHeading ? 'h2' : 'h1',
    { class: 'row-title' },
    escapeHtml(title || page.spec.title),
  )
  const header = `<div class="row-header">${heading}${formatBar(page)}</div>`
  Object.assign(page, { hasHeading: true, formats: [] })
  const cards = instances.map((instance) => cardHtml(page, instance, component))
  return `<section class="row" id="row-${index}">${header}<div class="row-scroll">${cards.join('')}</div></section>`
}

function sectionHtml(page: Writing, section: ResolvedSection, index: number): string {
  if (section.kind === 'hero') return heroHtml(page, section.layers, section.scrim !== false)
  if (section.kind === 'repeaterRow') return rowHtml(page, section, index)
  if (section.kind !== 'text')
    return `<!-- section ${index + 1} skipped: ${escapeHtml(section.reason ?? 'unrecognized section').replace(/-{2,}/g, '-')} -->`
  const words = richTextToHtml(section.content)
  const heading = section.title ? `<h2>${escapeHtml(section.title)}</h2>` : ''
  if (!words) return `<!-- section ${index + 1} (text): empty -->`
  return `<section class="text-section"><div class="prose">${heading}${words}</div></section>`
}

function socialHead({ title, sections, og = {} }: SitePageSpec): string {
  const text = sections.find((section) => section.kind === 'text')
  const { description = text && plainTextOf(text.content).replace(/\s+/g, ' ').trim().slice(0, 200), image } = og
  const meta = (key: 'name' | 'property', name: string, content: string | undefined) =>
    content ? htmlElement('meta', { [key]: name, content }) : ''
  return [
    meta('name', 'description', description),
    meta('property', 'og:type', 'website'),
    meta('property', 'og:title', og.title ?? title),
    meta('property', 'og:description', description),
    meta('property', 'og:image', image),
    meta('name', 'twitter:card', image ? 'summary_large_image' : 'summary'),
  ].join('')
}

function bundlesOf(section: ResolvedSection): TileBundle[] {
  if (section.kind === 'hero') return [section.layers]
  return section.kind === 'repeaterRow'
    ? section.instances.flatMap(({ layers }) => layers ?? section.component ?? [])
    : []
}

/** A page that reads whole without its script, which then makes the tiles follow the format and the window. */
export function buildSitePageHtml(
  spec: SitePageSpec,
  site: SiteSurroundings,
  srcResolver = (src: string) => src,
): string {
  const formats = [...new Set(spec.sections.flatMap(bundlesOf).flatMap(switchableFormats))]
  const { tileWidth = 240, defaultFormat: format = formats[0] ?? '' } = spec
  const page: Writing = { spec, tileWidth, format, formats, hasHeading: false, bundles: [], mounts: [], srcResolver }
  const bodyHtml = spec.sections.map((section, index) => sectionHtml(page, section, index)).join('\n')
  if (site.nav) page.mounts.unshift({ b: page.bundles.push(site.nav.component) - 1, w: 0 })
  const moved = page.bundles.flatMap(listTileSources).filter((src) => srcResolver(src) !== src)
  const scriptBody = `const PAGE_BUNDLES = ${scriptValue(page.bundles)}
const PAGE_MOUNTS = ${scriptValue(page.mounts)}
const PAGE_FORMAT = ${scriptValue(format)}
const SRC_TABLE = ${scriptValue(Object.fromEntries(moved.map((src) => [src, srcResolver(src)])))}
const resolveSrc = (src) => (Object.hasOwn(SRC_TABLE, src) ? SRC_TABLE[src] : src)
HeskSite.bootPage(PAGE_BUNDLES, PAGE_MOUNTS, PAGE_FORMAT, resolveSrc)`
  return frameHtml(
    { title: spec.title, head: socialHead(spec), tileWidth, activeFormat: format, bodyHtml, scriptBody },
    site,
  )
}
