import { createDefaultTextLayer, rectLayer } from '../../../content/layouts/defaultLayers.ts'
import { createFill } from '../../../fills/createFill.ts'
import type { MediaSource } from '../../../fills/fill.ts'
import type { Rect } from '../../../geometry/transform.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'

export interface CoverClip {
  name: string
  image: MediaSource
}
export interface CoverLayout {
  id: string
  name: string
  /** Where the pictures of so many clips go, in shares of the cover. It may place fewer. */
  places: (count: number) => Rect[]
}

function grid(count: number, area: Rect, rows: number): Rect[] {
  const perRow = Math.ceil(count / rows)
  return Array.from({ length: count }, (_clip, position) => {
    const row = Math.floor(position / perRow)
    // The last row fills the width with what it has.
    const [width, height] = [
      area.width / Math.min(perRow, count - row * perRow),
      area.height / Math.ceil(count / perRow),
    ]
    return { x: area.x + (position % perRow) * width, y: area.y + row * height, width, height }
  })
}
const whole = { x: 0, y: 0, width: 1, height: 1 }

export const coverLayouts: readonly CoverLayout[] = [
  {
    id: 'grid',
    name: 'Grid',
    places: (count) => grid(Math.min(count, 12), whole, Math.max(1, Math.min(3, Math.floor(Math.sqrt(count))))),
  },
  {
    id: 'hero',
    name: 'One large picture',
    places: (count) =>
      count < 2
        ? grid(count, whole, 1)
        : [{ ...whole, width: 0.7 }, ...grid(Math.min(count - 1, 3), { ...whole, x: 0.7, width: 0.3 }, 3)],
  },
  { id: 'strips', name: 'Strips', places: (count) => grid(Math.min(count, 6), whole, 1) },
]

/** The clips' pictures, and the pack's name on a band across them. */
export function generateCoverLayers(
  { places }: CoverLayout,
  clips: readonly CoverClip[],
  canvas: Size,
  packName: string,
): Layer[] {
  const onCanvas = ({ x, y, width, height }: Rect) => ({
    x: x * canvas.width,
    y: y * canvas.height,
    width: width * canvas.width,
    height: height * canvas.height,
  })
  const pictures = places(clips.length).map((place, zIndex) => {
    const { name, image } = clips[zIndex]!
    return rectLayer({ ...onCanvas(place), name, zIndex }, 'media', [
      createFill('image', { image: { ...image, fit: 'cover' } }),
    ])
  })
  const band = { x: 0, y: 0.39, width: 1, height: 0.22 }
  const zIndex = pictures.length
  const title = createDefaultTextLayer({
    ...onCanvas({ ...band, x: 0.05, width: 0.9 }),
    name: 'Title',
    zIndex: zIndex + 1,
    roleId: 'heading',
    content: packName,
    fontSize: canvas.height * 0.11,
    fontWeight: 700,
  })
  return [
    ...pictures,
    rectLayer({ ...onCanvas(band), name: 'Band', zIndex }, undefined, [
      createFill('color', { color: '#000000', opacity: 0.6 }),
    ]),
    { ...title, text: { ...title.text!, textFit: 'scale-down' } },
  ]
}
