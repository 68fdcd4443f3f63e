import { expect, it } from 'vitest'
import { cutsToFit } from './useFitSidePanels.ts'
import { draggedWidth } from './useResizablePanelWidth.ts'

const [left, right] = [
  { width: 280, minWidth: 220 },
  { width: 320, minWidth: 260 },
]
it.each([
  ['with room for both', 600, 0, 0],
  ['with a little too little', 589, 6, 5],
  ['with far too little', 100, 60, 60],
  ['with none at all', -5, 0, 0],
])('shares what is missing %s', (_case, available, ofLeft, ofRight) => {
  expect(cutsToFit(left, right, available)).toEqual({ left: ofLeft, right: ofRight })
})

it('keeps a dragged width within its limits', () => {
  const limits = { minWidth: 220, maxWidth: 500 }
  expect([100, 301, 900].map((width) => draggedWidth(width, limits))).toEqual([220, 300, 500])
})
