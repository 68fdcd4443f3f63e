import type { SiteManifest } from '../../services/site/siteManifest.ts'
import { escapeHtml, htmlElement } from '../../text/html.ts'
import { isSafeLink } from '../safeLinks.ts'
import { defaultBrand, frameHtml, scriptValue, type SiteSurroundings } from './pageFrame.ts'

const styles = `
#polish-search-input{width:100%;max-width:420px;margin-bottom:16px;padding:10px 16px;border:0;border-radius:var(--radius-pill);background:var(--card-bg);color:var(--text);font:inherit}
.empty-note{margin:0;color:var(--text-secondary)}
.row-scroll{flex-wrap:wrap}`

interface ShellPage {
  heading: string
  bodyHtml: string
  scriptBody?: string
}
/** One row under a heading, in the frame of the site. */
function buildShellPageHtml({ heading, bodyHtml, scriptBody = '' }: ShellPage, site: SiteSurroundings): string {
  const header = `<div class="row-header"><h1 class="row-title">${heading}</h1></div>`
  const nav = site.nav ? `\nconst NAV_BUNDLE = ${scriptValue(site.nav.component)}\nHeskSite.bootNav(NAV_BUNDLE)` : ''
  const row = `<section class="row" id="row-${heading.toLowerCase()}">${header}${bodyHtml}</section>`
  const title = `${heading} — ${defaultBrand}`
  return frameHtml({ title, styles, tileWidth: 200, bodyHtml: row, scriptBody: scriptBody + nav }, site)
}

const withManifest = ({ base, packs }: SiteManifest, boot: string) =>
  `const MANIFEST = ${scriptValue({ base, packs })}\nHeskSite.${boot}(MANIFEST)`

export function buildSearchPageHtml(site: SiteSurroundings, manifest: SiteManifest): string {
  const bodyHtml = `<input id="polish-search-input" type="search" placeholder="Search packs…" aria-label="Search packs" autofocus>
<p class="empty-note" id="polish-search-empty" hidden>Type at least 2 characters to search.</p>
<div class="row-scroll" id="polish-search-results"></div>`
  return buildShellPageHtml({ heading: 'Search', bodyHtml, scriptBody: withManifest(manifest, 'bootSearch') }, site)
}

export function buildFavouritesPageHtml(site: SiteSurroundings, manifest: SiteManifest): string {
  const bodyHtml = `<p class="empty-note" id="polish-fav-empty" hidden>No favourites yet — tap a pack's heart to save it here.</p>
<div class="row-scroll" id="polish-fav-results"></div>`
  return buildShellPageHtml(
    { heading: 'Favourites', bodyHtml, scriptBody: withManifest(manifest, 'bootFavourites') },
    site,
  )
}

export function buildAccountPageHtml(site: SiteSurroundings): string {
  const signIn = htmlElement('a', { class: 'pill', href: site.signInHref }, 'Sign in')
  const bodyHtml = `<div class="prose"><p>Your account and your downloads are managed on ${defaultBrand}.</p><p>${signIn}</p></div>`
  return buildShellPageHtml({ heading: 'Account', bodyHtml }, site)
}

export function buildRedirectPageHtml(url: string): string {
  const leads = isSafeLink(url)
  const refresh = htmlElement('meta', { 'http-equiv': 'refresh', content: `0; url=${url}` })
  const head = leads ? `${refresh}<script>location.replace(${scriptValue(url)})</script>` : ''
  const body = leads ? htmlElement('a', { href: url }, 'Continue to the site') : escapeHtml(url)
  return `<!doctype html>
<html lang="en"><head><meta charset="utf-8"><title>${defaultBrand}</title><link rel="icon" href="data:,">${head}</head>
<body>${body}</body></html>
`
}
