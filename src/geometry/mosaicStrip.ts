/** What GPUs take as one picture. */
const MAX_MOSAIC_DIMENSION = 16_384

export interface MosaicSlot {
  index: number
  width: number
  height: number
  y: number
  /** Of the strip's pixels, four bytes each. */
  byteOffset: number
  byteLength: number
}
export interface MosaicStrip {
  width: number
  height: number
  slots: MosaicSlot[]
}

/** Several outputs of one size below each other. The page draws by it, and the host cuts its picture up by it. */
export function planMosaicStrip(count: number, width: number, height: number): MosaicStrip {
  if (!Number.isInteger(count) || count < 1) throw new Error(`mosaic needs at least one output (got ${count})`)
  if (!(width >= 1 && height >= 1)) throw new Error(`mosaic slot size must be positive (got ${width}x${height})`)
  const [strip, limit] = [height * count, MAX_MOSAIC_DIMENSION]
  if (strip > limit || width > limit) {
    const fits = `${count} outputs at ${width}x${height} do not fit in one strip`
    throw new Error(`mosaic ${width}x${strip} exceeds the ${limit}px texture limit — ${fits}`)
  }
  const byteLength = width * height * 4
  const slots = Array.from({ length: count }, (_, index) => {
    return { index, width, height, y: index * height, byteOffset: index * byteLength, byteLength }
  })
  return { width, height: strip, slots }
}
