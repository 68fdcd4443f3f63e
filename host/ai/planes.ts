import sharp from 'sharp'

/** One byte for each pixel, or four. */
export interface Plane {
  data: Uint8Array
  width: number
  height: number
}

export async function resizeChannels(
  { data, width, height }: Plane,
  toWidth: number,
  toHeight: number,
): Promise<Plane> {
  const channels = (data.length / (width * height)) as 1 | 4
  // Opaque, or the colours would be weighed by an alpha that no network is to see.
  const source = channels === 4 ? data.map((value, at) => (at % 4 === 3 ? 255 : value)) : data
  const picture = sharp(source, { raw: { width, height, channels } }).resize(toWidth, toHeight, {
    fit: 'fill',
    kernel: 'linear',
  })
  return {
    data: await (channels === 1 ? picture.extractChannel(0) : picture).raw().toBuffer(),
    width: toWidth,
    height: toHeight,
  }
}
export const threshold = (plane: Plane): Plane => ({
  ...plane,
  data: plane.data.map((value) => (value > 128 ? 255 : 0)),
})
export const inverted = (plane: Plane): Plane => ({ ...plane, data: plane.data.map((value) => 255 - value) })

/** Without what a network's input was padded with. */
export const extractTopLeft1ch = (plane: Plane, width: number, height: number): Plane => ({
  data: new Uint8Array(width * height).map(
    (_value, at) => plane.data[Math.floor(at / width) * plane.width + (at % width)]!,
  ),
  width,
  height,
})

/** By a square; its cost doesn't grow with the radius. */
export function dilated({ data, width, height }: Plane, radius: number): Plane {
  const spread = (from: Uint8Array, lines: number, lineStep: number, length: number, step: number) => {
    const to = new Uint8Array(from.length)
    for (let line = 0; line < lines; line++) {
      let last = -Infinity
      for (let ahead = 0; ahead < length + radius; ahead++) {
        if (ahead < length && from[line * lineStep + ahead * step]) last = ahead
        if (ahead >= radius && ahead - last <= 2 * radius) to[line * lineStep + (ahead - radius) * step] = 255
      }
    }
    return to
  }
  return { data: spread(spread(data, height, width, width, 1), width, 1, height, width), width, height }
}

/** Means over a square around each pixel, cut at the edges; the cost doesn't grow with the radius. */
function blurred(from: Float32Array, width: number, height: number, radius: number): Float32Array {
  const along = (values: Float32Array, lines: number, lineStep: number, length: number, step: number) => {
    const to = new Float32Array(values.length)
    for (let line = 0; line < lines; line++) {
      let [sum, count] = [0, 0]
      for (let ahead = 0; ahead < length + radius; ahead++) {
        const [at, behind] = [line * lineStep, ahead - 2 * radius - 1]
        if (ahead < length) [sum, count] = [sum + values[at + ahead * step]!, count + 1]
        if (behind >= 0) [sum, count] = [sum - values[at + behind * step]!, count - 1]
        if (ahead >= radius) to[at + (ahead - radius) * step] = sum / count
      }
    }
    return to
  }
  return along(along(from, height, width, width, 1), width, 1, height, width)
}

const refineRadius = 8
/** Below this contrast an edge of the picture counts as noise. */
const leastContrast = 0.0004
/** A network's mask is coarser than its picture: its edge moves to the picture's own. */
export function refineMaskWithImage(mask: Plane, rgba: Uint8Array): Plane {
  const { data, width, height } = mask
  const mean = (valueAt: (at: number) => number) =>
    blurred(
      Float32Array.from(data, (_value, at) => valueAt(at)),
      width,
      height,
      refineRadius,
    )
  const light = Float32Array.from(
    data,
    (_value, at) => (0.3 * rgba[at * 4]! + 0.59 * rgba[at * 4 + 1]! + 0.11 * rgba[at * 4 + 2]!) / 255,
  )
  const [lights, covers] = [mean((at) => light[at]!), mean((at) => data[at]! / 255)]
  const [squares, products] = [mean((at) => light[at]! ** 2), mean((at) => (light[at]! * data[at]!) / 255)]
  // Within each square, the mask as a straight function of the picture's light.
  const slope = lights.map((one, at) => (products[at]! - one * covers[at]!) / (squares[at]! - one ** 2 + leastContrast))
  const [slopes, rests] = [mean((at) => slope[at]!), mean((at) => covers[at]! - slope[at]! * lights[at]!)]
  return {
    width,
    height,
    data: new Uint8Array(Uint8ClampedArray.from(light, (one, at) => 255 * (slopes[at]! * one + rests[at]!)).buffer),
  }
}

/** The pieces of the mask that the stroke really touches; null when there is none. */
export function gateComponentsByStroke({ data, width, height }: Plane, stroke: Plane): Plane | null {
  const [seen, kept, piece] = [new Uint8Array(data.length), new Uint8Array(data.length), new Int32Array(data.length)]
  for (let start = 0; start < data.length; start++) {
    if (!data[start] || !stroke.data[start] || seen[start]) continue
    let [size, overlap] = [1, 0]
    piece[0] = start
    seen[start] = 1
    for (let next = 0; next < size; next++) {
      const [x, y] = [piece[next]! % width, Math.floor(piece[next]! / width)]
      if (stroke.data[piece[next]!]) overlap++
      for (let around = 0; around < 9; around++) {
        const [column, row] = [x + (around % 3) - 1, y + Math.floor(around / 3) - 1]
        const at = row * width + column
        if (column < 0 || column >= width || !data[at] || seen[at]) continue
        seen[at] = 1
        piece[size++] = at
      }
    }
    if (overlap >= Math.min(size * 0.02, 200)) for (const at of piece.subarray(0, size)) kept[at] = 255
  }
  return kept.includes(255) ? { data: kept, width, height } : null
}

/** Planes of floats, one after the other, as the networks take them. */
export function toFloats(
  size: { width: number; height: number },
  count: number,
  valueAt: (x: number, y: number, plane: number) => number,
): Float32Array {
  const floats = new Float32Array(count * size.width * size.height)
  let at = 0
  for (let plane = 0; plane < count; plane++)
    for (let y = 0; y < size.height; y++) for (let x = 0; x < size.width; x++) floats[at++] = valueAt(x, y, plane)
  return floats
}

export function toGreyRgba({ data, width, height }: Plane) {
  const pixels = Uint32Array.from(data, (value) => 0xff000000 | (value * 0x010101))
  return { maskData: new Uint8Array(pixels.buffer), width, height }
}
