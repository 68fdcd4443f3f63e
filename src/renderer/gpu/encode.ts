import type { ICanvas } from 'pixi.js'
import { releaseCanvas } from './patches.ts'

/** Pictures as a file. The canvas is used up. */
export async function encodeCanvas(canvas: ICanvas, type: string, quality: number): Promise<Blob> {
  try {
    return await canvasToBlob(canvas, type, quality)
  } finally {
    releaseCanvas(canvas)
  }
}

/** An off-screen canvas encodes at once; one of the page waits for an idle moment, and that for every thumbnail. */
export async function canvasToBlob(canvas: ICanvas, type: string, quality: number): Promise<Blob> {
  try {
    const surface = new OffscreenCanvas(canvas.width, canvas.height)
    surface.getContext('2d')!.drawImage(canvas as unknown as HTMLCanvasElement, 0, 0)
    return await surface.convertToBlob({ type, quality })
  } catch (cause) {
    throw new Error('Failed to create blob', { cause })
  }
}
