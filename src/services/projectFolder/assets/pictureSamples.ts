import type { PixelData } from 'ag-psd'

/** Photoshop's documents have 8, 16 or 32 bits for each sample, and pages 8. */
export function toClampedBytes({ data }: Pick<PixelData, 'data'>): Uint8ClampedArray<ArrayBuffer> {
  if (data instanceof Uint16Array) return new Uint8ClampedArray(data.map((sample) => sample >> 8))
  return new Uint8ClampedArray(data instanceof Float32Array ? data.map((sample) => sample * 255) : data)
}
