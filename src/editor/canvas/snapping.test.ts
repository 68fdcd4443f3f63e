import { expect, it } from 'vitest'
import { snapGuidePosition, snapLinesSignature, snapMovingBounds } from './snapping.ts'

const at = (x: number, y = 300) => ({ x, y, width: 100, height: 50 })
const canvas = { width: 1000, height: 1000 }

it.each([
  ['a guide', at(97), [], null, { guideXs: [100] }, 100, [100]],
  ['the middle of the slide', at(452), [], canvas, {}, 450, [500]],
  ['the nearer of two', at(97), [at(91, 700)], null, { guideXs: [101] }, 101, [101]],
  ['a guide rather than a box as near', at(100), [at(96, 700)], null, { guideXs: [104] }, 104, [104]],
  ['both edges of an equal box', at(203), [at(200, 700)], null, {}, 200, [200, 300, 250]],
  ['the grid', at(14), [], null, { gridSize: 10 }, 10, [10, 110, 60]],
  ['nothing beyond the threshold', at(109), [], null, { guideXs: [100] }, 109, []],
])('a box goes to %s', (_name, box, others, size, targets, x, lines) => {
  const snapped = snapMovingBounds(box, others, 8, size, targets)
  expect(snapped.adjustedX).toBe(x)
  expect(snapped.lines.filter(({ kind }) => kind === 'v').map(({ position }) => position)).toEqual(lines)
})

it('a guide half way between two targets takes the first', () => {
  expect(snapGuidePosition('x', 4, [{ x: 8, y: 0, width: 300, height: 1 }], canvas, 8).position).toBe(0)
  expect(snapGuidePosition('y', 40, [], canvas, 8)).toEqual({ position: 40, snapped: false, line: null })
})

it('tells lists of lines apart by what they draw', () => {
  expect(snapLinesSignature([])).toBe('')
  expect(
    snapLinesSignature([
      { kind: 'v', position: NaN },
      { kind: 'h', position: 1.234 },
    ]),
  ).toBe('v0.00|h1.23|')
})
