import { expect, it } from 'vitest'
import { createFill } from '../../../fills/createFill.ts'
import { createTextLayer } from '../../../layers/factories.ts'
import type { LiveSnapshot } from '../snapshot/records.ts'
import { applyDeliveryTiers, withinOriginalsBudget } from './tiers.ts'

it('draws words that a phone can’t, but leaves those that were translated for an attendee', async () => {
  const golden = (words: string) => {
    const layer = createTextLayer(0, 0, words)
    return { layers: [{ ...layer, text: { ...layer.text!, fills: [createFill('gradient')] } }] }
  }
  const variants = { 'en.orvane-fluid.main': golden('Grace'), 'es.orvane-fluid.main': golden('Gracia') }
  const snapshot = { phoneFormatId: 'orvane-fluid', formats: [], slides: [{ id: 's', name: '', variants }] }
  const drawn: unknown[] = []
  const { slides } = await applyDeliveryTiers(snapshot as unknown as LiveSnapshot, {
    screenFormatIds: [],
    excludeLanguages: ['ES'],
    resolvePhoneVideo: () => ({}),
    renderFlat: async ({ layers }) => {
      drawn.push(layers[0]!.text!.content)
      return { url: 'https://pictures.example/1.webp', signature: '1' }
    },
  })
  expect(Object.values(slides[0]!.variants).map(({ layers }) => layers[0]!.type)).toEqual(['image', 'text'])
  expect(drawn).toEqual(['Grace'])
})

it('gives up the moving pictures of phones only where that makes a presentation short enough', () => {
  const original = { layer: { name: 'clip'.repeat(10_000) } }
  const sent = (others: string) => {
    const layers = [{ id: 'baked', bakedOriginal: [original] }]
    const slides = [{ id: 's', name: others, variants: { 'en.orvane-fluid.main': { layers } } }]
    const { slides: left } = withinOriginalsBudget({ formats: [], slides } as unknown as LiveSnapshot)
    return left[0]!.variants['en.orvane-fluid.main']!.layers[0]!.bakedOriginal !== undefined
  }
  expect([300_000, 330_000, 360_000].map((length) => sent('x'.repeat(length)))).toEqual([true, false, true])
})
