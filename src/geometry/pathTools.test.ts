import { expect, it } from 'vitest'
import { readFigures } from './figures.ts'
import { arcToCubicSegments, parseSvgPathData, readPath } from './pathData.ts'
import {
  blobPath,
  createSeededRandom,
  ellipseArcSegments,
  ellipseSectorPath,
  flattenPathData,
  roundPolygonCorners,
  trimPathData,
} from './pathTools.ts'

it.each([
  ['M10,20L30,40', ['M 10 20', 'L 30 40']],
  ['M 10 20 30 40', ['M 10 20', 'L 30 40']],
  ['M10 20L5e', ['M 10 20']],
  ['M0 0 z 5', ['M 0 0', 'z ']],
  ['a25 25 0 1150 50', ['a 25 25 0 1 1 50 50']],
  ['m1-2.5.5 1e1', ['m 1 -2.5', 'l 0.5 10']],
  ['12 M0 0', []],
])('reads %s', (text, wanted) => {
  expect(parseSvgPathData(text).map(({ type, values }) => `${type} ${values.join(' ')}`)).toEqual(wanted)
})

it('turns relative, smooth and arc commands into plain ones', () => {
  expect(readPath('m10 10 h5 v5 z l1 1')).toEqual({
    cmds: ['M', 'L', 'L', 'Z', 'M', 'L'],
    crds: [10, 10, 15, 10, 15, 15, 10, 10, 11, 11],
  })
  expect(readPath('M0 0 L5 5 S10 0 10 5').crds.slice(4, 6)).toEqual([5, 5])
  expect(readPath('M0 0 Q5 10 10 0 T20 0').crds.slice(6, 8)).toEqual([15, -10])
  const half = arcToCubicSegments(0, 0, 5, 5, 0, false, true, 10, 0)
  expect(half).toHaveLength(2)
  expect(half[0]!.slice(4).map(Math.round)).toEqual([5, -5])
  expect(arcToCubicSegments(0, 0, 0, 5, 0, false, true, 10, 0)).toEqual([[0, 0, 10, 0, 10, 0]])
  // Far too small radii are grown until they reach the end.
  expect(arcToCubicSegments(0, 0, 1, 1, 0, false, true, 10, 0)[0]!.slice(4).map(Math.round)).toEqual([5, -5])
})

it('rounds corners by no more than half an edge, and skips repeated points', () => {
  const rounded = roundPolygonCorners(
    [
      [0, 0],
      [10, 0],
      [10, 0],
      [10, 10],
      [0, 10],
    ],
    50,
  )
  expect(rounded.startsWith('M0,5 C')).toBe(true)
  expect(rounded.match(/C/g)).toHaveLength(3)
  expect(ellipseArcSegments(0, 0, 1, 1, 0, 2 * Math.PI).match(/C/g)).toHaveLength(4)
  expect(ellipseArcSegments(0, 0, 1, 1, 0, Math.PI / 2).match(/C/g)).toHaveLength(1)
})

it('cuts an ellipse from its top, clockwise', () => {
  expect(ellipseSectorPath(100, 60, 0, 0.25)).toMatch(/^M50,30 L50,0 C.* 100,30 Z$/)
  expect(ellipseSectorPath(100, 60, 0, 0.25, { open: true })).toMatch(/^M50,0 C.* 100,30$/)
})

it('shows a portion of an outline, past its end too', () => {
  const line = 'M0 0 H10 V10'
  expect(trimPathData(line, 0, 1, 5, 5)).toBe(line)
  expect(trimPathData(line, 0.5, 0.5, 5, 5)).toBe('M5,5 Z')
  expect(trimPathData(line, 0.25, 0.75, 5, 5)).toBe('M5,0 L10,0 L10,5 L5,5 Z')
  expect(trimPathData(line, 0, 0.5, 5, 5, { offset: 0.75, open: true })).toBe('M10,5 L10,10 L0,0 L5,0')
  expect(trimPathData(line, 0, 0.5, 5, 5, { offset: -0.25, open: true })).toBe('M10,5 L10,10 L0,0 L5,0')
  expect(trimPathData('5 5', 0, 0.5, 5, 5)).toBe('5 5')
  expect(flattenPathData('M0 0 M0 0 Z')).toBeNull()
})

it('draws the same blob for the same seed', () => {
  expect(blobPath(100, 100, 7)).toBe(blobPath(100, 100, 7))
  expect(blobPath(100, 100, 7)).not.toBe(blobPath(100, 100, 8))
  const draw = createSeededRandom(1)
  expect([draw(), draw()].every((value) => value >= 0 && value < 1)).toBe(true)
})

it('tells what a path encloses from its holes, by either rule', () => {
  const kinds = (path: string, rule?: 'evenodd') => readFigures(path, rule).map(({ kind }) => kind)
  const [outer, same, other] = ['M0 0H9V9H0Z', 'M2 2H7V7H2Z', 'M2 2V7H7V2Z']
  expect(kinds(outer + other)).toEqual(['solid', 'hole'])
  expect(kinds(outer + same)).toEqual(['solid', 'buried'])
  expect(kinds(outer + same, 'evenodd')).toEqual(['solid', 'hole'])
  expect(kinds(`${outer}${other}M4 4H5V5H4Z`)).toEqual(['solid', 'hole', 'solid'])
  // Two strokes of one letter that only overlap.
  expect(kinds(`${outer}M5 5H12V12H5Z`)).toEqual(['solid', 'solid'])
})
