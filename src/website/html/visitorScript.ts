// Runs in the visitor's browser, as the script `HeskSite` of every page.
import type { SiteManifest, SitePackEntry } from '../../services/site/siteManifest.ts'
import {
  fetchTileBundle,
  placeTileBundle,
  type TileBundle,
  type TileOverrides,
} from '../../services/site/tileBundle.ts'
import type * as tileRenderer from '../../services/site/tileRenderer.ts'
import { isSafeLink } from '../safeLinks.ts'
import { navItemBox } from './navPlaces.ts'

declare const HeskTileRenderer: typeof tileRenderer

export interface PageMount {
  /** Its place among the page's bundles. */
  b: number
  /** 0: as wide as its place. */
  w: number
  o?: TileOverrides | undefined
}
type Catalogue = Pick<SiteManifest, 'base' | 'packs'>

const all = (selector: string, within: ParentNode = document) =>
  Array.from(within.querySelectorAll<HTMLElement>(selector))
const byId = (id: string) => document.getElementById(id)!
const make = (name: string, className: string, textContent = '') =>
  Object.assign(document.createElement(name), { className, textContent })

const favouritesKey = 'vantry-favourites'
function readFavourites(): string[] {
  try {
    const stored = JSON.parse(localStorage.getItem(favouritesKey) ?? '[]') as unknown[]
    return stored.filter((slug) => typeof slug === 'string')
  } catch {
    return []
  }
}

function addHeart(card: HTMLElement, slug: string): void {
  const heart = card.appendChild(make('button', 'tile-heart'))
  const show = () => {
    const isKept = readFavourites().includes(slug)
    heart.textContent = isKept ? '♥' : '♡'
    heart.setAttribute('aria-pressed', String(isKept))
    heart.setAttribute('aria-label', isKept ? 'Remove from Favourites' : 'Add to Favourites')
  }
  heart.addEventListener('click', () => {
    const others = readFavourites().filter((one) => one !== slug)
    localStorage.setItem(favouritesKey, JSON.stringify(readFavourites().includes(slug) ? others : [...others, slug]))
    dispatchEvent(new Event('favourites'))
  })
  // A pack may stand in several rows.
  addEventListener('favourites', show)
  show()
}

/** A phone's bar is spread over the window's width, but its pieces keep their size: shrunk, nobody could read them. */
function layOutNav(nav: HTMLElement, box: HTMLElement, bundle: TileBundle): void {
  const device = innerWidth < 700 ? 'phone' : innerWidth < 1100 ? 'tablet' : 'desktop'
  const format = bundle.formats.find(({ id }) => id.endsWith(device)) ?? bundle.formats[0]!
  const isBar = format.w > format.h
  const leftOf = (left: number, width: number) =>
    isBar ? `calc(${((left + width / 2) / format.w) * 100}% - ${width / 2}px)` : `${left}px`
  nav.dataset['nav'] = isBar ? 'bar' : ''
  document.body.style.setProperty('--nav-w', `${isBar ? 0 : format.w}px`)
  HeskTileRenderer.mountTile(box, bundle, { format: format.id, width: format.w, reducedMotion: true })
  box.style.backgroundColor = ''
  for (const element of isBar ? all('img', box) : []) {
    const entry = bundle.tiles.find(({ id }) => id === element.dataset['tile'])?.perFormat[format.id]
    if (!entry || entry.w > 0.5) continue
    Object.assign(element.style, {
      left: leftOf(entry.x * format.w, entry.w * format.w),
      width: `${entry.w * format.w}px`,
    })
  }
  for (const link of all('a', nav)) {
    const place = navItemBox(bundle, format, link.dataset['item']!)
    link.hidden = !place
    if (!place) continue
    const { left, top, width, height } = place
    Object.assign(link.style, {
      left: leftOf(left, width),
      top: `${top}px`,
      width: `${width}px`,
      height: `${height}px`,
    })
  }
}

export function bootNav(bundle: TileBundle): void {
  const [nav] = all('[data-nav]') as [HTMLElement]
  for (const link of all('a', nav) as HTMLAnchorElement[])
    if (link.pathname === location.pathname) link.setAttribute('aria-current', 'page')
  const layOut = () => layOutNav(nav, all('.dtile', nav)[0]!, bundle)
  addEventListener('resize', layOut)
  layOut()
}

export function bootPage(
  bundles: TileBundle[],
  mounts: PageMount[],
  format: string,
  srcResolver: (src: string) => string,
): void {
  const boxes = all('.dtile')
  boxes.forEach((box, index) => {
    const { b, w: width, o: overrides } = mounts[index]!
    if (box.closest('[data-nav]')) return bootNav(bundles[b]!)
    HeskTileRenderer.mountTile(box, bundles[b]!, { format, width, overrides, srcResolver })
    if (!width) addEventListener('resize', () => HeskTileRenderer.setTileWidth(box, 0))
  })
  for (const card of all('.tile-card[data-slug]')) addHeart(card, card.dataset['slug']!)
  const pills = all('.pill-bar .pill')
  for (const pill of pills)
    pill.addEventListener('click', () => {
      const chosen = pill.dataset['format']!
      document.body.dataset['activeFormat'] = chosen
      for (const other of pills) other.setAttribute('aria-pressed', String(other === pill))
      for (const box of all('main .dtile')) HeskTileRenderer.setTileFormat(box, chosen)
    })
}

export function polishMatch({ text }: SitePackEntry, query: string): boolean {
  const words = [text.title, text.designer, ...(text.tags ?? [])].join(' ').toLowerCase()
  return query
    .toLowerCase()
    .split(/\s+/)
    .every((word) => words.includes(word))
}

const cardWidth = 200
const loaded = new Map<string, Promise<TileBundle | null>>()

export function polishCard(slug: string, { text, layers }: SitePackEntry, { base }: Catalogue): HTMLElement {
  const card = make('div', 'tile-card')
  card.style.width = `${cardWidth}px`
  const link = card.appendChild(make('a', 'tile-link'))
  if (isSafeLink(text.href)) link.setAttribute('href', text.href)
  link.setAttribute('aria-label', text.title || slug)
  const box = link.appendChild(make('div', 'dtile-box'))
  card.append(make('div', 'tile-caption', text.title || slug))
  addHeart(card, slug)
  if (!layers) return card
  const address = `${base.replace(/\/$/, '')}/${layers}`
  if (!loaded.has(address)) loaded.set(address, fetchTileBundle(address))
  void loaded.get(address)!.then((bundle) => {
    if (bundle) HeskTileRenderer.mountTile(box, placeTileBundle(bundle, address), { width: cardWidth })
  })
  return card
}

export function bootSearch(manifest: Catalogue): void {
  const field = byId('polish-search-input') as HTMLInputElement
  const notice = byId('polish-search-empty')
  field.addEventListener('input', () => {
    const query = field.value.trim()
    const found = Object.entries(query.length < 2 ? {} : manifest.packs).filter(([, entry]) =>
      polishMatch(entry!, query),
    )
    byId('polish-search-results').replaceChildren(...found.map(([slug, entry]) => polishCard(slug, entry!, manifest)))
    notice.hidden = query.length >= 2
  })
}

export function bootFavourites(manifest: Catalogue): void {
  const slugs = readFavourites().filter((slug) => Object.hasOwn(manifest.packs, slug))
  byId('polish-fav-empty').hidden = slugs.length > 0
  byId('polish-fav-results').append(...slugs.map((slug) => polishCard(slug, manifest.packs[slug]!, manifest)))
}
