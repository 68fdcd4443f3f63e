// Also built as the script `HeskTileRenderer` of the website's pages: plain DOM, and nothing heavy may be imported.
import type { BundleTile, TileBundle, TileFormatEntry } from './tileBundle.ts'
import type { TileOptions } from './tileHtml.ts'
import { isLiveText, overrideOf, pixels, resolveTileFormat, tileCssProperties, tileMove } from './tileLook.ts'

interface MountOptions extends TileOptions {
  reducedMotion?: boolean
}
interface MountState extends MountOptions {
  bundle: TileBundle
  /** 0: as wide as the element is now. */
  width: number
  elements: Map<string, HTMLElement>
}
const mounts = new WeakMap<HTMLElement, MountState>()

const widthOf = (box: HTMLElement, { width }: MountState) => width || box.clientWidth || 300

function createTileElement(tile: BundleTile, isLive: boolean, words: string | undefined): HTMLElement {
  const element = isLive
    ? document.createElement('div')
    : Object.assign(document.createElement('img'), { alt: words ?? tile.name, loading: 'lazy', decoding: 'async' })
  element.className = 'dtile-layer'
  element.dataset['tile'] = tile.id
  return element
}

function showPicture(image: HTMLImageElement, tile: BundleTile, { src }: TileFormatEntry, state: MountState): void {
  const cover = overrideOf(state.overrides?.srcById, tile)
  const wanted = cover ?? (src && (state.srcResolver?.(src) ?? src))
  image.classList.toggle('dtile-cover', cover !== undefined)
  if (!wanted || wanted === image.dataset['src']) return
  image.dataset['src'] = wanted
  if (image.getAttribute('src') !== wanted) image.src = wanted
  const srcset = overrideOf(state.overrides?.srcsetById, tile)
  if (srcset) image.srcset = srcset
}

/** Another pack's title may be longer than the one that the box was made for. */
function shrinkToFit(element: HTMLElement, room: { width: number; height: number }): void {
  const probe = element.cloneNode(true) as HTMLElement
  Object.assign(probe.style, { width: pixels(room.width), height: 'auto', transition: 'none', visibility: 'hidden' })
  element.after(probe)
  let size = parseFloat(element.style.fontSize)
  for (let step = 0; step < 8 && probe.offsetHeight > room.height + 1; step++)
    probe.style.fontSize = pixels((size *= 0.9))
  element.style.fontSize = probe.style.fontSize
  probe.remove()
}

export function applyTileFormat(box: HTMLElement, state: MountState, formatId: string | undefined): void {
  const format = resolveTileFormat(state.bundle, formatId)
  const width = widthOf(box, state)
  const height = (width * format.h) / format.w
  const isStill = state.reducedMotion
  state.format = box.dataset['format'] = format.id
  box.style.transition = isStill ? 'none' : `height ${tileMove}`
  box.style.height = pixels(height)
  box.style.backgroundColor = format.background ?? ''
  box.style.setProperty('--tile-ratio', `${format.w} / ${format.h}`)
  for (const tile of state.bundle.tiles) {
    const [element, entry] = [state.elements.get(tile.id)!, tile.perFormat[format.id]]
    const isLive = !(element instanceof HTMLImageElement)
    const look = entry ? tileCssProperties(tile, entry, { isStill, isLive, scale: width / format.w }) : { opacity: '0' }
    for (const [name, value] of Object.entries(look)) element.style.setProperty(name, value)
    if (!entry) continue
    if (element instanceof HTMLImageElement) showPicture(element, tile, entry, state)
    else element.textContent = overrideOf(state.overrides?.textById, tile) ?? tile.text?.content ?? ''
    if (isLive && entry.textBox)
      shrinkToFit(element, { width: entry.textBox.w * width, height: entry.textBox.h * height })
  }
}

/** Words whose font doesn't come are shown as their picture. */
export async function checkTileFont(box: HTMLElement, state: MountState, tile: BundleTile): Promise<void> {
  if (!tile.text || !document.fonts?.load) return
  const { fontStyle, fontWeight, fontFamily, content } = tile.text
  const format = resolveTileFormat(state.bundle, state.format)
  const size = ((tile.perFormat[format.id]?.fittedFontSize ?? 24) * widthOf(box, state)) / format.w
  const font = `${fontStyle === 'normal' ? '' : `${fontStyle} `}${fontWeight} ${pixels(size)} ${JSON.stringify(fontFamily)}`
  const faces = await document.fonts.load(font, content || 'A').catch(() => [])
  // The check also passes for a family that the page knows nothing of.
  if ((faces.length && document.fonts.check(font, content || 'A')) || mounts.get(box) !== state) return
  const picture = createTileElement(tile, false, content)
  state.elements.get(tile.id)!.replaceWith(picture)
  state.elements.set(tile.id, picture)
  applyTileFormat(box, state, state.format)
}

/** Elements that the box holds already, from static HTML or an earlier mount, are taken over. */
export function mountTile(box: HTMLElement, bundle: TileBundle, options: MountOptions = {}): void {
  const { width = 0, reducedMotion = matchMedia('(prefers-reduced-motion: reduce)').matches } = options
  const state: MountState = { ...options, bundle, width, reducedMotion, elements: new Map() }
  mounts.set(box, state)
  box.classList.add('dtile')
  const found = new Map(
    Array.from(box.querySelectorAll<HTMLElement>('[data-tile]'), (one) => [one.dataset['tile'], one]),
  )
  for (const tile of bundle.tiles) {
    const words = overrideOf(state.overrides?.textById, tile)
    const element =
      found.get(tile.id) ?? box.appendChild(createTileElement(tile, isLiveText(tile, state.overrides), words))
    found.delete(tile.id)
    state.elements.set(tile.id, element)
    if (!(element instanceof HTMLImageElement) && words === undefined) void checkTileFont(box, state, tile)
  }
  for (const left of found.values()) left.remove()
  applyTileFormat(box, state, state.format)
}

export function setTileFormat(box: HTMLElement, formatId: string | undefined): void {
  const state = mounts.get(box)
  if (state) applyTileFormat(box, state, formatId)
}

export function setTileWidth(box: HTMLElement, width: number): void {
  const state = mounts.get(box)
  if (state) applyTileFormat(box, Object.assign(state, { width }), state.format)
}
