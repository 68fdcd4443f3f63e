import { expect, it, vi } from 'vitest'
import { createFill } from '../../fills/createFill.ts'
import { getEffectEntry } from '../../fills/effectCatalog.ts'
import type { Fill } from '../../fills/fill.ts'
import { box, openSlides, slideOf } from '../../hooks/editorStore/storeFixture.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { createShapeLayer, createTextLayer } from '../../layers/factories.ts'
import { buildNewLayerFromAsset } from '../../layers/fromSwatch.ts'
import type { Layer } from '../../layers/layer.ts'
import { copyLayerStyle, pasteLayerStyle } from '../../layers/layerStylePayload.ts'
import { createStroke } from '../../fills/createFill.ts'
import { buildClipPreviewFilter, formatClipTime, parseClipTime, withTrimAt } from './clip/clipTime.ts'
import { paletteRules } from './fills/animatedEditors.tsx'
import { effectValues, repeaterWith, withEffectValues } from './fills/effectEditors.tsx'
import { layerFillStack, stackOperations } from './fills/fillStack.ts'
import { withBinding, withMedia } from './fills/mediaEdits.ts'
import { slidesToShowOn } from './fills/SlideSourcePickerDialog.tsx'
import { handleMaskKey } from './masks/maskKeys.ts'
import { fittedToCanvasWidth } from './styles/fitToCanvas.ts'
import { paletteSwatchesOf, styleSwatchOf } from './styles/styleSwatches.ts'
import { scopedShadowList } from './text/scopedShadows.ts'

vi.mock('../../renderer/engine/registry.ts', () => ({}))

const { getState } = useEditorStore
const painted = (color: string, fields?: Partial<Fill>) => createFill('color', { color, ...fields })

it('deletes the single fill of an older shape for good', () => {
  openSlides([
    slideOf('s', {
      'en.hd': [box('a', { type: 'shape', shape: { type: 'rect', fillType: 'color', fill: '#ff0000' } })],
    }),
  ])
  const stack = layerFillStack('a')
  stackOperations(stack).duplicate(stack.read()[0]!.id)
  expect(stack.read().map(({ color }) => color)).toEqual(['#ff0000', '#ff0000'])
  for (const { id } of stack.read()) stackOperations(stack).remove(id)
  expect(stack.read()).toEqual([])
})

it('writes an effect into both of its records, with its swatch, and leaves its drift alone', () => {
  const [entry, drift, colorRef] = [getEffectEntry('glow')!, { size: { amount: 0.1, period: 4 } }, { swatchId: 's' }]
  const glow = createFill('glow')
  const bound = {
    ...glow,
    ...withEffectValues({ ...glow, effect: { ...glow.effect!, drift } }, entry, { color: '#123456', colorRef }),
  }
  expect(bound).toMatchObject({
    glow: { color: '#123456', colorRef, source: 'edge' },
    effect: { drift, params: { color: { color: '#123456', colorRef } } },
  })
  const unbound = { ...bound, ...withEffectValues(bound, entry, { color: '#000000', colorRef: undefined }) }
  expect([effectValues(unbound, entry)['colorRef'], unbound.effect!.params['color']]).toEqual([undefined, '#000000'])
})

it('completes the record of a repeater field by field', () =>
  expect(repeaterWith({ step: { scale: 0.2 } as never }, { columns: 4.6, 'opacity.end': 0.4 })).toMatchObject({
    columns: 5,
    step: { scale: 0.2, rotation: 0 },
    opacity: { start: 1, end: 0.4 },
  }))

it('keeps the fixed colours of a palette, and its run within bounds', () => {
  const rulesAt = (count: number) => paletteRules({ fixed: ['Back'], list: { label: 'Heat', min: 1, max: 2 } }, count)
  expect([
    rulesAt(2).mayRemove(1),
    rulesAt(3).mayRemove(0),
    rulesAt(3).mayRemove(1),
    rulesAt(2).mayAdd,
    rulesAt(3).mayAdd,
  ]).toEqual([false, false, true, true, false])
})

it('begins a new clip untrimmed, and a bound picture unplaced', () => {
  const clip = createFill('video', {
    video: { src: 'a', assetHash: 'h', startTime: 2, posterTime: 3, fit: 'fill', volume: 0.5 },
  })
  expect(withMedia(clip, { src: 'b' })).toEqual({ video: { src: 'b', fit: 'cover', volume: 0.5 } })
  const bound = withBinding({ src: 'a', transform: { cx: 1, cy: 1 } }, { providerId: 'p', variableId: 'v' })
  expect([Object.keys(bound), withBinding(bound, null)]).toEqual([
    ['src', 'fit', 'assetRef'],
    { src: 'a', fit: 'contain' },
  ])
})

it('offers no slide that would draw itself', () => {
  const showing = (slideId: string) => {
    const image = { source: { kind: 'slide-render' as const, ref: { literal: { fileId: 'f', slideId } } } }
    return {
      'en.hd': [
        box(`shows ${slideId}`, { type: 'shape', shape: { type: 'rect', fills: [createFill('image', { image })] } }),
      ],
    }
  }
  const slides = [
    slideOf('c', showing('b')),
    slideOf('a', showing('d')),
    slideOf('b', showing('a')),
    slideOf('d', { 'en.hd': [] }),
  ]
  expect(slidesToShowOn('a', slides).map(({ id }) => id)).toEqual(['d'])
})

