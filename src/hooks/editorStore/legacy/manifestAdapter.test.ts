import { expect, it, vi } from 'vitest'
import { adaptManifestLayers, buildLayerEffectFills } from './manifestAdapter.ts'
import { adjustmentToEffectFill, buildEffectFills, readAffectingAdjustments } from './manifestAdjustments.ts'
import { colorValueToHex, parsePostScriptFontName } from './manifestValues.ts'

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
