import type { Layer } from '../../src/layers/layer.ts'
import type { Size } from '../../src/layers/mask.ts'
import { RenderEngine } from '../../src/renderer/engine/RenderEngine.ts'
import type { DetachedRenderOptions } from '../../src/renderer/engine/types.ts'

export type Rgba = [red: number, green: number, blue: number, alpha: number]
export interface Picture extends Size {
  at(x: number, y: number): Rgba
  /** The share of an area's pixels that pass a test. */
  share(area: { x: number; y: number; width: number; height: number }, test: (pixel: Rgba) => boolean): number
}

export const near = (pixel: Rgba, wanted: readonly number[], tolerance = 2): boolean =>
  wanted.every((value, index) => Math.abs(pixel[index]! - value) <= tolerance)

export async function readPicture(blob: Blob): Promise<Picture> {
  const bitmap = await createImageBitmap(blob, { premultiplyAlpha: 'none' })
  const { width, height } = bitmap
  const pen = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  pen.drawImage(bitmap, 0, 0)
  const { data } = pen.getImageData(0, 0, width, height)
  const at = (x: number, y: number) => [...data.subarray((y * width + x) * 4, (y * width + x) * 4 + 4)] as Rgba
  return {
    width,
    height,
    at,
    share(area, test) {
      let hits = 0
      for (let y = area.y; y < area.y + area.height; y++)
        for (let x = area.x; x < area.x + area.width; x++) if (test(at(x, y))) hits++
      return hits / (area.width * area.height)
    },
  }
}

let engine: RenderEngine | null = null

/** One engine per page: a second one on another back end fails. */
export async function testEngine(): Promise<RenderEngine> {
  engine ??= new RenderEngine()
  await engine.init({ width: 320, height: 180, resolution: 1, rendererPreference: 'webgl', surface: 'test' })
  return engine
}

export async function renderPng(
  layers: readonly Layer[],
  size: Size,
  options: Partial<DetachedRenderOptions> = {},
): Promise<Picture> {
  const blob = await (
    await testEngine()
  ).renderDetachedToBlob(layers, { ...size, sourceCanvasSize: size, mimeType: 'image/png', ...options })
  return readPicture(blob)
}

/** The share of two pictures' pixels that clearly differ; soft edges may lie a little apart. */
export function differingShare(a: Picture, b: Picture): number {
  let differing = 0
  for (let y = 0; y < a.height; y++)
    for (let x = 0; x < a.width; x++) {
      const [one, other] = [a.at(x, y), b.at(x, y)]
      const parts = [0, 1, 2].map((part) => Math.abs(one[part]! * one[3] - other[part]! * other[3]) / 255)
      if (Math.max(...parts, Math.abs(one[3] - other[3])) > 100) differing++
    }
  return differing / (a.width * a.height)
}

/** An SVG file as browsers show it. */
export async function drawSvg(svg: string, { width, height }: Size): Promise<Picture> {
  const picture = new Image()
  picture.src = `data:image/svg+xml,${encodeURIComponent(svg)}`
  await picture.decode()
  const canvas = new OffscreenCanvas(width, height)
  canvas.getContext('2d')!.drawImage(picture, 0, 0)
  return readPicture(await canvas.convertToBlob())
}
