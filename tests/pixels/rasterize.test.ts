import { expect, it } from 'vitest'
import { createTextLayer } from '../../src/layers/factories.ts'
import { rasterizeLogoToPng, rasterizeTextLayerForExport } from '../../src/previews/rasterize.ts'

async function pixelsOf(blob: Blob): Promise<ImageData> {
  const image = await createImageBitmap(blob)
  const pen = new OffscreenCanvas(image.width, image.height).getContext('2d')!
  pen.drawImage(image, 0, 0)
  return pen.getImageData(0, 0, image.width, image.height)
}

it('draws a text alone, at twice its size and with nothing behind it', async () => {
  const words = { ...createTextLayer(600, 300, 'MMMM'), width: 400, height: 120 }
  const { blob, bounds } = (await rasterizeTextLayerForExport(words, { width: 1920, height: 1080 }))!
  expect(bounds).toEqual({ x: 600, y: 300, width: 400, height: 120 })
  const { width, height, data } = await pixelsOf(blob)
  const inked = data.filter((value, index) => index % 4 === 3 && value > 128).length / (width * height)
  expect([width, height, inked > 0.01 && inked < 0.5]).toEqual([800, 240, true])
  expect(await rasterizeTextLayerForExport({ ...words, width: 0 }, { width: 1920, height: 1080 })).toBeNull()
})

it('brings a drawn logo to the full size, and a picture only down to it', async () => {
  const picture = (width: number, height: number) => {
    const canvas = new OffscreenCanvas(width, height)
    canvas.getContext('2d')
    return canvas.convertToBlob()
  }
  const drawing = new Blob(['<svg xmlns="http://www.w3.org/2000/svg" width="100" height="50"/>'], {
    type: 'image/svg+xml',
  })
  const logos = [drawing, await picture(4000, 1000), await picture(600, 300)]
  const made = await Promise.all(logos.map(async (logo) => pixelsOf(await rasterizeLogoToPng(logo, logo.type))))
  expect(made.map(({ width, height }) => `${width}×${height}`)).toEqual(['1024×512', '1024×256', '600×300'])
})
