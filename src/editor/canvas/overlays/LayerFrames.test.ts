import { expect, it } from 'vitest'
import type { LayerFrame } from '../stage.ts'
import { sharedMove } from './LayerFrames.tsx'

const frame = (left: number, top: number, more: Partial<LayerFrame> = {}): LayerFrame => ({
  left,
  top,
  width: 10,
  height: 10,
  rotation: 0,
  originX: left + 5,
  originY: top + 5,
  ...more,
})
const frames = (...list: (LayerFrame | null)[]) => new Map(list.map((one, index) => [String(index), one]))

it.each([
  ['all moved alike', frames(frame(3, 4), frame(13.0000001, 4)), { x: 3, y: 4 }],
  ['one stayed', frames(frame(3, 4), frame(10, 0)), null],
  ['one was turned too', frames(frame(3, 4), frame(13, 4, { rotation: 9 })), null],
  ['one grew too', frames(frame(3, 4), frame(13, 4, { width: 11 })), null],
  ['one is gone', frames(frame(3, 4), null), null],
  ['one is new', frames(frame(3, 4), frame(13, 4), frame(3, 4)), null],
])('moves the boxes of a selection as one only while %s', (_case, now, move) => {
  expect(sharedMove(frames(frame(0, 0), frame(10, 0)), now)).toEqual(move)
})
