import { beforeEach, expect, it } from 'vitest'
import { createFill } from '../../fills/createFill.ts'
import { box, openSlides, slideOf } from '../../hooks/editorStore/storeFixture.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { createShapeLayer, createTextLayer } from '../../layers/factories.ts'
import type { Layer, TextRecord } from '../../layers/layer.ts'
import { applyStyleToRange, buildStructuredText } from '../../text/structuredText.ts'
import { applyTextStyle } from './applyTextStyle.ts'
import { getLayerColor, getLayerLine, withLayerColor, withLayerLine } from './layerPaint.ts'
import { placeGroup, quarterTurnBack, sizeAfresh, sizedPatch } from './transformEdits.ts'

const { getState, setState } = useEditorStore
const open = (layers: Layer[]) => openSlides([slideOf('s', { 'en.hd': layers })])
const layer = (id: string) => getState().layers.find((one) => one.id === id)!

it.each([
  [0, 270],
  [90, 0],
  [45, 315],
  [300, 210],
  [undefined, 270],
])('turns %s back to %s', (from, to) => expect(quarterTurnBack(from)).toBe(to))

const text = (fields: Partial<TextRecord> = {}): Layer => {
  const made = createTextLayer(0, 0, 'hello')
  return { ...made, id: 't', text: { ...made.text!, resize: 'fixed', ...fields } }
}
it('keeps proportions only while they are locked, and a typed height of a text', () => {
  const locked = box('a', { width: 1920, height: 1080, aspectLocked: true })
  expect(sizedPatch(locked, 'width', 960, 16 / 9)).toEqual({ width: 960, height: 540 })
  expect(sizedPatch(locked, 'height', 540, 16 / 9)).toEqual({ width: 960, height: 540 })
  expect(sizedPatch({ ...locked, aspectLocked: false }, 'width', 960, 16 / 9)).toEqual({ width: 960 })
  const growing = text({ resize: 'auto-height' })
  expect(sizedPatch(growing, 'height', 80, 1).text).toMatchObject({ content: 'hello', resize: 'fixed' })
  expect(sizedPatch(growing, 'width', 80, 1)).toEqual({ width: 80 })
})

it('moves and sizes what is in a group', () => {
  open([
    box('g', { type: 'group' }),
    box('a', { parentId: 'g', x: 100, y: 0, width: 100, height: 100 }),
    box('b', { parentId: 'g', x: 200, y: 0, width: 100, height: 100 }),
  ])
  placeGroup('g', { x: 0 })
  expect([layer('a').x, layer('b').x]).toEqual([0, 100])
  placeGroup('g', { width: 400 })
  expect([layer('a').width, layer('b').x, layer('b').height]).toEqual([200, 200, 100])
})

it('sizes what is in a group from where it began, whatever was typed on the way', () => {
  open([
    box('g', { type: 'group' }),
    box('a', { parentId: 'g', x: 0, y: 0, width: 600, height: 100 }),
    { ...text(), parentId: 'g', x: 600, y: 0, width: 200, height: 100 },
  ])
  const { fontSize } = layer('t').text!
  for (const width of [4, 40, 400, 800]) sizeAfresh('g width', () => placeGroup('g', { width }))
  expect([layer('a').width, layer('t').x, layer('t').width, layer('t').text!.fontSize]).toEqual([
    600,
    600,
    200,
    fontSize,
  ])
})

const gradient = createFill('gradient')
const colored = (color: string) => createFill('color', { color })
const shape = (fields: object): Layer => box('s', { shape: { type: 'rect', ...fields } })
it.each<[string, Layer, string | null]>([
  ['the colour on top', shape({ fills: [colored('#111111'), colored('#222222')] }), '#222222'],
  ['a colour below a gradient', shape({ fills: [colored('#111111'), gradient] }), '#111111'],
  ['no colour of a gradient', shape({ fills: [gradient] }), null],
  ['nothing', shape({ fills: [] }), 'transparent'],
  ['the single fill of an older file', shape({ fill: '#333333' }), '#333333'],
  ['letters', text({ fills: [colored('#444444')] }), '#444444'],
])('shows %s, and changes it', (_case, painted, color) => {
  expect(getLayerColor(painted)).toBe(color)
  expect(getLayerColor({ ...painted, ...withLayerColor(painted, '#abcdef') })).toBe('#abcdef')
})
it('unlinks a recoloured fill from its swatch, and recolours lines', () => {
  const linked = shape({ fills: [{ ...colored('#111111'), colorRef: { swatchId: 'x' } }] })
  expect(withLayerColor(linked, '#222222').shape!.fills![0]).not.toHaveProperty('colorRef')
  const line = createShapeLayer(0, 0, 'line')
  const changed = { ...line, ...withLayerLine(line, { color: '#ff0000', width: 7 }) }
  expect(getLayerLine(changed)).toMatchObject({ width: 7, paint: { color: '#ff0000' } })
})

const select = (startIndex: number, endIndex: number) =>
  setState({
    isTextEditing: true,
    textEditTargetId: 't',
    textSelection: { layerId: 't', startIndex, endIndex, formatting: {} },
    editorFormatCommand: null,
  })
beforeEach(() => setState({ isTextEditing: false, textSelection: null, editorFormatCommand: null }))

it('gives a look to the chosen letters only, and to a whole text in every letter', () => {
  const structuredText = applyStyleToRange(buildStructuredText('hello'), { start: 1, end: 3 }, { fontWeight: 900 })
  open([text({ structuredText })])
  const weightBefore = layer('t').text!.fontWeight
  select(1, 4)
  applyTextStyle('t', { fontWeight: '700' })
  expect(getState().editorFormatCommand).toEqual({ fontWeight: 700 })
  expect(getState().textSelection!.formatting).toMatchObject({ isBold: true })
  expect(layer('t').text!.fontWeight).toBe(weightBefore)
  applyTextStyle('t', { lineHeight: 2 })
  expect(layer('t').text!.lineHeight).toBe(2)

  select(0, 5)
  applyTextStyle('t', { fontWeight: 300 })
  expect(getState().editorFormatCommand).toBeNull()
  expect(layer('t').text!.fontWeight).toBe(300)
  expect(JSON.stringify(layer('t').text!.structuredText)).not.toContain('fontWeight')
})
