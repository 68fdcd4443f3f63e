import { expect, it } from 'vitest'
import { box } from '../../hooks/editorStore/storeFixture.ts'
import { createTextLayer } from '../../layers/factories.ts'
import { withPreviews } from './livePreviews.ts'

it('shows what is tried out without changing the layers', () => {
  const states = { selected: { opacity: 0.5 }, correct: { fills: [] } }
  const layers = [
    { ...box('a'), states },
    { ...createTextLayer(0, 0, 'Hi'), id: 't' },
  ]
  const nothing = { previewLayerState: null, previewLayerStates: null, previewTextStyle: null }
  expect(withPreviews(layers, nothing)).toBe(layers)
  const shown = withPreviews(layers, {
    previewLayerState: { layerId: 'a', state: 'selected' },
    previewLayerStates: [{ layerId: 'a', state: 'correct' }],
    previewTextStyle: { layerId: 't', style: { fontFamily: 'Inter' } },
  })
  expect([shown[0]!.opacity, shown[0]!.shape!.fills, shown[1]!.text!.fontFamily]).toEqual([0.5, [], 'Inter'])
  expect(layers[1]!.text!.fontFamily).toBe('Arial')
})
