import { expect, it } from 'vitest'
import { handlesForShapeType } from './handleTable.ts'

const box = { w: 400, h: 300, alt: false }
const handleOf = (type: string, id: string) => handlesForShapeType(type).find((handle) => handle.id === id)!

const types =
  'arch banner teardrop shield tag speech-bubble trapezoid parallelogram squircle chevron blob seal star polygon arrow hexagon octagon rounded-triangle rounded-hexagon'

it.each(types.split(' ').flatMap((type) => handlesForShapeType(type).map((handle) => [handle.id, handle] as const)))(
  '%s arrives where the hand takes it along its track',
  (_id, { pos, apply }) => {
    const from = pos(box.w, box.h, {})!
    const reached = [
      [9, 7],
      [-9, -7],
      [9, -7],
      [-9, 7],
    ]
      .map(([dx, dy]) => pos(box.w, box.h, apply({ ...box, dx: dx!, dy: dy!, start: {} }))!)
      .find(({ x, y }) => Math.hypot(x - from.x, y - from.y) > 1)!
    const to = pos(box.w, box.h, apply({ ...box, dx: reached.x - from.x, dy: reached.y - from.y, start: {} }))!
    expect(Math.hypot(to.x - reached.x, to.y - reached.y)).toBeLessThan(1)
  },
)

it.each([
  ['chevron', 'chevron-point', { dx: -40 }, { chevronDepth: 0.35, chevronNotch: 0.35 }],
  ['chevron', 'chevron-point', { dx: -40, alt: true }, { chevronDepth: 0.35, chevronNotch: 0.25 }],
  ['trapezoid', 'trapezoid-slant', { dx: 900 }, { slant: 0.49 }],
  ['trapezoid', 'trapezoid-slant', { dx: 900, w: 0 }, { slant: 0.2 }],
  ['squircle', 'squircle-roundness', { dx: -300, dy: 300 }, { roundness: 0 }],
  ['octagon', 'octagon-corner', { dx: 500, dy: 500 }, { cornerRadius: 150 }],
])('%s: %s dragged by %o', (type, id, drag, expected) => {
  expect(handleOf(type, id).apply({ ...box, dy: 0, start: {}, ...drag })).toEqual(expected)
})
