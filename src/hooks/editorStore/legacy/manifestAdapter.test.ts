import { afterEach, expect, it, vi } from 'vitest'
import { adaptManifestLayers } from './manifestAdapter.ts'
import { adjustmentToEffectFill, buildEffectFills, readAffectingAdjustments } from './manifestAdjustments.ts'
import { buildLayerEffectFills, manifestGradient } from './manifestStyles.ts'
import { colorValueToHex, parsePostScriptFontName } from './manifestValues.ts'

afterEach(() => void vi.restoreAllMocks())

it.each([
  ['OpenSans-BoldItalic', 'Open Sans', 'italic', 700],
  ['Montserrat-SemiBold', 'Montserrat', 'normal', 600],
  ['Arial', 'Arial', 'normal', 400],
  ['Kit-Regular', 'K', 'italic', 400],
])('reads the font name %s', (name, family, style, weight) => {
  expect(parsePostScriptFontName(name)).toEqual({ family, style, weight })
})

it('finds parents by their names, groups first', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const layers = adaptManifestLayers({
    layers: [
      {
        id: 'text',
        name: 'Title',
        type: 'text',
        zIndex: 3,
        content: { text: 'Hi', color: { r: 255, g: 128.4, b: 0 } },
      },
      { id: 'group', name: 'Title', type: 'group', zIndex: 2 },
      { id: 'child', name: 'Child', type: 'text', zIndex: 1, parentId: 'Title' },
      { id: 'lost', name: 'Lost', type: 'text', zIndex: 0, parentId: 'Gone' },
      { id: 'clip', name: 'Clip', type: 'image', isClippingImage: true },
    ],
  })
  expect(layers.map((layer) => [layer.id, layer.parentId])).toEqual([
    ['lost', 'Gone'],
    ['child', 'group'],
    ['group', undefined],
    ['text', undefined],
  ])
  expect(layers[3]!.text!.fills![0]!.color).toBe('#ff8000')
  expect(warn).toHaveBeenCalledOnce()
  expect(colorValueToHex(null)).toBe('#000000')
})

it('reads adjustments in the units of who asks', () => {
  const layer = { customData: { affecting_adjustments: [{ kind: 'brightnessContrast', brightness: 75 }] } }
  expect(readAffectingAdjustments(layer)).toMatchObject([{ brightness: 0.5, contrast: 0 }])
  expect(buildEffectFills(layer)).toMatchObject([
    { brightnessContrast: { brightness: 75 }, effect: { params: { brightness: 75 } } },
  ])
})

it.each([
  [{ kind: 'threshold' }, { threshold: { level: 128 } }],
  [{ kind: 'posterize' }, { posterize: { levels: 4 } }],
  [{ kind: 'levels', levels: { rgb: { inputMin: 9 } } }, { levels: { composite: { inputBlack: 9 } } }],
  [{ kind: 'curves', curves: { red: [[20, 10]] } }, { curves: { red: [{ input: 10, output: 20 }] } }],
  [{ kind: 'blackWhite' }, { type: 'gradient-map', gradientMap: { reversed: false } }],
])('turns the adjustment %j into an effect row', (entry, fill) => {
  expect(adjustmentToEffectFill(entry)).toMatchObject(fill)
})

it('leaves adjustments without effect out, and takes a missing overlay opacity as full', () => {
  expect([{ kind: 'brightnessContrast' }, { kind: 'unheard' }].map(adjustmentToEffectFill)).toEqual([null, null])
  const gradient = { colors: [{ color: '#fff', location: 50 }] }
  expect(buildLayerEffectFills({ gradient_overlay: { enabled: true, opacity: 0, gradient } })).toMatchObject([
    { opacity: 1, gradient: { type: 'linear', colorStops: [{ offset: 0.5 }] } },
  ])
})

it.each([
  ['linear', [0.25, 0.75]],
  ['radial', [0, 0.5]],
])('shrinks a %s gradient as its scale says', (type, offsets) => {
  const colors = [0, 100].map((location) => ({ color: '#fff', location }))
  expect(manifestGradient({ type, scale: 50, colors }).colorStops.map(({ offset }) => offset)).toEqual(offsets)
})

