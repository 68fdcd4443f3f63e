import { afterEach, expect, it, vi } from 'vitest'
import type { Fill } from '../../fills/fill.ts'
import { createTextLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import { isStyledUnitBuildsEnabled, setStyledUnitBuilds, subscribeStyledUnitBuilds } from './styledUnitSwitch.ts'
import { buildUnitRanges, computeVisualRuns, mergeLigatureUnits, splitLinesIntoBuildUnits } from './unitBoxes.ts'
import { resolveBuildUnitSupport } from './unitSupport.ts'

const font = { letterSpacing: 0 }
/** Every letter is 10 wide. */
const measure = (text: string) => Array.from(text).length * 10
const split = (text: string, granularity: string) =>
  splitLinesIntoBuildUnits([{ text, inkWidth: measure(text) }], granularity, font, measure)

afterEach(() => setStyledUnitBuilds(false))

it('never splits what a reader sees as one letter, and never counts spaces', () => {
  expect(buildUnitRanges('cafe\u0301', 'char')).toHaveLength(4)
  expect(buildUnitRanges('👍🏽', 'char')).toHaveLength(1)
  expect(buildUnitRanges('  a  bc ', 'word')).toEqual([
    [2, 3],
    [5, 7],
  ])
  expect(split('   ', 'line')).toBeNull()
  expect(split('a'.repeat(240), 'char')).toHaveLength(240)
  expect(split('a'.repeat(241), 'char')).toBeNull()
})

it('finds words where they stand in text that runs both ways', () => {
  expect(computeVisualRuns('plain text', font, measure)).toEqual([{ start: 0, end: 10, x: 0, rtl: false }])
  const places = split('ab שלום 12 עולם cd', 'word')!.map(({ text, x }) => [text, x])
  expect(places).toEqual([
    ['ab', 0],
    ['שלום', 110],
    ['12', 80],
    ['עולם', 30],
    ['cd', 160],
  ])
})

it('keeps ligatures whole on one line only', () => {
  const f = { lineIndex: 0, x: 0, width: 10, text: 'f' }
  expect(mergeLigatureUnits([f, { ...f, x: 12, text: 'i' }])).toEqual([{ ...f, width: 22, text: 'fi' }])
  expect(mergeLigatureUnits([f, { ...f, lineIndex: 1, text: 'i' }])).toHaveLength(2)
  expect(mergeLigatureUnits([f, { ...f, x: 14, text: 'i' }])).toHaveLength(2)
})

it('says which text can come in pieces, and why not', () => {
  const text = createTextLayer(0, 0, 'words')
  const withText = (fields: object): Layer => ({ ...text, text: { ...text.text!, ...fields } })
  const fill = (type: string, more = {}): Fill[] => [{ id: type, type, visible: true, opacity: 1, ...more } as Fill]
  const shadows = [{ id: 's', enabled: true, color: '#000' }]
  const layout = { lineSpaceBefore: [0, 8], lineIndent: [0] }
  const ask = (layer: Layer, granularity: string, styledUnits = false, lines: typeof layout | null = null) =>
    resolveBuildUnitSupport(layer, { granularity }, lines, { styledUnits })
  expect(ask(text, 'block', true)).toEqual({ units: false, reason: null })
  expect(ask(text, 'char')).toEqual({ units: true, reason: null })
  expect(ask(text, 'char', false, layout).reason).toBe('paragraph')
  expect(ask({ ...text, pivotOverride: { x: 0, y: 0 } }, 'char', false, layout).units).toBe(true)
  expect(ask(withText({ fills: [] }), 'char').reason).toBe('gradient')
  const shadowed = { ...text, effects: { shadows } }
  expect(ask(shadowed, 'char').reason).toBe('shadow')
  expect(ask(shadowed, 'char', true)).toMatchObject({ units: true, via: 'plates', granularity: 'char' })
  expect(ask({ ...shadowed, blendMode: 'multiply' }, 'char', true).units).toBe(false)
  expect(ask(withText({ fills: fill('image') }), 'char', true)).toMatchObject({
    reason: 'precomp',
    granularity: 'word',
  })
  expect(ask(withText({ fills: fill('image') }), 'word', true)).toMatchObject({ reason: null, granularity: 'word' })
  expect(ask(withText({ fills: fill('video') }), 'word', true).units).toBe(false)
})

it('tells of the switch only when it changes', () => {
  const listener = vi.fn()
  const stop = subscribeStyledUnitBuilds(listener)
  setStyledUnitBuilds(false)
  setStyledUnitBuilds(true)
  setStyledUnitBuilds(true)
  expect([listener.mock.calls, isStyledUnitBuildsEnabled()]).toEqual([[[true]], true])
  stop()
})
