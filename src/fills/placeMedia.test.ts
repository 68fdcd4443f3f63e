import { expect, it } from 'vitest'
import type { MediaPlacement } from './fill.ts'
import { placeMedia } from './placeMedia.ts'

const square = { width: 100, height: 100 }
const wide = { width: 200, height: 100 }
/** Left, top, width and height of an upright picture. */
const rectOf = (placement: MediaPlacement, missingFit?: 'cover' | 'fill') => {
  const { x, y, scaleX, scaleY } = placeMedia(wide, square, placement, missingFit)
  const [width, height] = [wide.width * scaleX, wide.height * scaleY]
  return [x - width / 2, y - height / 2, width, height]
}

it.each<[string, MediaPlacement, number[]]>([
  ['covers from the middle', { fit: 'cover' }, [-50, 0, 200, 100]],
  ['covers from a side', { fit: 'cover', align: { x: 'right' } }, [-100, 0, 200, 100]],
  ['is contained', { fit: 'contain' }, [0, 25, 100, 50]],
  ['is contained at the bottom', { fit: 'contain', position: { x: 0, y: 0 } }, [0, 50, 100, 50]],
  ['is contained at the top', { fit: 'contain', position: { x: 1, y: 1 } }, [0, 0, 100, 50]],
  ['zooms about its centre', { fit: 'cover', scale: 2 }, [-150, -50, 400, 200]],
  ['is shifted', { fit: 'contain', offset: { x: 5, y: -5 } }, [5, 20, 100, 50]],
  ['ignores zoom and shift when stretched', { fit: 'fill', scale: 3, offset: { x: 9, y: 9 } }, [0, 0, 100, 100]],
  ['lies at a position in pixels, unscaled', { position: { x: 300, y: 40 } }, [300, 40, 200, 100]],
])('%s', (_what, placement, rect) => expect(rectOf(placement)).toEqual(rect))

it('takes the fit that its caller wants where none is stored', () => {
  expect([rectOf({}), rectOf({}, 'fill')]).toEqual([
    [-50, 0, 200, 100],
    [0, 0, 100, 100],
  ])
})

it('is placed by its transform alone, when it has one', () => {
  const transform = { cx: 10, cy: 20, rotation: 90, scale: 2, scaleY: 3 }
  expect(placeMedia(wide, square, { transform, fit: 'fill', scale: 9 })).toEqual({
    x: 10,
    y: 20,
    scaleX: 2,
    scaleY: 3,
    rotation: Math.PI / 2,
  })
})
