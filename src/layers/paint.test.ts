import { expect, it } from 'vitest'
import { createFill } from '../fills/createFill.ts'
import { createShapeLayer, createTextLayer } from './factories.ts'
import { normalizeBoxFill, setTextBoxBorder } from './boxPaint.ts'
import {
  applyFillSummaryToGlyphFill,
  getLayerFills,
  getPrimaryFillSummary,
  resolveFillColorRefs,
  withLayerFills,
} from './fillLists.ts'

it.each([
  ['repeat', { color: undefined }, { type: 'color', color: '#ffffff' }],
  ['gradient', { gradient: undefined }, null],
  ['blur', {}, null],
])('reduces a %s background', (type, fields, expected) => {
  expect(normalizeBoxFill(createFill(type, fields as never))).toEqual(expected)
})

it('keeps one border around a text box', () => {
  const text = createTextLayer(0, 0).text!
  const strokes = setTextBoxBorder(text, {})
  expect(strokes).toMatchObject([{ enabled: true, width: 2, placement: 'behind', scope: 'box' }])
  const changed = setTextBoxBorder({ ...text, strokes }, { width: 4 })
  expect(changed).toEqual([{ ...strokes[0], width: 4 }])
})

it('reads and writes fills where the type keeps them', () => {
  const shape = createShapeLayer(0, 0, 'rect')
  const fills = [createFill('color', { color: '#123456' })]
  const changed = { ...shape, ...withLayerFills(shape, fills) }
  expect(getLayerFills(changed)).toBe(fills)
  expect(changed.shape!.type).toBe('rect')
  expect(withLayerFills({ ...shape, type: 'frame' }, fills)).toEqual({ fills })
})

it('resolves only what refers to a swatch', () => {
  const plain = [createFill('gradient')]
  const resolve = () => '#00ff00'
  expect(resolveFillColorRefs(plain, resolve)).toBe(plain)
  const [first, second] = plain[0]!.gradient!.colorStops
  const colorStops = [first!, { ...second!, colorRef: { swatchId: 's' } as never }]
  const [fill] = resolveFillColorRefs([{ ...plain[0]!, gradient: { ...plain[0]!.gradient!, colorStops } }], resolve)
  expect(fill!.gradient!.colorStops.map((stop) => stop.color)).toEqual([first!.color, '#00ff00'])
})

it('writes a summary to the letters and leaves the box behind them', () => {
  const box = createFill('color', { color: '#000000', scope: 'box' })
  const { fills } = applyFillSummaryToGlyphFill({ fills: [box] }, { type: 'image', image: { src: 'a', fit: 'none' } })
  expect(fills).toMatchObject([box, { type: 'image', visible: true, image: { src: 'a', fit: 'cover' } }])
  expect(getPrimaryFillSummary({ fills })).toMatchObject({ type: 'image', image: { src: 'a', fit: 'cover' } })
  const bare = { ...createFill('gradient'), gradient: undefined } as never
  expect(getPrimaryFillSummary({ fills: [bare] })).toMatchObject({ type: 'color' })
})
