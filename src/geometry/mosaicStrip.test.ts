import { expect, it } from 'vitest'
import { planMosaicStrip } from './mosaicStrip.ts'

it('stacks outputs as far as one picture reaches', () => {
  const { width, height, slots } = planMosaicStrip(3, 1920, 1080)
  expect([width, height]).toEqual([1920, 3240])
  expect(slots[2]).toMatchObject({ y: 2160, byteOffset: 16_588_800, byteLength: 8_294_400 })
  expect(planMosaicStrip(15, 1920, 1080).height).toBe(16_200)
  const refused: [number, number, number, RegExp][] = [
    [16, 1920, 1080, /^mosaic 1920x17280 exceeds the 16384px texture limit — 16 outputs at 1920x1080 do not fit/],
    [1.5, 1920, 1080, /at least one output \(got 1\.5\)/],
    [1, 0, 1080, /must be positive \(got 0x1080\)/],
  ]
  for (const [count, slotWidth, slotHeight, text] of refused)
    expect(() => planMosaicStrip(count, slotWidth, slotHeight)).toThrow(text)
})
