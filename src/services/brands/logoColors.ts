import { oklchOf } from './oklch.ts'

const samplePx = 64
const chromaFloor = 0.04

/** The commonest first, without whites, blacks and greys. */
export function dominantColors(pixels: Uint8ClampedArray, count: number): string[] {
  const buckets = new Map<number, { sums: number[]; size: number }>()
  for (let at = 0; at < pixels.length; at += 4) {
    if (pixels[at + 3]! < 128) continue
    const channels = [...pixels.subarray(at, at + 3)]
    const key = channels.reduce((sum, channel) => sum * 16 + (channel >> 4), 0)
    const { sums = [0, 0, 0], size = 0 } = buckets.get(key) ?? {}
    buckets.set(key, { sums: sums.map((sum, index) => sum + channels[index]!), size: size + 1 })
  }
  return [...buckets.values()]
    .sort((a, b) => b.size - a.size)
    .map(
      ({ sums, size }) =>
        `#${sums
          .map((sum) =>
            Math.round(sum / size)
              .toString(16)
              .padStart(2, '0'),
          )
          .join('')}`,
    )
    .filter((hex) => oklchOf(hex).c >= chromaFloor)
    .slice(0, count)
}

/** Of a picture or its address. Fails when it can't be loaded. */
export async function extractLogoColors(picture: Blob | string, count = 5): Promise<string[]> {
  // Through an element, which also reads SVG; from its bytes, so that the pixels may be read.
  const address = URL.createObjectURL(typeof picture === 'string' ? await (await fetch(picture)).blob() : picture)
  try {
    const image = Object.assign(new Image(), { src: address })
    await image.decode()
    const pen = new OffscreenCanvas(samplePx, samplePx).getContext('2d')
    pen?.drawImage(image, 0, 0, samplePx, samplePx)
    return pen ? dominantColors(pen.getImageData(0, 0, samplePx, samplePx).data, count) : []
  } finally {
    URL.revokeObjectURL(address)
  }
}
