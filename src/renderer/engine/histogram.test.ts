import { expect, test } from 'vitest'
import { isHistogramEmpty, normalizeHistogram } from './histogram.ts'

test('small counts are seen beside large ones on the logarithmic scale', () => {
  const counts = [1, 0, 1000]
  expect(normalizeHistogram(counts).slice(0, 3)).toEqual([0.001, 0, 1])
  expect(normalizeHistogram(counts, 'log')[0]).toBeCloseTo(0.1, 2)
  expect([isHistogramEmpty([]), isHistogramEmpty(counts)]).toEqual([true, false])
  expect(normalizeHistogram([], 'log')).toEqual(Array.from({ length: 256 }, () => 0))
})
