import type { TileBundle, TileFormat } from '../../services/site/tileBundle.ts'

export interface NavLink {
  /** The tiles `icon-<id>` and `label-<id>` show it. */
  id: string
  label: string
  href: string
}

const reachPx = 10

/** Where an item lies in a format, in its pixels and with room for a finger; null when the format doesn't show it. */
export function navItemBox({ tiles }: TileBundle, format: TileFormat, itemId: string) {
  const parts = tiles
    .filter(({ id }) => id === `icon-${itemId}` || id === `label-${itemId}`)
    .flatMap(({ perFormat }) => (perFormat[format.id]?.present ? [perFormat[format.id]!] : []))
  if (!parts.length) return null
  const left = Math.min(...parts.map(({ x }) => x)) * format.w - reachPx
  const top = Math.min(...parts.map(({ y }) => y)) * format.h - reachPx
  const right = Math.max(...parts.map(({ x, w }) => x + w)) * format.w + reachPx
  const bottom = Math.max(...parts.map(({ y, h }) => y + h)) * format.h + reachPx
  return { left, top, width: right - left, height: bottom - top }
}
