import { CanvasSource, Texture } from 'pixi.js'

/** What was painted on a canvas, at so many pixels to a unit. */
export function canvasTexture(canvas: OffscreenCanvas | HTMLCanvasElement, resolution: number): Texture {
  const source = new CanvasSource({ resource: canvas })
  // Given at once, it is divided out of the size and multiplied in again, and a rounding error resizes and wipes the canvas.
  source.resolution = resolution
  return new Texture({ source })
}
