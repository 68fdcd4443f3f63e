import { expect, it } from 'vitest'
import { createFill } from '../../fills/createFill.ts'
import type { Fill, Stroke } from '../../fills/fill.ts'
import { offsetPathData } from '../../geometry/offsetPath.ts'
import { readPath } from '../../geometry/pathData.ts'
import { shapeOutline } from '../../geometry/shapePaths.ts'
import { glyphPathBox } from '../../text/glyphPath.ts'
import { dashPolyline, strokeOutlineWithProfile, vertexTangent } from './dashes.ts'
import { buildStrokePasses, flattenSvgPath } from './strokePasses.ts'
import { getVectorStrokes } from './strokeSpec.ts'

const stroke = (fields: Partial<Stroke> = {}, paint: Partial<Fill> = {}): Stroke => ({
  id: 'stroke',
  enabled: true,
  paint: createFill('color', { color: '#102030', ...paint }),
  opacity: 1,
  width: 4,
  offset: 0,
  dash: null,
  ...fields,
})
const literal = (_reference: unknown, color: string) => color
const box = { type: 'rect', width: 100, height: 50 }
const passes = (strokes: Stroke[], stacking?: string) => buildStrokePasses(box, strokes, literal, stacking)
const boxOf = (d: string) => {
  const { x, y, width, height } = glyphPathBox(readPath(d))!
  return [x, y, x + width, y + height].map(Math.round)
}

it('places strokes from the edge or one beyond the other, and leaves out what is off', () => {
  const xs = (stacking?: string) =>
    passes([stroke({ enabled: false }), stroke(), stroke({ width: 10 })], stacking).map(
      ({ geom }) => geom.kind === 'roundRect' && geom.x,
    )
  expect(xs()).toEqual([-2, -5])
  expect(xs('outward')).toEqual([-2, -9])
  expect(passes([stroke({}, { visible: false }), stroke({ width: 0 })])).toEqual([])
})

it('paints a gradient of one stop as a colour, and lets only dashes flow', () => {
  const stop = { offset: 0, color: '#ff0000', opacity: 1 }
  const gradient = { type: 'linear' as const, colorStops: [stop] }
  const [one] = passes([stroke({ flow: { speed: 5 }, opacity: 0.5 }, { type: 'gradient', gradient, opacity: 0.5 })])
  expect(one).toMatchObject({ color: '#ff0000', gradient: null, alpha: 0.25, flow: null })
  const dash = { length: 3, gap: 2 }
  const [two, still] = passes([stroke({ dash, flow: { speed: 5 } }), stroke({ dash: [3], flow: { speed: 0 } })])
  expect(two!.flow).toEqual({ speed: 5 })
  expect(still).toMatchObject({ flow: null, dash: { length: 3, gap: 3 } })
})

it('borders some edges of a box as an area', () => {
  const [border] = passes([stroke({ sides: { top: true, right: false, bottom: false, left: false }, join: 'miter' })])
  expect(border).toMatchObject({ cap: 'butt', geom: { kind: 'region' } })
  expect(boxOf((border!.geom as { d: string }).d)).toEqual([0, -4, 100, 0])
})

it('strokes outlines with corners of their own as an area between two edges', () => {
  const star = { type: 'star', width: 100, height: 100 }
  const [band] = buildStrokePasses(star, [stroke({ offset: 2 })], literal)
  const { d, hole } = band!.geom as { d: string; hole: string }
  expect([boxOf(d)[1], boxOf(hole)[1]]).toEqual([-6, -2])
  const [dashed] = buildStrokePasses(star, [stroke({ dash: [4] })], literal)
  expect(dashed!.geom.kind).toBe('path')
})

it('strokes the open portion of a trimmed outline', () => {
  const [arc] = buildStrokePasses(
    { type: 'circle', width: 100, height: 100, trimEnd: 0.25 },
    [stroke({ trimOffset: 0.5 })],
    literal,
  )
  const { d } = arc!.geom as { d: string }
  expect(d).not.toContain('Z')
  expect(boxOf(d)).toEqual([-2, 50, 50, 102])
})

