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

export const canvasToBlob = (canvas: ICanvas, type: string, quality: number): Promise<Blob> =>
  new Promise((resolve, reject) =>
    (canvas as unknown as HTMLCanvasElement).toBlob(
      (blob) => (blob ? resolve(blob) : reject(new Error('Failed to create blob'))),
      type,
      quality,
    ),
  )
