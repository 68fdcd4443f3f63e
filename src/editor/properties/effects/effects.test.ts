import { expect, it } from 'vitest'
import { buildGradientMapLut } from '../../../fills/toneTables.ts'
import { adjustmentIds } from '../../../layers/adjustments.ts'
import { findAdjustments, startAdjustment } from './adjustmentKinds.ts'
import { addPoint, movePoint, pointsOf } from './curvePoints.ts'
import { autoLevelsRange, levelOf, unchangedLevels, withHandleAt, withLevel } from './levels.ts'
import {
  createLayerStyleDefaults,
  removeLayerStyle,
  hasLayerStyle,
  shownStyles,
  styleLabels,
  withLayerStyle,
  type LayerStyleKind,
} from './styleKinds.ts'

it.each(Object.keys(styleLabels) as LayerStyleKind[])('leaves nothing of %s, and all of the other styles', (kind) => {
  const others = { patternOverlayEnabled: true }
  const added = withLayerStyle(others, kind, createLayerStyleDefaults(kind))
  expect(hasLayerStyle(added, kind)).toBe(true)
  expect(removeLayerStyle(added, kind)).toEqual(others)
})

const binsWith = (counts: Record<number, number>) => Array.from({ length: 256 }, (_, level) => counts[level] ?? 0)
it.each([
  [{}, [0, 255]],
  [{ 3: 1, 90: 5000, 160: 5000, 250: 2 }, [90, 160]],
  [{ 255: 40 }, [253, 255]],
])('finds the range of %o without its stray pixels', (counts, range) =>
  expect(Object.values(autoLevelsRange(binsWith(counts)))).toEqual(range),
)

it('keeps black below white, and the gamma handle where it was put', () => {
  const narrow = withLevel(unchangedLevels, 'inputWhite', 100)
  expect(withLevel(narrow, 'inputBlack', 200).inputBlack).toBe(98)
  const lifted = withHandleAt(narrow, 'gamma', 25)
  expect([lifted.gamma, levelOf(lifted, 'gamma')]).toEqual([2, 25])
})

it('takes up the values of an earlier use, but for zeros', () => {
  expect(startAdjustment('motionBlur', { angle: 30, distance: 25 })).toEqual({ enabled: true, angle: 30, distance: 25 })
  expect(startAdjustment('motionBlur', { distance: 0 })).toEqual({ enabled: true, angle: 0, distance: 10 })
})

it('finds adjustments by label and by hint', () => {
  expect(findAdjustments(adjustmentIds, ' GRAIN ')).toEqual([{ group: 'Stylize', ids: ['noise'] }])
  expect(findAdjustments(adjustmentIds, 'sepia')).toEqual([])
})

it('writes a shadow into the list that is drawn, and leaves the shadow of the box alone', () => {
  const ofBox = { id: 'box', enabled: true, scope: 'background' }
  const added = withLayerStyle({ shadows: [ofBox] }, 'innerShadow', createLayerStyleDefaults('innerShadow'))
  const edited = withLayerStyle(added, 'innerShadow', { innerShadowChoke: 40 })
  expect(edited['shadows']).toMatchObject([ofBox, { enabled: true, inner: true, spread: 40, offsetX: 2 }])
  const erased = removeLayerStyle(edited, 'innerShadow')
  expect([erased, hasLayerStyle(erased, 'innerShadow')]).toEqual([{ shadows: [ofBox] }, false])
})

it('keeps the direction of a shadow given by X and Y when its distance changes, and unlinks a colour chosen by hand', () => {
  const effects = { shadows: [{ id: 'a', enabled: true, offsetX: 0, offsetY: 4, colorRef: { swatchId: 's' } }] }
  expect(shownStyles(effects)).toMatchObject({ shadowAngle: 90, shadowDistance: 4 })
  const edited = withLayerStyle(effects, 'dropShadow', { shadowDistance: 9, shadowColorRef: undefined })
  expect(edited['shadows']).toStrictEqual([{ id: 'a', enabled: true, offsetX: 0, offsetY: 4, angle: 90, distance: 9 }])
})

it('keeps the points of a curve in order', () => {
  const { points, index } = addPoint(pointsOf(undefined), { input: 100, output: 50 })!
  expect(addPoint(points, { input: 106, output: 0 })).toBeNull()
  expect(movePoint(points, 0, { input: 60, output: 30 })[0]).toEqual({ input: 0, output: 30 })
  expect(movePoint(points, index, { input: 400, output: -9 })[1]).toEqual({ input: 254, output: 0 })
})

it('maps levels onto the stops of a gradient, flat beyond them', () => {
  const stops = [
    { position: 0.75, color: '#ffffff' },
    { position: 0.25, color: '#000000' },
  ]
  const reds = (reversed: boolean) => [63, 100, 192].map((level) => buildGradientMapLut(stops, reversed)[level]![0])
  expect([reds(false)[0], reds(false)[2], reds(true)[0], reds(true)[2]]).toEqual([0, 255, 255, 0])
  expect(reds(false)[1]).toBeCloseTo(72.5, -0.1)
})
