import { expect, test } from 'vitest'
import { shortPeerId } from './collabLabels.ts'

test.each([
  ['host:room:0123456789abcdef', '0123456789…'],
  ['host:room:abc', 'abc'],
  ['0123456789', '0123456789'],
  ['', ''],
])('shows the peer "%s" as "%s"', (id, shown) => {
  expect(shortPeerId(id)).toBe(shown)
})
