import sharp from 'sharp'
import type { BrowserLink } from './browserLink.ts'
import type { Page } from './page.ts'
import { Picture } from './picture.ts'

export interface Area {
  x: number
  y: number
  width: number
  height: number
}

/** Side by side, from left to right. */
export function placeDisplays(sizes: readonly string[]): Area[] {
  let x = 0
  return sizes.map((size) => {
    const [width = 0, height = 0] = size.split('x').map(Number)
    const area = { x, y: 0, width, height }
    x += width
    return area
  })
}
export const screenInfo = (areas: readonly Area[]): string =>
  areas.map(({ x, y, width, height }) => `{${x},${y} ${width}x${height}}`).join('')

export async function areaOf(link: BrowserLink, page: Page): Promise<Area> {
  const { bounds } = await link.send<{ bounds: { left: number; top: number; width: number; height: number } }>(
    'Browser.getWindowForTarget',
    { targetId: page.targetId },
  )
  return { x: bounds.left, y: bounds.top, width: bounds.width, height: bounds.height }
}

export const coversArea = (window: Area, display: Area): boolean =>
  window.x <= display.x &&
  window.y <= display.y &&
  window.x + window.width >= display.x + display.width &&
  window.y + window.height >= display.y + display.height

/** What a display shows: its windows over black, those opened later above the others. */
export async function pictureOf(display: Area, windows: { area: Area; picture: Picture }[]): Promise<Picture> {
  const layers = await Promise.all(
    windows.map(async ({ area, picture }) => {
      const [left, top] = [Math.max(area.x, display.x), Math.max(area.y, display.y)]
      const width = Math.min(area.x + picture.width, display.x + display.width) - left
      const height = Math.min(area.y + picture.height, display.y + display.height) - top
      if (width <= 0 || height <= 0) return null
      const part = { left: left - area.x, top: top - area.y, width, height }
      return { input: await sharp(picture.png).extract(part).toBuffer(), left: left - display.x, top: top - display.y }
    }),
  )
  const { width, height } = display
  const png = await sharp({ create: { width, height, channels: 3, background: 'black' } })
    .composite(layers.filter((layer) => layer !== null))
    .png()
    .toBuffer()
  return Picture.read(png)
}
