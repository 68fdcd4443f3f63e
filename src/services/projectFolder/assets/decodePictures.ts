import { toClampedBytes } from './pictureSamples.ts'

/** Eight bits for red, green, blue and opacity of each pixel. */
export interface RgbaPicture {
  width: number
  height: number
  data: Uint8ClampedArray<ArrayBuffer>
}

// Each decoder is large and loaded when a file needs it.

export async function decodeTiffToRgba(bytes: Uint8Array<ArrayBuffer>): Promise<RgbaPicture> {
  const { decode, decodeImage, toRGBA8 } = (await import('utif2')).default
  const [first] = decode(bytes.buffer)
  if (!first) throw new Error('no image found in TIFF')
  decodeImage(bytes.buffer, first)
  return { width: first.width, height: first.height, data: new Uint8ClampedArray(toRGBA8(first)) }
}

export async function decodeHeicToRgba(bytes: Uint8Array<ArrayBuffer>): Promise<RgbaPicture> {
  const { default: start } = await import('libheif-js/libheif-wasm/libheif-bundle.mjs')
  const library = await start()
  const [first, ...others] = new library.HeifDecoder().decode(bytes)
  if (!first) throw new Error('no image found in HEIC')
  try {
    const [width, height] = [first.get_width(), first.get_height()]
    const picture = { width, height, data: new Uint8ClampedArray(width * height * 4) }
    return await new Promise((resolve, reject) =>
      first.display(picture, (shown) => (shown ? resolve(picture) : reject(new Error('the picture is damaged')))),
    )
  } finally {
    for (const image of [first, ...others]) image.free()
  }
}

/** The finished picture that the document carries beside its layers. */
export async function readPsdComposite(bytes: Uint8Array<ArrayBuffer>): Promise<RgbaPicture> {
  const { readPsd } = await import('ag-psd')
  const { imageData } = readPsd(bytes, { skipLayerImageData: true, skipThumbnail: true, useImageData: true })
  if (!imageData) throw new Error('the document was saved without its finished picture')
  return { width: imageData.width, height: imageData.height, data: toClampedBytes(imageData) }
}

export async function encodeRgbaImage({ width, height, data }: RgbaPicture, format: 'jpeg' | 'png'): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('2D canvas context unavailable')
  context.putImageData(new ImageData(data, width, height), 0, 0)
  return canvas.convertToBlob({ type: `image/${format}`, quality: 0.92 })
}
