import { expect, it } from 'vitest'
import type { ShapeRecord } from '../../../layers/layer.ts'
import { shapeFieldsOf, shapeParamsOf, withShapeField } from './shapeFields.ts'

const size = { width: 300, height: 100 }

it.each<[ShapeRecord, string, number, number, object]>([
  [{ type: 'rect' }, 'Corner Radius', 0, 80, { cornerRadius: 50 }],
  [{ type: 'rect', cornerRadius: 400 }, 'Corner Radius', 50, 7, { cornerRadius: 7 }],
  [{ type: 'polygon' }, 'Sides', 6, 15, { numSides: 12 }],
  [{ type: 'polygon' }, 'Sides', 6, 4.6, { numSides: 5 }],
  [{ type: 'star' }, 'Inner %', 50, 1, { innerRadius: 0.05 }],
  [{ type: 'chevron', chevronDepth: 0.4 }, 'Notch %', 40, 10, { chevronNotch: 0.1 }],
  [{ type: 'double-arrow' }, 'Notch %', 25, 40, { arrowCorner: { x: 0.3, y: 0.4 } }],
])('%j shows "%s" as %d, and stores %d as %j', (shape, label, shown, entered, stored) => {
  const field = shapeFieldsOf(shape, size).find((one) => one.label === label)!
  expect(field.shown).toBe(shown)
  expect(withShapeField(shape, field, entered)).toEqual({ ...shape, ...stored })
})

it('hands the next shape its form, and neither paint nor trim', () => {
  expect(shapeParamsOf({ type: 'star', numPoints: 7, fills: [], trimEnd: 0.5 }, size)).toEqual({ numPoints: 7 })
  expect(shapeParamsOf({ type: 'circle', fills: [] }, size)).toBeNull()
})
