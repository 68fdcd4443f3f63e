import { expect, it } from 'vitest'
import { pickVariantEntry } from '../../../model/pickVariantEntry.ts'
import { createOutputDestination } from '../outputs/destinationKinds.ts'
import { buildRenderStateFromVariant } from './renderStates.ts'

it('makes outputs with what their kind needs, and a key of its own for each stream', () => {
  expect(createOutputDestination('decklink', { label: 'Wall', opts: { keying: 'external' } })).toMatchObject({
    label: 'DeckLink',
    opts: { keying: 'none' },
  })
  const stream = createOutputDestination('rtmp')!
  expect(stream.opts['streamKeyRef']).toBe(`stream-key:${stream.id}`)
  expect(createOutputDestination('ov-device', { opts: { screenName: 'Lobby' } })!.label).toBe('Lobby')
  expect(createOutputDestination('ov-device')).toMatchObject({
    label: 'Orvane screen',
    opts: { screenName: 'Paired screen' },
  })
  expect(createOutputDestination('hologram' as never)).toBeUndefined()
})

it.each([
  ['widescreen', 'de.hd.main'],
  ['square', 'de.square.v2'],
  ['vertical', 'en.vertical.main'],
  ['a4', 'de.hd.main'],
  [null, 'de.hd.main'],
])('shows a slide in the format %s by its variant %s', (formatId, expected) => {
  const keys = ['en.hd.main', 'en.square.main', 'de.square.v2', 'en.vertical.v2', 'en.vertical.main', 'de.hd.main']
  const variants = Object.fromEntries(keys.map((key) => [key, key]))
  const slide = { primaryLanguage: 'de', primaryFormatId: 'hd', variants }
  expect(pickVariantEntry(slide, formatId)?.[0]).toBe(expected)
})

it('takes each side of the canvas from the first that knows it', () => {
  const variant = { layers: [], canvasSize: { width: 800 } as never }
  const state = buildRenderStateFromVariant(variant, { defaultSize: { width: 1, height: 600 } }, null, null, null)
  expect(state).toMatchObject({ width: 800, height: 600, slideKey: 'pres:slide', motion: { preset: 'cut' } })
})
