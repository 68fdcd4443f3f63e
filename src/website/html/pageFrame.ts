import type { SiteThemeTokens } from '../../services/brands/siteThemeTokens.ts'
import type { TileBundle } from '../../services/site/tileBundle.ts'
import { renderTileHtml } from '../../services/site/tileHtml.ts'
import { tileStylesheet } from '../../services/site/tileLook.ts'
import { escapeHtml, htmlElement } from '../../text/html.ts'
import { navItemBox, type NavLink } from './navPlaces.ts'
import siteStylesheet from './site.css?raw'
import visitorScript from './visitorScript.ts?script=HeskSite'

/** What all pages of a site have in common. */
export interface SiteSurroundings {
  theme: SiteThemeTokens
  rendererJs: string
  brand?: string
  homeHref: string
  findHref: string
  signInHref: string
  nav?: { component: TileBundle; links: NavLink[] } | undefined
}
interface PageParts {
  title: string
  /** HTML, as `bodyHtml`. */
  head?: string
  styles?: string
  tileWidth: number
  activeFormat?: string
  bodyHtml: string
  scriptBody: string
}

export const defaultBrand = 'Vantry'

/** A value for a page's script: nothing in it can end the element, and "__proto__" stays a key. */
export const scriptValue = (value: unknown): string =>
  `JSON.parse(${JSON.stringify(JSON.stringify(value)).replaceAll('<', '\\u003c')})`

/** A brand's values are typed by people: none may end its rule or the element. */
const declarations = (properties: Record<string, string>) =>
  Object.entries(properties)
    .map(([name, value]) => `${name}:${value}`.replace(/[<>{};\\]|\/\*/g, ''))
    .join(';')

function themeStyles({ properties, dark }: SiteThemeTokens, tileWidth: number): string {
  const atNight = dark ? `@media (prefers-color-scheme:dark){:root{${declarations(dark)}}}` : ''
  return `:root{${declarations({ ...properties, '--tile-w': `${tileWidth}px` })}}${atNight}`
}

function navHtml({ component, links }: NonNullable<SiteSurroundings['nav']>): string {
  const format = component.formats[0]!
  const anchors = links.map(({ id, label, href }) => {
    const place = navItemBox(component, format, id)
    const style = Object.entries(place ?? {}).map(([side, length]) => `${side}:${Math.round(length)}px`)
    return htmlElement('a', { href, 'data-item': id, 'aria-label': label, title: label, style: style.join(';') }, '')
  })
  const unpainted = { ...component, formats: [{ ...format, background: '' }] }
  const tiles = htmlElement('div', { 'aria-hidden': 'true' }, renderTileHtml(unpainted, { width: format.w }))
  return htmlElement('nav', { 'data-nav': '', 'aria-label': 'Site' }, tiles + anchors.join(''))
}

function topBar({ homeHref, findHref, signInHref }: SiteSurroundings, brand: string): string {
  const words = brand.split(/\s+/).map(escapeHtml)
  const name = [...words.slice(0, -1), `<span>${words.at(-1)}</span>`].join(' ')
  const parts = [
    htmlElement('a', { class: 'brand', href: homeHref }, name),
    '<div class="topbar-spacer"></div>',
    htmlElement('a', { class: 'pill', href: findHref }, 'Find'),
    htmlElement('a', { class: 'pill', href: signInHref }, 'Sign in'),
  ]
  return htmlElement('header', { class: 'topbar' }, parts.join(''))
}

/** One document that needs nothing but its pictures. */
export function frameHtml(page: PageParts, site: SiteSurroundings): string {
  const { theme, nav, rendererJs } = site
  const brand = site.brand?.trim() || defaultBrand
  const navWidth = nav && `--nav-w:${nav.component.formats[0]!.w}px`
  const script = [rendererJs, visitorScript, page.scriptBody, `document.body.dataset.ready = '1'`].join('\n;')
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeHtml(page.title)}</title>
<link rel="icon" href="data:,">
${page.head ?? ''}${theme.fontLinks.map(({ rel, href }) => htmlElement('link', { rel, href })).join('')}
<style>${themeStyles(theme, page.tileWidth)}${siteStylesheet}${tileStylesheet}${page.styles ?? ''}</style>
</head>
${htmlElement('body', { 'data-active-format': page.activeFormat ?? '', style: navWidth })}
<a class="skip" href="#main">Skip to content</a>
${nav ? navHtml(nav) : ''}
${topBar(site, brand)}
<main class="rows" id="main">${page.bodyHtml}</main>
<footer class="footer">${escapeHtml(brand)}</footer>
<script type="module">${script}</script>
</body>
</html>
`
}
