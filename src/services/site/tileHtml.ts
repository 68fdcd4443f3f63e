import { normalizeRoleId } from '../../content/pour/roles.ts'
import { escapeHtml, htmlElement } from '../../text/html.ts'
import type { BundleTile, TileBundle, TileFormat, TileOverrides } from './tileBundle.ts'
import { isLiveText, overrideOf, pixels, resolveTileFormat, tileCssProperties } from './tileLook.ts'

export interface TileOptions {
  format?: string | undefined
  width?: number
  srcResolver?: ((src: string) => string) | undefined
  overrides?: TileOverrides | undefined
}

const styleOf = (properties: Record<string, string | undefined>) =>
  Object.entries(properties)
    .flatMap(([name, value]) => (value ? `${name}:${value.replace(/[;{}]/g, '')}` : []))
    .join(';')

function tileHtml(tile: BundleTile, format: TileFormat, { width = 300, overrides, srcResolver }: TileOptions): string {
  const entry = tile.perFormat[format.id]
  if (!entry) return ''
  const isLive = isLiveText(tile, overrides)
  const words = overrideOf(overrides?.textById, tile) ?? tile.text?.content
  const style = styleOf(tileCssProperties(tile, entry, { isLive, scale: width / format.w }))
  const shared = { class: 'dtile-layer', 'data-tile': tile.id, style }
  if (isLive) return htmlElement('div', shared, escapeHtml(words ?? ''))
  const cover = overrideOf(overrides?.srcById, tile)
  return htmlElement('img', {
    ...shared,
    ...(cover && { class: 'dtile-layer dtile-cover', srcset: overrideOf(overrides?.srcsetById, tile) }),
    src: cover ?? (entry.src ? (srcResolver?.(entry.src) ?? entry.src) : ''),
    alt: words ?? tile.name,
    loading: 'lazy',
    decoding: 'async',
  })
}

/** The bundle as a page shows it before any script has run. `mountTile` takes these elements over. */
export function renderTileHtml(bundle: TileBundle, options: TileOptions = {}): string {
  const format = resolveTileFormat(bundle, options.format)
  const style = styleOf({
    height: pixels(((options.width ?? 300) * format.h) / format.w),
    '--tile-ratio': `${format.w} / ${format.h}`,
    'background-color': format.background,
  })
  const tiles = bundle.tiles.map((tile) => tileHtml(tile, format, options))
  return htmlElement('div', { class: 'dtile', 'data-format': format.id, style }, tiles.join(''))
}

/** What a pack puts into a card that all packs share. */
export interface PackTileData extends TileOverrides {
  title?: string
  subtitle?: string
  summary?: string
  tags?: string[]
  cover?: { '1x': string; '2x'?: string }
}
/** An empty text where the pack has none: else the card would keep the words of the pack that it was drawn with. */
const wordsByRole = new Map<string, (pack: PackTileData) => string | undefined>([
  ['heading', ({ title }) => title],
  ['subheading', ({ subtitle }) => (subtitle ? `By ${subtitle}` : '')],
  ['body', ({ summary = '' }) => summary],
  ['caption', ({ tags = [] }) => tags.join(' · ')],
])
export const takesPackWords = (role: string | undefined): boolean => wordsByRole.has(normalizeRoleId(role))

const placeholderImage = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1 1"><path d="M0 0h1v1H0z" fill="#2a3b56"/></svg>',
)}`

export function packTileOverrides({ tiles }: TileBundle, pack: PackTileData): TileOverrides | undefined {
  const maps = {
    textById: new Map<string, string>(),
    srcById: new Map<string, string>(),
    srcsetById: new Map<string, string>(),
  }
  const { cover } = pack
  for (const { id, kind, role } of tiles) {
    const words = kind === 'text' ? wordsByRole.get(normalizeRoleId(role))?.(pack) : undefined
    if (words !== undefined) maps.textById.set(id, words)
    if (kind === 'text' || normalizeRoleId(role) !== 'media') continue
    maps.srcById.set(id, cover?.['1x'] ?? placeholderImage)
    if (cover?.['2x']) maps.srcsetById.set(id, `${cover['1x']} 1x, ${cover['2x']} 2x`)
  }
  const filled = Object.entries(maps)
    .map(([name, map]) => [name, { ...Object.fromEntries(map), ...pack[name as keyof TileOverrides] }] as const)
    .filter(([, map]) => Object.keys(map).length)
  return filled.length ? Object.fromEntries(filled) : undefined
}
