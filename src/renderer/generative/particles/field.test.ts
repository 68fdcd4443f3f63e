import { expect, test } from 'vitest'
import type { ParamMap } from '../../../fills/fill.ts'
import { getGeneratorManifest } from '../../../fills/generators/registry.ts'
import { createParamReader } from '../paramReader.ts'
import { kindOf, seedField, seedingKey } from './field.ts'

function posesOf(id: string, params: ParamMap, t: number) {
  const manifest = getGeneratorManifest(id)!
  const place = kindOf(manifest).place(createParamReader(manifest.params, params), t)
  return seedField(manifest, { seed: 3, params, colors: [] }).map(place)
}

test('wind moves the same flakes, another size makes new ones', () => {
  const keyOf = (params: ParamMap) => seedingKey(getGeneratorManifest('snow')!, { seed: 1, params, colors: [] })
  expect(keyOf({ wind: 1, size: 1 })).toBe(keyOf({ wind: 0, size: 1 }))
  expect(keyOf({ wind: 1, size: 2 })).not.toBe(keyOf({ wind: 1, size: 1 }))
})

test.each([
  ['rain', { wind: 0 }, 1],
  ['falling', { dir: 'up' }, -1],
  ['embers', {}, -1],
] as const)('%s moves its way, and is still on the slide after hours', (id, params, direction) => {
  const [before, after] = [posesOf(id, params, 36_000), posesOf(id, params, 36_000.001)]
  expect(after.filter(({ y }, at) => Math.sign(y - before[at]!.y) === direction).length / after.length).toBeGreaterThan(
    0.98,
  )
  expect(after.filter(({ x, y }) => x > 0 && x < 1920 && y > 0 && y < 1080).length / after.length).toBeGreaterThan(0.45)
})
