import { initializeCanvas, writePsd, type BezierPath, type Layer as PsdLayer } from 'ag-psd'
import { expect, it, vi } from 'vitest'
import type { RgbaPicture } from '../../services/projectFolder/assets/decodePictures.ts'
import { mapPsdAdjustment } from './psdAdjustments.ts'
import { mapPsdLayerEffects } from './psdEffects.ts'
import { resolvePsdFont } from './psdFonts.ts'
import { smartObjectPlacement } from './psdPictures.ts'
import { psdPathKnotsToSvgPath } from './psdShapes.ts'
import { buildSlidesFromManifest, listDifferences } from './psdSlides.ts'
import { mapPsdTextContent } from './psdText.ts'
import { psdColorToHex } from './psdValues.ts'
import { readPsdToManifest } from './readPsd.ts'

vi.mock('../../services/projectFolder/assets/decodePictures.ts', () => ({
  encodeRgbaImage: ({ data }: RgbaPicture) => Promise.resolve(new Blob([data], { type: 'image/png' })),
}))
const pixels = (width: number, height: number) => ({
  width,
  height,
  data: new Uint8ClampedArray(width * height * 4).fill(255),
})
initializeCanvas(null as never, pixels as never)

const origin = { x: 0, y: 0, width: 1, height: 1 }
const picture = (name: string, left: number, top: number, more: PsdLayer = {}): PsdLayer => {
  return { name, left, top, imageData: pixels(4, 4), ...more }
}
const path = (corners: number[][], open = false): BezierPath => ({
  open,
  fillRule: 'non-zero',
  knots: corners.map((corner) => ({ linked: false, points: [...corner, ...corner, ...corner] })),
})
const corners = [0, 1, 3, 2].map((at) => [16 + (at % 2) * 32, 8 + (at >> 1) * 16])
const rectangle: PsdLayer = {
  name: 'Card',
  vectorFill: { type: 'color', color: { r: 255, g: 0, b: 0 } },
  vectorMask: { paths: [path(corners)] },
  vectorOrigination: { keyDescriptorList: [{ keyOriginType: 1 }] },
}
async function imported(children: PsdLayer[]) {
  const manifest = await readPsdToManifest(writePsd({ width: 64, height: 32, children }), 'Poster.PSB')
  const stored = new Map([...manifest.pictures].map(([key, { name }]) => [key, { src: name }]))
  const built = buildSlidesFromManifest(manifest, stored)
  return { ...built, manifest, layers: built.slides[0]!.layers }
}

it('makes variants of artboards, each from its own corner, and loses none of the same size', async () => {
  const board = (name: string, left: number, width: number, height: number): PsdLayer => ({
    name,
    artboard: { rect: { left, top: 0, right: left + width, bottom: height }, backgroundType: 2 },
    children: [{ name: 'Group', children: [picture('a/b', left + 5, 6)] }],
  })
  const { slides, layers, manifest } = await imported([
    picture('Sketch', 0, 2000),
    board('Wide', 0, 1920, 1080),
    board('Story', 2000, 1080, 1920),
    board('Broadcast', 4000, 1920, 1080),
    board('Wide again', 6000, 1920, 1080),
  ])
  expect(slides.map(({ name, variants }) => [name, ...Object.keys(variants)])).toEqual([
    ['Poster', 'en.hd.main', 'en.vertical.main', 'en.broadcast.main'],
    ['Wide again', 'en.hd.main'],
  ])
  expect(slides[0]!.variants['en.vertical.main']).toMatchObject({
    backgroundColor: '#000000',
    layers: [{ type: 'group' }, { x: 5, y: 6, shape: { fills: [{ image: { src: 'a_b.png' } }] } }],
  })
  expect(listDifferences(manifest).lost).toEqual(['layer "Sketch"'])
  expect(layers[1]!.parentId).toBe(layers[0]!.id)
})

it('keeps whatever is clipped: as a fill, an effect or a masked layer', async () => {
  const clipping = true
  const { layers } = await imported([
    rectangle,
    picture('Photo', 20, 10, { clipping }),
    { name: 'Off', clipping, hidden: true, adjustment: { type: 'threshold', level: 9 } },
    { name: 'Invert', clipping, adjustment: { type: 'invert' } },
    picture('Glow', 0, 0, { clipping, blendMode: 'color dodge' }),
    picture('Paint', 30, 20),
    picture('Grain', 28, 19, { clipping }),
  ])
  const [card, off, glow, , grain] = layers
  expect(layers.map(({ name }) => name)).toEqual(['Card', 'Off', 'Glow', 'Paint', 'Grain'])
  expect(card).toMatchObject({ x: 16, y: 8, width: 32, height: 16 })
  expect(card!.shape!.fills).toMatchObject([
    { color: '#ff0000' },
    { image: { src: 'Photo.png', transform: { cx: 6, cy: 4 } } },
    { type: 'invert' },
  ])
  expect(off!.visible).toBe(false)
  expect(glow).toMatchObject({ blendMode: 'color-dodge', masks: [{ shapeSource: { layerId: card!.id } }] })
  expect(grain!.masks).toMatchObject([{ textureSource: { src: 'Grain mask.png', offset: { x: 2, y: 1 } } }])
})

