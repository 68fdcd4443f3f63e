import { expect, it } from 'vitest'
import { createTextLayer } from '../../../layers/factories.ts'
import type { HeskFile } from '../../../model/records.ts'
import { composeLiveSnapshot, type ComposeInput } from './compose.ts'

it('sends an overlay in each of its languages', () => {
  const canvasSize = { width: 1920, height: 1080 }
  const variantOf = (words: string) => ({ canvasSize, layers: [createTextLayer(0, 0, words)] })
  const variants = { 'en.hd.main': variantOf('Welcome'), 'de.hd.main': variantOf('Willkommen') }
  const overlay = { id: 'o', tier: 'overlay', primaryLanguage: 'en', primaryFormatId: 'hd', variants }
  const activePresentation = { slides: [overlay] } as unknown as HeskFile
  const input = { activePresentation, phoneFormatId: 'orvane-fluid', values: {}, scope: {} } as unknown as ComposeInput
  const sent = composeLiveSnapshot(input).overlaySlides![0]!.variants
  const texts = Object.entries(sent).map(([key, { layers }]) => [key, layers[0]?.text?.content])
  expect(Object.fromEntries(texts)).toEqual({
    'en.orvane-fluid.main': 'Welcome',
    'en.hd.main': 'Welcome',
    'de.hd.main': 'Willkommen',
  })
})

it('sends a text that repeats another in the language of its variant', () => {
  const canvasSize = { width: 1920, height: 1080 }
  const dataBinding = { enabled: true, source: 'layer', sourceLayer: { slideId: 's', layerId: 'title' } }
  const variantOf = (words: string) => {
    const [title, echo] = ['title', 'echo'].map((id) => ({ ...createTextLayer(0, 0, words), id }))
    return { canvasSize, layers: [title!, { ...echo!, text: { ...echo!.text!, dataBinding } }] }
  }
  const variants = { 'en.hd.main': variantOf('Welcome'), 'de.hd.main': variantOf('Willkommen') }
  const slide = { id: 's', primaryLanguage: 'en', primaryFormatId: 'hd', variants }
  const activePresentation = { slides: [slide] } as unknown as HeskFile
  const input = { activePresentation, phoneFormatId: 'hd', values: {}, scope: {} } as unknown as ComposeInput
  const sent = composeLiveSnapshot(input).slides[0]!.variants['de.hd.main']!
  expect(sent.layers.map(({ text }) => text?.content)).toEqual(['Willkommen', 'Willkommen'])
})
