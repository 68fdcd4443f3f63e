export interface TileRect {
  top: number
  left: number
  width: number
  height: number
}

function distanceTo({ top, height }: TileRect, y: number): number {
  return y < top ? top - y : Math.max(0, y - top - height)
}

/** Where a tile dropped at this point goes, from 0 to the number of tiles. */
export function computeGridDropIndex(tiles: readonly TileRect[], x: number, y: number): number {
  if (!tiles.length) return 0
  const nearest = tiles.reduce((best, tile) => (distanceTo(tile, y) < distanceTo(best, y) ? tile : best))
  const bottom = nearest.top + nearest.height
  const row = tiles
    .map((tile, index) => ({ tile, index }))
    .filter(({ tile }) => tile.top < bottom && tile.top + tile.height > nearest.top)
    .toSorted((a, b) => a.tile.left - b.tile.left)
  const next = row.find(({ tile }) => tile.left + tile.width / 2 > x)
  return next ? next.index : row.at(-1)!.index + 1
}