it('stands centred, scaled text on its baseline, in its own family', async () => {
  const style = { font: { name: 'Outfit-Bold' }, fontSize: 10, tracking: 100 }
  const text = { text: 'He is\rrisen', transform: [2, 0, 0, 2, 300, 200], style }
  const { layers } = await imported([{ text: { ...text, paragraphStyle: { justification: 'center' } } }])
  const { x, y, width, text: made } = layers[0]!
  expect([x + width / 2, y]).toEqual([300, 200])
  expect(made).toMatchObject({ content: 'He is\nrisen', fontFamily: 'Outfit', fontWeight: 700, fontStyle: 'normal' })
  expect(made).toMatchObject({ fontSize: 20, letterSpacing: 2, wrap: 'none' })
})

it('tells what will look different', async () => {
  const { manifest } = await imported([
    picture('Silk', 0, 0, { effects: { satin: { enabled: true } } }),
    { adjustment: { type: 'exposure', exposure: 1, offset: 0, gamma: 1 } },
  ])
  expect(listDifferences(manifest)).toEqual({ kept: ['exposure'], lost: ['satin'] })
})

it('lets shadows fall away from the light', () => {
  const distance = { units: 'Pixels' as const, value: 10 }
  const dropShadow = [
    { enabled: false, angle: 180, distance },
    { useGlobalLight: true, angle: 0, distance },
  ]
  const effects = mapPsdLayerEffects({ dropShadow, bevel: {} }, 90)!
  expect(effects.shadows).toMatchObject([{ offsetX: 10 }, { offsetY: 10 }])
  expect(effects).toMatchObject({ enabled_effects: ['bevel_emboss'], bevel_emboss: { style: 'inner_bevel' } })
})

it.each([
  ['', 'sans-serif', 400, 'normal'],
  ['Montserrat-SemiBoldItalic', 'Montserrat', 600, 'italic'],
  ['OpenSans-Regular', 'Open Sans', 400, 'normal'],
  ['Roboto-ExtraBold', 'Roboto', 800, 'normal'],
  ['MinionPro-BoldIt', 'Minion Pro', 700, 'italic'],
  ['Kanit', 'Kanit', 400, 'normal'],
  ['TimesNewRomanPS-BoldItalicMT', 'Times New Roman', 700, 'italic'],
])('resolves the font "%s"', async (name, family, weight, style) => {
  expect(await resolvePsdFont(name)).toMatchObject({ family, weight, style })
})

it.each([
  [{ autoLeading: false, leading: 24 }, 2],
  [{ autoLeading: false, leading: 200 }, 1.2],
  [{ leading: 24 }, 1.5],
])('takes the leading %o', async (leading, lineHeight) => {
  const text = { text: 'a', style: { fontSize: 12, ...leading }, paragraphStyle: { autoLeading: 1.5 } }
  expect(await mapPsdTextContent(text, 3)).toMatchObject({ lineHeight })
})

it.each([
  ['shellLower', 'shell-lower'],
  ['cylinder', 'bulge'],
] as const)('bends a text of the style "%s"', async (style, kind) => {
  expect(await mapPsdTextContent({ text: 'a', warp: { style, value: 30 } }, 1)).toMatchObject({ warp: { kind } })
})

it.each([
  [{ fr: 1, fg: 0.5, fb: 2 }, '#ff80ff'],
  [{ c: 255, m: 0, y: 0, k: 51 }, '#00cccc'],
  [{ h: 1 / 3, s: 1, b: 1 }, '#00ff00'],
])('reads the colour %o', (color, hex) => expect(psdColorToHex(color)).toBe(hex))

it('names only the channels that an adjustment has', () => {
  const adjustment = mapPsdAdjustment({ type: 'curves', channels: [[], [{ input: 1, output: 2 }]] })
  expect(adjustment).toEqual({ kind: 'curves', curves: { red: [{ input: 1, output: 2 }] } })
})

it('leaves an open path open', () => {
  expect(psdPathKnotsToSvgPath([path(corners.slice(0, 3), true)], origin).match(/[A-Z]/g)).toEqual(['M', 'C', 'C'])
})

it.each([
  ['turned', [0, 0, 0, 20, -10, 20, -10, 0], { cx: -5, cy: 10, scaleX: 2, scaleY: 1, rotation: 90 }],
  ['sheared', [0, 0, 10, 0, 15, 10, 5, 10], undefined],
  ['mirrored', [10, 0, 0, 0, 0, 10, 10, 10], undefined],
])('places a %s smart object', (_how, transform, placement) => {
  expect(smartObjectPlacement({ id: '', type: 'raster', transform, width: 10, height: 10 }, origin)).toEqual(placement)
})
