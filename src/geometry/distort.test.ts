import { expect, it } from 'vitest'
import {
  buildDistortMesh,
  computeQuadHomography,
  distortCornerPoints,
  distortCornerValue,
  isDistorted,
  projectPoint,
} from './distort.ts'

const square = distortCornerPoints(undefined, 1, 1)
const whole = { u0: 0, v0: 0, u1: 1, v1: 1 }

it('maps the box onto its four corners', () => {
  const distort = { tr: { x: 0.2, y: 0.1 }, bl: { x: -0.3, y: 0 } }
  const quad = distortCornerPoints(distort, 200, 100)
  expect(quad.tr).toEqual({ x: 240, y: 10 })
  expect(distortCornerValue('tr', quad.tr, 200, 100).x).toBeCloseTo(0.2)
  const matrix = computeQuadHomography(quad)
  const corners = [projectPoint(matrix, 0, 0), projectPoint(matrix, 1, 0), projectPoint(matrix, 1, 1)]
  corners.forEach((point, index) => {
    const wanted = [quad.tl, quad.tr, quad.br][index]!
    expect([point!.x, point!.y].map(Math.round)).toEqual([wanted.x, wanted.y])
  })
  expect([isDistorted(distort), isDistorted({ tl: { x: 0, y: 0 } }), isDistorted(null)]).toEqual([true, false, false])
})

it('leaves a box alone that was folded onto a line', () => {
  expect(computeQuadHomography(square)).toEqual([1, 0, 0, 0, 1, 0, 0, 0, 1])
  const folded = { tl: { x: 5, y: 5 }, tr: { x: 0, y: 0 }, br: { x: 1, y: 0 }, bl: { x: 2, y: 0 } }
  expect(computeQuadHomography(folded)).toEqual([1, 0, 0, 0, 1, 0, 0, 0, 1])
})

it('leaves out cells that reach past the horizon', () => {
  const flat = buildDistortMesh(computeQuadHomography(square), whole, 4)
  expect([flat.positions.length / 2, flat.indices.length / 3]).toEqual([25, 32])
  const beyond = buildDistortMesh([1, 0, 0, 0, 1, 0, -2, 0, 1], whole, 4)
  expect(beyond.indices.length / 3).toBe(8)
})
