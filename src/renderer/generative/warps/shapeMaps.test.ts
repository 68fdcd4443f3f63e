import { expect, test } from 'vitest'
import { boxBlur, equalizeComponentDepth, labelComponents, solveRoundnessMap, type Mask } from './shapeMaps.ts'

function maskOf(width: number, height: number, isSet: (x: number, y: number) => boolean): Mask {
  const bytes = new Uint8Array(width * height).map((_none, at) => (isSet(at % width, Math.floor(at / width)) ? 255 : 0))
  return { bytes, width, height }
}
const discs = maskOf(40, 21, (x, y) => Math.hypot(x - 10, y - 10) < 8 || Math.hypot(x - 30, y - 10) < 3.5)
const [large, small] = [410, 430]

test('each blob is 1 in its middle, and a line without an inside stays 0', () => {
  const roundness = solveRoundnessMap(discs, 200, 1)
  expect([roundness[large], roundness[small], roundness[403]]).toEqual([1, 1, 0])
  const line = maskOf(9, 9, (x, y) => x === y)
  expect([labelComponents(line).count, new Set(solveRoundnessMap(line, 20))]).toEqual([1, new Set([0])])
})

test('a small blob gets as deep as the deepest, which stays as it is', () => {
  const { bytes } = boxBlur({ ...discs, bytes: discs.bytes.map((value) => 255 - value) }, 4)
  const even = equalizeComponentDepth(discs, bytes)
  expect(bytes[small]).toBeGreaterThan(100)
  expect([even[large], even[small], even[405]]).toEqual([0, 0, bytes[405]])
})
