import type { BundleTile, TileBundle, TileFormat, TileFormatEntry, TileOverrides, TileText } from './tileBundle.ts'

export const tileMove = '350ms cubic-bezier(0.2, 0, 0, 1)'
const tileTransition = ['left', 'top', 'width', 'height', 'opacity'].map((name) => `${name} ${tileMove}`).join(', ')

export const tileStylesheet = `
.dtile{position:relative;display:block;overflow:hidden;isolation:isolate}
.dtile-layer{position:absolute;margin:0;border:0;pointer-events:none}
div.dtile-layer{display:flex;flex-direction:column;white-space:pre-wrap;overflow-wrap:break-word}
img.dtile-layer:not([src]),img.dtile-layer[src=""]{visibility:hidden}
.dtile-cover{object-fit:cover}
.dtile-box{min-height:48px}
@media (prefers-reduced-motion:reduce){.dtile,.dtile-layer{transition:none!important}}`

/** Tile ids come from files: "constructor" must not find what every object has. */
export const overrideOf = (map: Record<string, string> | undefined, { id }: BundleTile): string | undefined =>
  map && Object.hasOwn(map, id) ? map[id] : undefined

export const isLiveText = (tile: BundleTile, overrides: TileOverrides | undefined): boolean =>
  Boolean(tile.text && (tile.text.domFaithful || overrideOf(overrides?.textById, tile) !== undefined))

export const resolveTileFormat = ({ formats }: TileBundle, formatId?: string): TileFormat =>
  formats.find(({ id }) => id === formatId) ?? formats[0]!

const rounded = (value: number) => Math.round(value * 1000) / 1000
export const pixels = (value: number): string => `${rounded(value)}px`
const percent = (share: number) => `${rounded(share * 100)}%`
const scaled = (lengths: string, scale: number) =>
  lengths.replace(/-?[\d.]+px/g, (length) => pixels(parseFloat(length) * scale))
const ends: Record<string, string> = { middle: 'safe center', bottom: 'safe flex-end' }

function textProperties(text: TileText, { fittedFontSize }: TileFormatEntry, scale: number): Record<string, string> {
  return {
    'font-family': text.fontStack,
    'font-weight': String(text.fontWeight),
    'font-style': text.fontStyle || 'normal',
    'line-height': String(text.lineHeight),
    'letter-spacing': pixels(text.letterSpacing * scale),
    'text-align': text.align,
    'justify-content': ends[text.verticalAlign ?? ''] ?? 'flex-start',
    color: text.color,
    ...(fittedFontSize && { 'font-size': pixels(fittedFontSize * scale) }),
    ...(text.shadow && { 'text-shadow': scaled(text.shadow, scale) }),
    ...(text.stroke && { '-webkit-text-stroke': `${scaled(text.stroke, scale)} ${text.strokeColor ?? text.color}` }),
    ...(text.textTransform && { 'text-transform': text.textTransform }),
    'pointer-events': 'auto',
    'user-select': 'text',
  }
}

/** A tile that a format lacks keeps a box, so that it fades from a sensible place. */
export function tileCssProperties(
  tile: BundleTile,
  entry: TileFormatEntry,
  { isStill = false, isLive = false, scale = 1 } = {},
): Record<string, string> {
  const { x, y, w, h } = (isLive && entry.textBox) || entry
  return {
    left: percent(x),
    top: percent(y),
    width: percent(w),
    height: percent(h),
    opacity: entry.present && entry.visible ? '1' : '0',
    'z-index': String(entry.z),
    'mix-blend-mode': entry.blendMode ?? 'normal',
    transition: isStill ? 'none' : tileTransition,
    ...(isLive && tile.text && textProperties(tile.text, entry, scale)),
  }
}
