import { expect, test } from 'vitest'
import { offsetBoxPath, roundedRectPolygon, sideBorderPath, translateSvgPath, type Join } from './boxBorder.ts'
import { perimeterRuns, textBoxPerimeter } from './boxPerimeter.ts'
import { textBoxRects } from './textBoxRects.ts'

const box = { x: 0, y: 0, width: 100, height: 50 }

test('a walk round the box ends where it began', () => {
  const perimeter = textBoxPerimeter({ ...box, cornerRadius: 10 })
  expect(perimeter.length).toBeCloseTo(2 * 80 + 2 * 30 + 20 * Math.PI)
  expect(perimeter.at(0)).toMatchObject({ x: 10, y: 0 })
  expect(perimeter.at(perimeter.length)).toMatchObject({ x: 10, y: 0 })
  expect(perimeter.at(80 + 5 * Math.PI + 15)).toMatchObject({ x: 100, y: 25 })
  expect(perimeter.segmentAt(-1)).toBe(7)
})

test('sides that are on make stretches, also across the beginning', () => {
  const perimeter = textBoxPerimeter(box)
  expect(perimeterRuns(perimeter, { top: 2, left: 2 })).toEqual([[6, 7, 0]])
  expect(perimeterRuns(perimeter, { top: 2, bottom: 2 })).toEqual([[0], [4]])
  expect(perimeterRuns(perimeter, {})).toEqual([])
})

test('a border on one side is a strip, on all sides a ring', () => {
  expect(sideBorderPath(box, 0, { top: 4 }, 'miter')).toEqual({
    d: 'M0 -4L100 -4L100 0L0 0Z',
    kind: 'runs',
    subpaths: 1,
  })
  const ring = sideBorderPath(box, 1, { top: 4, right: 4, bottom: 4, left: 4 }, 'miter')
  expect(ring).toMatchObject({ kind: 'ring', d: 'M-5 -5L105 -5L105 55L-5 55Z', hole: 'M-1 -1L-1 51L101 51L101 -1Z' })
  expect(sideBorderPath(box, 0, {}).kind).toBe('none')
})

test.each<[Join, number, string]>([
  ['miter', 5, 'M-5 -5L105 -5L105 55L-5 55Z'],
  ['bevel', 5, 'M0 -5L100 -5L105 0L105 50L100 55L0 55L-5 50L-5 0Z'],
  ['round', 5, 'M0 -5L100 -5A5 5 0 0 1 105 0L105 50A5 5 0 0 1 100 55L0 55A5 5 0 0 1 -5 50L-5 0A5 5 0 0 1 0 -5Z'],
  ['round', -25, ''],
])('a %s box grown by %d', (join, offset, path) => {
  expect(offsetBoxPath(box, offset, true, join)).toBe(path)
})

test('paths move, and round corners get more points as they grow', () => {
  expect(translateSvgPath('M0 0 L10.12345 0 V5 Z', 1, 2)).toBe('M1,2L11.123,2V7Z')
  expect([1, 100].map((radius) => roundedRectPolygon(0, 0, 400, 400, radius).length / 2)).toEqual([21, 101])
})

test('lines of one width take that of the widest', () => {
  const line = (y: number, x: number, width: number) => ({ x, y, width, height: 10 })
  const layout = { lineBoxes: [line(0, 40, 100), line(10, 0, 180), line(20, 5, 180)], bounds: box }
  const spans = (scope: string) => textBoxRects(scope, layout, { padX: 2 })?.map(({ x, width }) => [x, width])
  expect(spans('lines-uniform')).toEqual(Array(3).fill([-2, 184]))
  expect(spans('lines-full')).toEqual(Array(3).fill([-2, 104]))
  expect(spans('content')).toEqual([[-2, 189]])
  expect(spans('glyph')).toBeUndefined()
})
