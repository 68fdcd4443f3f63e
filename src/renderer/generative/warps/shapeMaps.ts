/** One byte for each pixel, row by row. */
export interface Mask {
  bytes: Uint8Array
  width: number
  height: number
}

function neighboursOf({ width, height }: Mask, at: number): number[] {
  const [x, y] = [at % width, Math.floor(at / width)]
  const found: number[] = []
  for (let row = Math.max(0, y - 1); row <= Math.min(height - 1, y + 1); row++)
    for (let column = Math.max(0, x - 1); column <= Math.min(width - 1, x + 1); column++)
      if (row !== y || column !== x) found.push(row * width + column)
  return found
}

/** Numbers the blobs from 0; pixels that touch at a corner belong together, and empty ones get -1. */
export function labelComponents(mask: Mask): { labels: Int32Array; count: number } {
  const labels = new Int32Array(mask.bytes.length).fill(-1)
  let count = 0
  for (let first = 0; first < labels.length; first++) {
    if (!mask.bytes[first] || labels[first]! >= 0) continue
    labels[first] = count
    const queue = [first]
    for (const at of queue)
      for (const next of neighboursOf(mask, at)) {
        if (!mask.bytes[next] || labels[next]! >= 0) continue
        labels[next] = count
        queue.push(next)
      }
    count++
  }
  return { labels, count }
}

export function boxBlur({ bytes, width, height }: Mask, radius: number): Mask {
  const stride = width + 1
  const sums = new Uint32Array(stride * (height + 1))
  for (let y = 0; y < height; y++)
    for (let x = 0, row = 0; x < width; x++) {
      row += bytes[y * width + x]!
      sums[(y + 1) * stride + x + 1] = sums[y * stride + x + 1]! + row
    }
  const blurred = new Uint8Array(bytes.length)
  for (let y = 0; y < height; y++) {
    const [top, bottom] = [Math.max(0, y - radius), Math.min(height, y + radius + 1)]
    for (let x = 0; x < width; x++) {
      const left = Math.max(0, x - radius)
      const right = Math.min(width, x + radius + 1)
      const sum =
        sums[bottom * stride + right]! -
        sums[top * stride + right]! -
        sums[bottom * stride + left]! +
        sums[top * stride + left]!
      blurred[y * width + x] = Math.round(sum / ((right - left) * (bottom - top)))
    }
  }
  return { bytes: blurred, width, height }
}

/** Gives every blob, thin letter or broad, the same lowest value at its core. */
export function equalizeComponentDepth(alpha: Mask, blur: Uint8Array): Uint8Array {
  const { labels, count } = labelComponents(alpha)
  const lowest = new Uint8Array(count).fill(255)
  labels.forEach((label, at) => label >= 0 && (lowest[label] = Math.min(lowest[label]!, blur[at]!)))
  const deepest = lowest.reduce((least, value) => Math.min(least, value), 255)
  return blur.map((value, at) => {
    const own = lowest[labels[at]!] ?? 255
    return own < 255 ? Math.round(255 - ((255 - value) * (255 - deepest)) / (255 - own)) : value
  })
}

function interleaved(red: Uint8Array, green: Uint8Array, blue: Uint8Array): Uint8Array {
  const rgba = new Uint8Array(red.length * 4).fill(255)
  red.forEach((value, at) => {
    rgba[at * 4] = value
    rgba[at * 4 + 1] = green[at]!
    rgba[at * 4 + 2] = blue[at]!
  })
  return rgba
}

/** What lies outside the shape, blurred: a little in red, widely in green, for the contour in blue. */
export function buildHeatmapShapeMap(alpha: Mask, referencePx: number): Uint8Array {
  const outer = Math.max(1, Math.round(0.15 * referencePx))
  const pad = Math.ceil(2.5 * outer)
  const [width, height] = [alpha.width + 2 * pad, alpha.height + 2 * pad]
  const paddedAt = (at: number) => (Math.floor(at / alpha.width) + pad) * width + (at % alpha.width) + pad
  const outside = { bytes: new Uint8Array(width * height).fill(255), width, height }
  alpha.bytes.forEach((value, at) => (outside.bytes[paddedAt(at)] = 255 - value))
  const blurred = (radius: number, passes: number) => {
    let mask: Mask = outside
    for (let pass = 0; pass < passes; pass++) mask = boxBlur(mask, Math.max(1, Math.round(radius)))
    return alpha.bytes.map((_value, at) => mask.bytes[paddedAt(at)]!)
  }
  return interleaved(
    blurred(0.005 * referencePx, 1),
    blurred(outer, 3),
    equalizeComponentDepth(alpha, blurred(0.12 * outer, 3)),
  )
}

const OVER_RELAXATION = 1.9

/** For each blob: 1 in its middle, falling to 0 at its edge, as a skin that is blown up over it. */
export function solveRoundnessMap(alpha: Mask, iterations: number, smoothingPasses = 0): Float32Array {
  const { bytes, width } = alpha
  const isInterior = (at: number) => neighboursOf(alpha, at).filter((next) => bytes[next]).length === 8
  const interior = [...bytes.keys()].filter((at) => bytes[at] && isInterior(at))
  const parity = (at: number) => ((at % width) + Math.floor(at / width)) % 2
  const inTurn = Int32Array.from([0, 1].flatMap((wanted) => interior.filter((at) => parity(at) === wanted)))
  const around = (of: Float32Array, at: number) => of[at - 1]! + of[at + 1]! + of[at - width]! + of[at + width]!
  const values = new Float32Array(bytes.length)
  for (let round = 0; round < iterations; round++)
    for (const at of inTurn)
      values[at] = (OVER_RELAXATION * (0.01 + around(values, at))) / 4 + (1 - OVER_RELAXATION) * values[at]!
  for (let pass = 0; pass < smoothingPasses; pass++) {
    const before = values.slice()
    for (const at of inTurn) values[at] = (before[at]! + around(before, at) / 4) / 2
  }
  const { labels, count } = labelComponents(alpha)
  const peaks = new Float32Array(count)
  for (const at of inTurn) peaks[labels[at]!] = Math.max(peaks[labels[at]!]!, values[at]!)
  return values.map((value, at) => (peaks[labels[at]!] ? Math.max(0, value) / peaks[labels[at]!]! : 0))
}

/** Red falls from the edge of each blob to its middle. */
export function buildRoundnessShapeMap(alpha: Mask): Uint8Array {
  const flatness = Uint8Array.from(solveRoundnessMap(alpha, 60, 3), (value) => Math.round(255 * (1 - value)))
  return interleaved(flatness, alpha.bytes, alpha.bytes)
}
