import { afterEach, expect, test, vi } from 'vitest'
import { createTextLayer } from '../../layers/factories.ts'
import { FilterFactory } from '../effects/filterFactory.ts'
import type { BuildContext } from '../engine/types.ts'
import { rendererPorts } from '../ports.ts'
import { createAdjustmentCache, createAdjustmentFilter } from './adjustments.ts'

// The renderer asks what browser and graphics card it has.
vi.hoisted(() => {
  vi.stubGlobal('navigator', { userAgent: '' })
  vi.stubGlobal('document', { createElement: () => ({ getContext: () => null }) })
})
afterEach(() => void vi.restoreAllMocks())

const range = { inputBlack: 51, inputWhite: 204, gamma: 1, outputBlack: 0, outputWhite: 102 }
const imported = { inputMin: 51, inputMax: 204, gamma: 1, outputMin: 0, outputMax: 102 }
const leveled = { uLevelsComposite: new Float32Array([0.2, 0.8, 1, 0]), uOutputMaxComposite: 0.4 }

test.each([
  [
    { kind: 'brightnesscontrast', brightness: 10, contrast: 20 },
    { uBrightness: 0.1, uContrast: 51 },
  ],
  [
    { kind: 'huesaturation', hue: 90, saturation: -50 },
    { uHue: 90, uSaturation: -0.5 },
  ],
  [{ kind: 'levels', fullData: { levels: { composite: range } } }, leveled],
  [{ kind: 'levels', fullData: { levels: { composite: imported } } }, leveled],
])('an adjustment layer with %o acts by that much', (adjustment, values) => {
  vi.spyOn(rendererPorts.effects, 'adjustment').mockImplementation((name, given) => FilterFactory.create(name, given))
  const layer = { ...createTextLayer(0, 0), type: 'adjustment' as const, adjustment }
  const filter = createAdjustmentFilter({} as BuildContext, layer, createAdjustmentCache())
  expect(filter).toMatchObject({ values })
})