it.each([
  ['0:10.05', 10.2],
  ['1:05.150', 65.15],
  [formatClipTime(59.9996), 60],
  [' 12.5 ', 12.5],
  ['0:60', null],
  ['-1', null],
  ['', null],
])('reads the time "%s" at 25 frames a second', (text, seconds) => expect(parseClipTime(text, 25)).toBe(seconds))

it('lets no end of a trim pass the other', () => {
  const trim = { startTime: 1, endTime: 4 }
  expect(
    [withTrimAt(trim, 'startTime', 9, 5), withTrimAt(trim, 'endTime', 0, 5), withTrimAt(trim, 'endTime', 9, 5)].map(
      Object.values,
    ),
  ).toEqual([
    [3.95, 4],
    [1, 1.05],
    [1, 5],
  ])
  const fills = [
    createFill('blur'),
    createFill('invert', { visible: false }),
    createFill('brightness-contrast', { brightnessContrast: { contrast: -20 } }),
  ]
  expect(buildClipPreviewFilter(fills)).toBe('blur(5px) contrast(0.800)')
})

it.each<[string, string, object]>([
  ['mask-eraser', ']', { size: 65 }],
  ['mask-eraser', '}', { hardness: 1 }],
  ['mask-eraser', '5', { opacity: 0.5 }],
  ['mask-eraser', 'X', { mode: 'reveal', tool: 'mask-brush' }],
  ['mask-wand', 'x', { mode: 'reveal', tool: 'mask-wand' }],
  ['select', ']', { size: 50 }],
])('with the tool %s, takes "%s"', (tool, key, after) => {
  getState().setMaskBrushSettings({ size: 50, hardness: 0.95, opacity: 1, mode: 'hide' })
  getState().setActiveTool(tool)
  handleMaskKey({ key, ctrlKey: false, metaKey: false, altKey: false })
  expect({ ...getState().maskBrushSettings, tool: getState().activeTool }).toMatchObject(after)
})

it('reorders the shadows of the letters around that of the box', () => {
  const shadows = ['A', 'B', 'C'].map((id) => ({ id, enabled: true, scope: id === 'B' ? 'box' : 'glyph', color: id }))
  expect(scopedShadowList({ shadows }, 'glyph').reorderShadow('C', 'A')).toMatchObject({
    shadows: shadows.toReversed(),
    shadowColor: 'C',
  })
})

const words = createTextLayer(0, 0, 'Words')
const shape: Layer = { ...createShapeLayer(0, 0, 'rect'), name: 'Bar', opacity: 0.5, effects: { bevelEnabled: true } }
shape.shape = {
  ...shape.shape!,
  cornerRadius: 9,
  fills: [painted('#ff0000')],
  strokes: [createStroke(painted('#00ff00'), { width: 7 })],
}

it('pastes the look of a shape on a text and back, with ids of their own and without the other’s content', () => {
  const onText = pasteLayerStyle(words, copyLayerStyle(shape))!
  expect(onText).toMatchObject({
    opacity: 0.5,
    effects: shape.effects,
    text: { content: 'Words', fills: [{ color: '#ff0000' }], strokes: [{ width: 7 }] },
  })
  expect([onText.shape, onText.text!.fills![0]!.id === shape.shape!.fills![0]!.id]).toEqual([undefined, false])
  const boxed = {
    ...words,
    text: { ...words.text!, fills: [painted('#0000ff'), painted('#000000', { scope: 'box' })] },
  }
  expect(pasteLayerStyle(shape, copyLayerStyle(boxed))!.shape).toMatchObject({
    cornerRadius: 9,
    fills: [{ color: '#0000ff' }],
  })
  expect(pasteLayerStyle(box('picture', { type: 'image', shape: undefined }), { fills: shape.shape!.fills })).toBeNull()
})

it('saves a style that makes the same shape again, and only the colours that the project lacks', () => {
  const swatch = styleSwatchOf(shape, 'shape-style', {})
  expect(buildNewLayerFromAsset(swatch, { canvasCenter: { x: 0, y: 0 } })).toMatchObject({
    opacity: 0.5,
    shape: { cornerRadius: 9, strokeWidth: 7, fills: [{ color: '#ff0000' }] },
  })
  const [red, green] = paletteSwatchesOf([shape, shape], {})
  expect([red!.value, green!.value, paletteSwatchesOf([shape], { red: red! }).length]).toEqual([
    '#ff0000',
    '#00ff00',
    1,
  ])
})

it('fits a text to the width of the canvas', () =>
  expect(
    fittedToCanvasWidth(
      { ...words, width: 400, height: 50, text: { ...words.text!, fontSize: 40 } },
      { width: 1920, height: 1080 },
    ),
  ).toMatchObject({ x: 144, width: 1632, text: { fontSize: 163 } }))
