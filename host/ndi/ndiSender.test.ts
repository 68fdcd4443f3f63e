import { expect, it } from 'vitest'
import { bgraToUyvy, unpremultiplyBGRA } from './ndiPixels.ts'
import { createFramePump } from './ndiSender.ts'

it.each([
  ['bt709', [102, 63, 240, 63]],
  ['bt601', [90, 81, 240, 81]],
] as const)('makes red the red of %s, and leaves an odd column out', (colorimetry, uyvy) => {
  const red = [0, 0, 255, 255]
  expect(Array.from(bgraToUyvy(Uint8Array.from([...red, ...red, 9, 9, 9, 9]), 3, 1, colorimetry))).toEqual(uyvy)
})

it('drops what comes while a frame is on its way, and sends the last picture with its repeat', async () => {
  const sent: number[][] = []
  const pump = createFramePump({ send: async (bgra) => sent.push(Array.from(bgra)), prepare: unpremultiplyBGRA })
  const [first, last] = [Uint8Array.of(64, 0, 0, 128), Uint8Array.of(0, 50, 0, 255)]
  pump.push(first, 1, 1, 60)
  pump.push(last, 1, 1, 60)
  await Promise.resolve()
  pump.push(last, 1, 1, 60, true)
  expect(sent).toEqual([
    [128, 0, 0, 128],
    [0, 50, 0, 255],
  ])
  expect([pump.dropped, first[0]]).toEqual([1, 64])
})
