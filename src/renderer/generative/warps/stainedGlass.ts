import { Graphics } from 'pixi.js'
import type { Size } from '../../../layers/mask.ts'

const CELLS = 6
const colors = ['#b3261e', '#e8871a', '#f2c744', '#2e8b57', '#1f6fb2', '#5b3a9e', '#c23b7a']

/** What a warp shows while nothing lies below it. */
export function stainedGlass({ width, height }: Size): Graphics {
  const pen = new Graphics({ label: 'warp-stained-glass' })
  for (let cell = 0; cell < CELLS ** 2; cell++) {
    const [column, row] = [cell % CELLS, Math.floor(cell / CELLS)]
    const [left, right] = [(column * width) / CELLS, ((column + 1) * width) / CELLS]
    const [top, bottom] = [(row * height) / CELLS, ((row + 1) * height) / CELLS]
    const [from, to] = (row + column) % 2 ? [left, right] : [right, left]
    const pane = (corners: number[], color: number) =>
      pen
        .poly([from, top, to, bottom, ...corners])
        .fill(colors[color % colors.length]!)
        .stroke({ color: '#111111', width: 3, join: 'round' })
    pane([to, top], cell)
    pane([from, bottom], 3 * (cell + 1))
  }
  return pen
}