it('leaves out what it cannot read, and keeps the rest', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const odd = { name: 'Odd', type: 'text', affectingAdjustments: [{}], content: { text: 5 } }
  const layers = [null, odd, { name: 'Fine', type: 'group' }] as never
  expect(adaptManifestLayers({ layers })).toMatchObject([{ name: 'Fine' }])
  expect(warn).toHaveBeenCalledTimes(2)
  expect(adaptManifestLayers({} as never)).toEqual([])
})

it('leaves an empty picture where a file is known to be nowhere, and no address of this computer', () => {
  const layers = [{ name: 'Gone', type: 'image', file_path: 'gone.jpg' }]
  const context = { assetBaseUrl: 'hesk-asset://local/designs', localAssetMap: { 'gone.jpg': '' } }
  expect(adaptManifestLayers({ layers } as never, context)).toMatchObject([
    { name: 'Gone', shape: { fills: [{ type: 'image', image: { src: '' } }] } },
  ])
})

it('takes over what layered files say of their layers', () => {
  const bounds = { x: 100, y: 50, width: 40, height: 20 }
  const common = { name: 'Layer', bounds }
  const asset = { file_path: 'photo.png' }
  const shadow = { id: 's', enabled: true, scope: 'glyph', blur: 4, angle: 90, distance: 3 }
  const context = { localAssetMap: { 'photo.png': 'blob:photo' } }
  const [frame, inside, box, path, words] = adaptManifestLayers(
    {
      layers: [
        { ...common, id: 'frame', type: 'frame', zIndex: 0, bounds: { ...bounds, x: 90, y: 40 } },
        { ...common, id: 'photo', type: 'image', zIndex: 1, parentGroup: 'frame', assets: [asset] },
        {
          ...common,
          type: 'shape',
          zIndex: 2,
          shape_data: { type: 'circle', fill: '#ff0000', stroke: '#00ff00', strokeWidth: 2 },
          effects: { shadows: [shadow], stroke: { enabled: true, size: 3, color: '#0000ff' } },
        },
        {
          ...common,
          type: 'vector',
          zIndex: 3,
          vector_data: {
            pathData: 'M0 0 L9 9 Z',
            gradient: { colors: [{ color: '#fff', location: 0 }], reverse: true },
            imageFill: { ...asset, fit: 'none', position: { x: 5, y: 5 }, naturalWidth: 10, naturalHeight: 10 },
          },
        },
        {
          ...common,
          type: 'text',
          zIndex: 4,
          flipHorizontal: true,
          content: {
            text: 'Go now',
            font: { family: 'OpenSans-Bold', size: 20 },
            formatting: { letterSpacing: 0.1, textTransform: 'uppercase' },
            textRuns: [{ start_index: 3, end_index: 6, color: '#ff0000' }],
          },
        },
      ],
    },
    context,
  )
  expect(frame).toMatchObject({ type: 'frame', x: 90, frame: { clipChildren: true } })
  expect(inside).toMatchObject({
    x: 10,
    y: 10,
    parentId: 'frame',
    shape: { fills: [{ image: { src: 'blob:photo' } }] },
  })
  expect(box).toMatchObject({
    shape: { type: 'circle', fills: [{ color: '#ff0000' }], strokes: [{ width: 2 }, { width: 3 }] },
    effects: { shadows: [shadow] },
  })
  expect(path!.vector!.fills).toMatchObject([
    { gradient: { colorStops: [{ offset: 1 }] } },
    { image: { src: 'blob:photo', transform: { cx: 10, cy: 10 } } },
  ])
  expect(words).toMatchObject({
    flipX: true,
    text: { fontFamily: 'Open Sans', fontWeight: 700, fontSize: 20, letterSpacing: 2, textCase: 'upper' },
  })
  expect(JSON.stringify(words!.text!.structuredText)).toContain('"fill":"#ff0000"')
})
