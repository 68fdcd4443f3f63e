import { CanvasSource, Rectangle, Texture } from 'pixi.js'
import { particleFrames, type AtlasEntry } from './frames.ts'

const WIDEST_PX = 1024
/** Small particles are drawn from halved copies, in which near neighbours would run into each other. */
const GAP_PX = 8

function packTextureAtlas(entries: Record<string, AtlasEntry>): {
  canvas: OffscreenCanvas
  frames: Map<string, Rectangle>
} {
  const frames = new Map<string, Rectangle>()
  const next = { x: GAP_PX, y: GAP_PX, shelf: GAP_PX }
  for (const [key, { w, h }] of Object.entries(entries).sort(([, one], [, other]) => other.h - one.h)) {
    if (next.x + w > WIDEST_PX) Object.assign(next, { x: GAP_PX, y: next.shelf })
    frames.set(key, new Rectangle(next.x, next.y, w, h))
    next.x += w + GAP_PX
    next.shelf = Math.max(next.shelf, next.y + h + GAP_PX)
  }
  const canvas = new OffscreenCanvas(WIDEST_PX, next.shelf)
  const pen = canvas.getContext('2d')!
  pen.fillStyle = pen.strokeStyle = '#ffffff'
  for (const [key, { x, y }] of frames) {
    pen.save()
    pen.translate(x, y)
    entries[key]!.draw(pen)
    pen.restore()
  }
  return { canvas, frames }
}

let textures: Map<string, Texture> | null = null

/** All share one picture for the life of the page, so that a whole field is drawn in one go. */
export function particleTexture(key: string): Texture {
  if (!textures) {
    const { canvas, frames } = packTextureAtlas(particleFrames)
    const source = new CanvasSource({ resource: canvas as never, autoGenerateMipmaps: true, label: 'particle-atlas' })
    textures = new Map([...frames].map(([name, frame]) => [name, new Texture({ source, frame })]))
  }
  return textures.get(key)!
}
