import { BufferImageSource, Matrix, Sprite, Texture, type Renderer } from 'pixi.js'
import { drawInto } from '../../gpu/targets.ts'
import { pixelsFor, plainTarget } from '../lookTime.ts'
import type { Mask } from './shapeMaps.ts'

/** The same whatever the zoom, so that canvas, tile and output look alike; more would hold the slide up. */
const WORKING_PIXELS = 120_000

function extractAlphaMask(renderer: Renderer, source: Texture): Mask {
  const { width, height } = pixelsFor(source, Math.sqrt(WORKING_PIXELS / (source.width * source.height)))
  const target = plainTarget('rt-shape-map', { width, height })
  const sprite = new Sprite(source)
  try {
    drawInto(renderer, sprite, target, new Matrix().scale(width / source.width, height / source.height))
    const { pixels } = renderer.extract.pixels(target)
    return { bytes: new Uint8Array(width * height).map((_none, at) => pixels[at * 4 + 3]!), width, height }
  } finally {
    sprite.destroy()
    target.destroy(true)
  }
}

export type ShapeMapBuilder = (alpha: Mask, referencePx: number) => Uint8Array

/** What a warp knows of the shape below it, with the unit that it measures its glow in. */
export function deriveShapeMap(renderer: Renderer, source: Texture, build: ShapeMapBuilder) {
  const alpha = extractAlphaMask(renderer, source)
  const { width, height } = alpha
  const referencePx = Math.min(width, height)
  const resource = build(alpha, referencePx)
  return {
    texture: new Texture({ source: new BufferImageSource({ resource, width, height, format: 'rgba8unorm' }) }),
    uniforms: { uPaperPx: [referencePx / 1000 / width, referencePx / 1000 / height] },
  }
}
