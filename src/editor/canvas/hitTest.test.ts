import { expect, it } from 'vitest'
import { box } from '../../hooks/editorStore/storeFixture.ts'
import { createTextLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import { findLayersAt, findTopLayerAt, hitTestLayers, type HitOptions } from './hitTest.ts'

const below = box('below', { width: 400, height: 400 })
const square = (fields: Partial<Layer> = {}) =>
  box('top', { x: 100, y: 100, width: 100, height: 100, zIndex: 1, ...fields })

it.each<[string, Partial<Layer>, [number, number], HitOptions, string]>([
  ['the topmost', {}, [150, 150], {}, 'top'],
  ['beside the corner of a turned one', { rotation: 45 }, [102, 102], {}, 'below'],
  ['where a turned one reaches beyond its box', { rotation: 45 }, [150, 85], {}, 'top'],
  ['turned about its own pivot', { rotation: 90, pivotOverride: { x: 0, y: 0 } }, [50, 150], {}, 'top'],
  ['past a locked one', { locked: true }, [150, 150], {}, 'below'],
  ['a locked one that is asked for', { locked: true }, [150, 150], { skipLocked: false }, 'top'],
  ['past a hidden one', { visible: false }, [150, 150], {}, 'below'],
])('finds %s', (_name, fields, [x, y], options, expected) => {
  expect(findTopLayerAt([square(fields), below], x, y, options)?.id).toBe(expected)
})

it('what lies in a hidden or locked group can not be pressed, nor what its frame cuts off', () => {
  const group = box('g', { type: 'group', locked: true })
  const frame = { clipChildren: true, layout: 'free', gap: 0, padding: { top: 0, right: 0, bottom: 0, left: 0 } }
  const holder = box('f', { type: 'frame', x: 300, width: 50, height: 50, frame })
  const layers = [group, holder, square({ parentId: 'g' }), box('in frame', { parentId: 'f', zIndex: 2 })]
  expect(findTopLayerAt(layers, 150, 150, { skipGroups: true })).toBeNull()
  expect(findLayersAt(layers, 340, 40).map(({ id }) => id)).toEqual(['in frame', 'f'])
  expect(findTopLayerAt(layers, 380, 40)).toBeNull()
})

it('a press goes through what is clear, and stops at letters', () => {
  const text: Layer = { ...createTextLayer(0, 0, 'Hi'), id: 'text', width: 400, height: 400, zIndex: 2 }
  const layers = [below, square(), text]
  const pressed = (x: number, y: number, opaque: string[]) =>
    hitTestLayers(layers, x, y, { alphaAtPoint: (id) => (opaque.includes(id) ? 255 : 0) })?.id
  expect(pressed(10, 20, ['below'])).toBe('text')
  expect(pressed(150, 150, ['top', 'below'])).toBe('top')
  expect(pressed(150, 150, ['below'])).toBe('below')
  expect(pressed(150, 150, [])).toBe('text')
})

it.each([
  ['en', 'below'],
  ['de', 'text'],
])('a press meets the letters that are shown in "%s"', (activeLanguage, expected) => {
  const values = { en: 'Hi', de: 'Herzlich willkommen' }
  const text: Layer = { ...createTextLayer(0, 0, { literal: { values } }), id: 'text', width: 400, zIndex: 2 }
  const engine = { alphaAtPoint: () => 255 }
  expect(hitTestLayers([below, text], 200, 20, engine, { languages: { activeLanguage } })?.id).toBe(expected)
})

it('text on a circle is pressed at its letters', () => {
  const path = { radius: 100, direction: 'cw' }
  const round = createTextLayer(0, 0, 'MMM')
  const text: Layer = { ...round, width: 300, height: 300, text: { ...round.text!, align: 'center', path } }
  expect(findTopLayerAt([text], 150, 45)).toBe(text)
  expect(findTopLayerAt([text], 150, 150)).toBeNull()
})

it('a thin line is pressed from beside it, and only there', () => {
  const line = box('line', { x: 100, y: 200, width: 200, height: 1, type: 'vector', zIndex: 3 })
  const near = (x: number, y: number) => {
    const radii: number[] = []
    const engine = {
      alphaAtPoint: (id: string, _x: number, _y: number, radius = 0) => (radii.push(radius), id === 'line' ? 255 : 0),
    }
    return [hitTestLayers([line, square()], x, y, engine, { lineReach: 8 })?.id, radii[0]]
  }
  expect(near(150, 206)).toEqual(['line', 8])
  expect(near(150, 190)[0]).toBeUndefined()
})