it('moves any outline outwards, holes inwards, and fills up narrow bays', () => {
  const square = 'M0 0H100V100H0Z'
  expect(boxOf(offsetPathData(square, 10))).toEqual([-10, -10, 110, 110])
  expect(boxOf(offsetPathData(square, -10))).toEqual([10, 10, 90, 90])
  expect(offsetPathData(square, -60)).toBe('')
  const hole = offsetPathData(`${square} M20 20V80H80V20Z`, 10, 'miter').split('Z')[1]!
  expect(boxOf(hole)).toEqual([30, 30, 70, 70])
  expect(boxOf(offsetPathData('M0 0V100H100V0Z', 10, 'bevel'))).toEqual([-10, -10, 110, 110])
  // A slot 10 wide vanishes under an offset of 10: nothing of the line may stay inside it.
  const slotted = offsetPathData('M0 0H45V80H55V0H100V100H0Z', 10, 'miter')
  expect(boxOf(slotted)).toEqual([-10, -10, 110, 110])
  const inSlot = flattenSvgPath(slotted).filter((y, index) => index % 2 === 1 && y > 0 && y < 90)
  expect(inSlot).toEqual([])
  const star = boxOf(offsetPathData(shapeOutline({ type: 'star' }, 100, 100), 5))
  expect(star[1]).toBe(-5)
})

it('cuts dashes', () => {
  const line = [0, 0, 10, 0]
  const xs = (offset: number) => dashPolyline(line, 3, 2, false, offset).map((piece) => [piece[0], piece.at(-2)])
  expect(xs(0)).toEqual([
    [0, 3],
    [5, 8],
  ])
  expect(xs(1)).toEqual([
    [1, 4],
    [6, 9],
  ])
  expect(dashPolyline(line, 0, 2, false)).toEqual([line])
  const square = [0, 0, 10, 0, 10, 10, 0, 10]
  const pieces = dashPolyline(square, 6, 4, true, -3)
  expect(pieces).toHaveLength(4)
  // The dash across the beginning is one piece.
  expect(pieces[0]).toEqual([0, 3, 0, 0, 3, 0])
  expect(dashPolyline(square, 50, 4, true)).toEqual([square])
})

it('draws a stroke of changing width as a polygon', () => {
  expect(strokeOutlineWithProfile([0, 0, 10, 0], 2, 'uniform')).toEqual([0, 1, 10, 1, 10, -1, 0, -1])
  const tapered = strokeOutlineWithProfile([0, 0, 100, 0], 10, 'taper-both')
  const ys = tapered.filter((_, index) => index % 2)
  expect(Math.max(...ys)).toBeCloseTo(5)
  expect(ys[0]).toBeCloseTo(0)
  expect(strokeOutlineWithProfile([0, 0, 0, 0], 2, 'uniform')).toEqual([])
  const corner = vertexTangent(
    [
      [0, 0],
      [10, 0],
      [10, 10],
    ],
    1,
    false,
  )
  expect(corner[0]).toBeCloseTo(corner[1])
})

it('keeps the stroke that older vectors hold', () => {
  const old = { pathData: '', strokeEnabled: true, stroke: '#ff0000', strokeWidth: 3, lineCap: 'square' }
  const [read] = getVectorStrokes({ vector: { ...old, strokeDashArray: [6, 3, 2] } })
  expect(read).toMatchObject({ dash: { length: 6, gap: 3 }, cap: 'round', join: 'miter', width: 3 })
  expect(getVectorStrokes({ vector: { ...old, strokeDashArray: [6] } })[0]!.dash).toBeNull()
  expect(getVectorStrokes({ vector: { ...old, strokeEnabled: false } })).toEqual([])
})
