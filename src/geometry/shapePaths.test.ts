import { expect, it } from 'vitest'
import { glyphPathBox } from '../text/glyphPath.ts'
import { readPath } from './pathData.ts'
import { flattenPathData } from './pathTools.ts'
import { buildRoundedPolygonPath } from './polygons.ts'
import { describeShapeApproximation, getShapePolygonPoints } from './shapeKinds.ts'
import { buildParametricShapePath, shapeOutline } from './shapePaths.ts'

const kinds =
  'squircle stadium arch chevron banner blob rounded-triangle hexagon rounded-hexagon octagon teardrop shield speech-bubble tag seal half-circle quarter-round trapezoid parallelogram'.split(
    ' ',
  )

it.each(kinds)('draws a closed %s inside its box', (kind) => {
  const outline = buildParametricShapePath(kind, 200, 100, {})!
  expect(outline.endsWith('Z')).toBe(true)
  const line = flattenPathData(outline)!
  expect(line.every(([x, y]) => x > -0.01 && x < 200.01 && y > -0.01 && y < 100.01)).toBe(true)
  const area = line.reduce((sum, [x, y], index) => {
    const [nextX, nextY] = line[(index + 1) % line.length]!
    return sum + (x * nextY - nextX * y) / 2
  }, 0)
  expect(Math.abs(area)).toBeGreaterThan(6000)
  expect(buildParametricShapePath(kind, 0, 100, {})).toBeNull()
})

it.each(['rect', 'circle', 'triangle', 'star', 'polygon', 'arrow', 'double-arrow', 'rhombus', 'unknown'])(
  'leaves an untrimmed %s to its own outline, which fills the box',
  (type) => {
    expect(buildParametricShapePath(type, 200, 100, {})).toBeNull()
    const box = glyphPathBox(readPath(shapeOutline({ type, numSides: 4 }, 200, 100)))!
    expect(box.height).toBeGreaterThan(90)
    expect(box.width).toBeGreaterThan(170)
  },
)

it('cuts basic shapes through their centre, and not for a trim of the stroke', () => {
  const cut = { trimStart: 0.25, trimEnd: 0.75 }
  expect(buildParametricShapePath('triangle', 100, 100, cut)).toMatch(/L50,50 Z$/)
  expect(buildParametricShapePath('triangle', 100, 100, { ...cut, trimTarget: 'stroke' })).toBeNull()
  expect(buildParametricShapePath('circle', 100, 100, { trimEnd: 0.25 })).toMatch(/^M50,50 L50,0 /)
  expect(buildParametricShapePath('hexagon', 100, 100, { trimEnd: 0 })).toBe('M50,50 Z')
})

it('keeps parameters within what the outline can take', () => {
  expect(buildParametricShapePath('arch', 100, 50, { archSpring: 1 })).toBe('M0,0 H100 V50 H0 Z')
  expect(buildParametricShapePath('seal', 100, 100, { pointRoundness: 1 })).not.toContain('L')
  expect(buildParametricShapePath('speech-bubble', 100, 100, { tailPosition: 0, cornerRadius: 10 })).toContain(
    'L10,100',
  )
  expect(buildParametricShapePath('speech-bubble', 100, 100, { tailPosition: 1, cornerRadius: 10 })).toContain(
    'L72,100',
  )
  expect(shapeOutline({ type: 'star', innerRadius: 0 }, 100, 100)).toBe(
    shapeOutline({ type: 'star', innerRadius: 0.5 }, 100, 100),
  )
  expect(getShapePolygonPoints('banner', 100, -5, {})).toHaveLength(6)
  expect(getShapePolygonPoints('star', 100, 100, {})).toBeNull()
  expect(describeShapeApproximation({ type: 'speech-bubble' })).toContain('speech bubble')
  expect(describeShapeApproximation({ type: 'star' })).toBeNull()
  const hexagon = buildRoundedPolygonPath(50, 50, 50, 50, 6, 500).split(' ').slice(1, 3).map(Number)
  expect(Math.hypot(hexagon[0]! - 50, hexagon[1]!)).toBeCloseTo(25 * 0.99)
})

it('scales a free path from the bounds that it was drawn in', () => {
  const shape = { type: 'path', pathData: 'M0 0 H100 V50 Z', originalBounds: { width: 100, height: 50 } }
  expect(shapeOutline(shape, 200, 200)).toBe('M 0 0 L 200 0 L 200 200 Z')
})
