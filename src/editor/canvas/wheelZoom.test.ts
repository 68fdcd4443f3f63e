import { expect, it } from 'vitest'
import { stageRect } from './stage.ts'
import { wheelFactor, zoomAt } from './wheelZoom.ts'

const turn = (deltaY: number, more = {}) => wheelFactor({ deltaY, deltaMode: 0, ctrlKey: false, ...more })

it('a swipe zooms by the way it went, a wheel by one notch, and a sideways one not at all', () => {
  expect(turn(-100)).toBeCloseTo(1.1)
  expect(turn(900)).toBeCloseTo(1 / 1.1)
  expect(turn(3, { deltaMode: 1 })).toBeCloseTo(1 / 1.1)
  expect(Array.from({ length: 25 }, () => turn(-4)).reduce((all, one) => all * one)).toBeCloseTo(1.1)
  expect(turn(0)).toBe(1)
})

it('the point under the cursor stays there', () => {
  const design = { width: 1920, height: 1080 }
  const place = (camera: { x: number; y: number; zoom: number }) => {
    const rect = stageRect({ viewport: { width: 1000, height: 700 }, design, camera, covered: { left: 96, right: 0 } })
    return { ...rect, left: rect.x, top: rect.y }
  }
  const before = { x: 30, y: -40, zoom: 0.5 }
  const cursor = { x: 700, y: 200 }
  const stage = place(before)
  const after = zoomAt(before, 1.1, cursor, stage, design)
  const moved = place(after)
  expect((cursor.x - moved.left) / after.zoom).toBeCloseTo((cursor.x - stage.left) / before.zoom)
  expect((cursor.y - moved.top) / after.zoom).toBeCloseTo((cursor.y - stage.top) / before.zoom)
  expect(zoomAt({ ...before, zoom: 10 }, 1.1, cursor, stage, design)).toEqual({ ...before, zoom: 10 })
})
