import { readPsd, writePsd, type Layer as PsdLayer } from 'ag-psd'
import { expect, it } from 'vitest'
import { exportSlideToPsdV2 } from '../../src/exports/psd/painted/exportSlideToPsdV2.ts'
import { createFill } from '../../src/fills/createFill.ts'
import { buildSlidesFromManifest, describeDifferences } from '../../src/interchange/psd/psdSlides.ts'
import { readPsdToManifest } from '../../src/interchange/psd/readPsd.ts'
import { createShapeLayer, createTextLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import { near, readPicture, testEngine } from './picture.ts'

const size = { width: 200, height: 200 }
const px = (value: number) => ({ units: 'Pixels' as const, value })
function painted(name: string, color: string, side: number, isRound = false): PsdLayer {
  const pen = new OffscreenCanvas(side, side).getContext('2d')!
  pen.fillStyle = color
  pen.roundRect(0, 0, side, side, isRound ? side / 2 : 0)
  pen.fill()
  const corner = (size.width - side) / 2
  return { name, left: corner, top: corner, imageData: pen.getImageData(0, 0, side, side) }
}
async function imported(...layers: PsdLayer[]) {
  const children = [painted('Paper', '#ffffff', 200), ...layers]
  const manifest = await readPsdToManifest(writePsd({ ...size, children }), 'Poster.psd')
  const stored = new Map([...manifest.pictures].map(([key, file]) => [key, { src: URL.createObjectURL(file) }]))
  const [slide] = buildSlidesFromManifest(manifest, stored).slides
  const options = { ...size, sourceCanvasSize: size, mimeType: 'image/png' }
  const picture = await readPicture(await (await testEngine()).renderDetachedToBlob(slide!.layers, options))
  return { picture, told: describeDifferences(manifest) }
}
const [white, red, blue] = [
  [255, 255, 255, 255],
  [255, 0, 0, 255],
  [0, 0, 255, 255],
] as const
const disc = () => painted('Disc', '#ff0000', 100, true)
const ink = { enabled: true, opacity: 1, color: { r: 0, g: 0, b: 255 } }

it.each<[string, PsdLayer['effects'], middle: readonly number[], beside: readonly number[]]>([
  ['shadow', { dropShadow: [{ ...ink, angle: 180, useGlobalLight: false, distance: px(8), size: px(0) }] }, red, blue],
  ['stroke', { stroke: [{ ...ink, size: px(8), position: 'outside', fillType: 'color' }] }, red, blue],
  ['colour overlay', { solidFill: [{ ...ink, blendMode: 'normal' }] }, blue, white],
])('gives a round cut-out a round %s', async (_name, effects, middle, beside) => {
  const { picture } = await imported({ ...disc(), effects })
  const seen = [picture.at(100, 100), picture.at(154, 100), picture.at(148, 52), picture.at(154, 52)]
  expect(seen).toEqual([middle, beside, white, white])
})

it('leaves the corners of a cut-out clear under an inner shadow and glows', async () => {
  const soft = { ...ink, size: px(6) }
  for (const effects of [{ innerShadow: [{ ...soft, distance: px(4) }] }, { outerGlow: soft }, { innerGlow: soft }]) {
    const { picture } = await imported({ ...disc(), effects })
    expect([picture.at(51, 51), picture.at(148, 148), picture.at(46, 56)], Object.keys(effects)[0]).toEqual([
      white,
      white,
      white,
    ])
  }
})

it('fades what lies in half-transparent folders', async () => {
  const { picture } = await imported({ opacity: 0.5, children: [{ opacity: 0.5, children: [disc()] }] })
  expect(near(picture.at(100, 100), [255, 191, 191, 255])).toBe(true)
})

it('lights one edge of a bevel and shades the other', async () => {
  const light = { highlightColor: { r: 255, g: 255, b: 255 }, shadowColor: { r: 0, g: 0, b: 0 } }
  const bevel = { enabled: true, strength: 1, size: px(12), angle: 90, altitude: 30, ...light }
  const { picture } = await imported({ ...painted('Tile', '#808080', 100), effects: { bevel } })
  expect(picture.at(100, 54)[0] - picture.at(100, 145)[0]).toBeGreaterThan(60)
})

it('hides an adjustment whose mask it cannot draw, and says so', async () => {
  const mask = { ...painted('', '#ffffff', 20), defaultColor: 0 }
  const { picture, told } = await imported(disc(), { name: 'Negative', adjustment: { type: 'invert' }, mask })
  expect([picture.at(70, 100), told]).toEqual([red, 'adjustments with a mask are hidden (Negative)'])
})

it('writes a slide as layers also without the engine', async () => {
  const pen = new OffscreenCanvas(4, 4).getContext('2d')!
  pen.fillStyle = '#0000ff'
  pen.fillRect(0, 0, 4, 4)
  const fills = [createFill('image', { image: { src: URL.createObjectURL(await pen.canvas.convertToBlob()) } })]
  const layers: Layer[] = [
    { ...createShapeLayer(0, 0, 'circle', [], '#ff0000'), name: 'Disc', width: 100, height: 100, zIndex: 0 },
    {
      ...createShapeLayer(100, 100, 'rect'),
      name: 'Photo',
      width: 80,
      height: 60,
      zIndex: 1,
      shape: { type: 'rect', fills },
    },
    { ...createTextLayer(0, 0, 'Hope'), name: 'Words', zIndex: 2 },
  ]
  const slide = { layers, canvasSize: size, languageCode: 'en', backgroundEnabled: true, backgroundColor: '#ffffff' }
  const psd = readPsd(await (await exportSlideToPsdV2(slide)).arrayBuffer(), { useImageData: true })
  const at = (x: number, y: number) => Array.from(psd.imageData!.data.subarray((y * 200 + x) * 4).subarray(0, 4))
  expect([at(50, 50), at(2, 2), at(140, 130)]).toEqual([red, white, blue])
  expect(psd.children).toMatchObject([
    { name: 'Slide background' },
    { name: 'Disc' },
    { name: 'Photo', left: 100, bottom: 160 },
    { name: 'Words', text: { text: 'Hope' } },
  ])
})
