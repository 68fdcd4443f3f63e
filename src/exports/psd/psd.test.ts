import { readPsd, writePsd } from 'ag-psd'
import { expect, it } from 'vitest'
import { createFill, createStroke } from '../../fills/createFill.ts'
import { createShapeLayer, createTextLayer } from '../../layers/factories.ts'
import type { Layer, VectorRecord } from '../../layers/layer.ts'
import { withRowsAsEffects } from './effectRows.ts'
import { buildPsdLayerEffects } from './layerEffects.ts'
import { getFormatAbbreviation, getProjectAbbreviation, psdFileName } from './psdNames.ts'
import { vectorDataOf, vectorLayerToPsdPaths } from './vectorData.ts'
import { buildPostScriptFontName } from './vocabulary.ts'

const square = createShapeLayer(10, 20, 'rect')
const vector = (record: VectorRecord): Layer => ({
  ...square,
  type: 'vector',
  shape: undefined,
  width: 200,
  height: 50,
  vector: record,
})

it.each([
  [600, 'italic', 'OpenSans-SemiBoldItalic'],
  ['bold', 'normal', 'OpenSans-Bold'],
  [450, undefined, 'OpenSans-Regular'],
  ['400', 'Italic', 'OpenSans-Italic'],
])('names the face of weight %s and style %s', (weight, style, name) => {
  expect(buildPostScriptFontName('Open Sans', weight, style)).toBe(name)
})

it('names files after project, slide and format', () => {
  const projects = ['Christmas Eve Service at the Chapel', '2025', '', 'Night of Worship 19']
  expect(projects.map(getProjectAbbreviation)).toEqual(['CESA', '25', 'PRJ', 'NOW19'])
  expect(['social-square', 'hd', '4x3-classic', 'x'].map(getFormatAbbreviation)).toEqual(['SQ', 'HD', '43', 'X'])
  const slide = { slideName: 'Café & Crème', slideNumber: 3, variantKey: 'en.vertical.main' } as const
  expect(psdFileName('Easter 2024', slide)).toBe('E24_Caf-Cr-me_V03.psd')
})

it('writes every effect so that it is read back', () => {
  const names = ['innerShadow', 'outerGlow', 'innerGlow', 'bevel', 'colorOverlay', 'gradientOverlay', 'stroke', 'satin']
  const switches = Object.fromEntries(names.map((name) => [`${name}Enabled`, true]))
  const fields = { stroke: '#0000ff', bevelAngle: 0, bevelHighlightOpacity: 0, gradientOverlayType: 'angular' }
  const gradientOverlayColors = [{ color: '#ff0000', location: 50 }]
  const effects = buildPsdLayerEffects({ ...square, effects: { ...switches, ...fields, gradientOverlayColors } }, {})
  const psd = readPsd(writePsd({ width: 1, height: 1, children: [{ effects }] }), {
    skipCompositeImageData: true,
    skipLayerImageData: true,
  })
  expect(psd.children![0]!.effects).toMatchObject({
    innerShadow: [{ size: { value: 10 }, blendMode: 'multiply' }],
    outerGlow: { blendMode: 'screen' },
    innerGlow: { source: 'edge' },
    bevel: { angle: 120, highlightOpacity: 0, strength: 1, style: 'inner bevel' },
    solidFill: [{ opacity: 1 }],
    gradientOverlay: [{ type: 'angle', scale: 1, gradient: { colorStops: [{ location: 0.5 }] } }],
    stroke: [{ position: 'outside', color: { b: 255 } }],
    satin: { enabled: true },
  })
})

it.each([
  ['a stroke without a colour', { strokeEnabled: true }],
  ['a long shadow', { outerGlowEnabled: true, shadows: [{ enabled: true, transform: { kind: 'long' } }] }],
])('has no styles for %s', (_name, effects) => {
  expect(buildPsdLayerEffects({ ...square, effects }, {})).toBeUndefined()
})

it('takes glow and bevel rows out of the fills, into styles', () => {
  const later = createFill('glow', { opacity: 0.5, glow: { size: 30, intensity: 80 } })
  const fills = [createFill('color'), createFill('glow'), later, createFill('bevel-emboss')]
  const effects = { bevelSize: 12, outerGlowEnabled: false }
  const layer = withRowsAsEffects({ ...square, shape: { type: 'rect', fills }, effects })
  expect(layer.shape!.fills).toEqual([fills[0]])
  expect(buildPsdLayerEffects(layer, {})).toMatchObject({
    outerGlow: { size: { value: 30 }, opacity: 0.4 },
    bevel: { size: { value: 12 } },
  })
})

it('keeps the outline of letters when they are edited', () => {
  const strokes = [createStroke(createFill('color', { color: '#ff0000' }), { width: 6, opacity: 0.5 })]
  const words = createTextLayer(0, 0, 'Hope')
  const layer = withRowsAsEffects({ ...words, text: { ...words.text!, strokes } })
  expect(layer.text!.strokes).toEqual([])
  expect(buildPsdLayerEffects(layer, {})!.stroke).toMatchObject([
    { size: { value: 6 }, opacity: 0.5, position: 'outside', color: { r: 255, g: 0 } },
  ])
})

it('brings an outline from its own units into the document', () => {
  const paths = vectorLayerToPsdPaths(
    vector({ pathData: 'M0 0 Q30 60 90 0 L0 0 Z M5 5 Z', originalBounds: { width: 100, height: 100 } }),
  )
  expect(paths).toMatchObject([
    { open: false, knots: [{ points: [10, 20, 10, 20, 50, 40] }, { points: [110, 40, 190, 20, 190, 20] }] },
  ])
})

it('gives vector data only where they say all of the look', () => {
  const record = {
    pathData: 'M0 0H9V9Z',
    strokeEnabled: true,
    stroke: '#000000',
    strokeWidth: 2,
    strokeDashArray: [6, 3],
  }
  expect(vectorDataOf(vector(record), {}).vectorStroke).toMatchObject({
    fillEnabled: false,
    lineDashSet: [{ value: 6 }, { value: 3 }],
  })
  expect(vectorDataOf(vector({ ...record, fills: [createFill('image')] }), {})).toEqual({})
})
