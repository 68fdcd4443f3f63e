import { afterEach, expect, it, vi } from 'vitest'
import { createTextLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import { amazonTranslate, libreTranslate, myMemory } from './providers.ts'
import { TranslationRegistry, type TranslationProvider } from './TranslationRegistry.ts'
import { translationRegistry } from './translationService.ts'
import { translateVariantLayers } from './translateVariantLayers.ts'

const request = { text: 'Grace', from: 'en', to: 'es' }
const answer = (body: object, status = 200) => {
  const asked = vi.fn<(address: string) => Promise<Response>>(async () => Response.json(body, { status }))
  vi.stubGlobal('fetch', asked)
  return asked
}
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('asks one service after the other and tells the last one’s problem', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const registry = new TranslationRegistry()
  const failing = (id: string): TranslationProvider => ({ id, translate: () => Promise.reject(new Error(id)) })
  await expect(registry.translate(request, { mode: 'reviewed' })).rejects.toThrow(
    "No translation providers registered for mode 'reviewed'",
  )
  registry.register(failing('one'))
  registry.register(failing('two'), { priority: true })
  await expect(registry.translate(request)).rejects.toThrow('one')
  registry.register({ id: 'three', translate: async () => ({ translated: 'Gracia', providerId: 'three' }) })
  expect((await registry.translate(request)).providerId).toBe('three')
  registry.unregister('two')
  expect(registry.activeId('live')).toBe('one')
})

it.each([
  ['a refusal', { responseStatus: 403, responseDetails: 'Too much' }, 200, 'Too much'],
  ['the words in capitals', { responseStatus: 200, responseData: { translatedText: 'GRACE' } }, 200, 'uppercase echo'],
  ['a broken service', {}, 503, 'MyMemory API error: 503'],
])('takes %s for a failure', async (_name, body, status, message) => {
  answer(body, status)
  await expect(myMemory.translate(request)).rejects.toThrow(message)
})

it('sends each service what it understands, and nothing when there is nothing to translate', async () => {
  const asked = answer({ responseStatus: '200', responseData: { translatedText: '恩典 & 平安', match: 0.9 } })
  expect(await myMemory.translate({ text: 'a & b', from: 'en', to: 'zh' })).toMatchObject({ confidence: 0.9 })
  expect(new URL(asked.mock.calls[0]![0]).search).toBe('?q=a+%26+b&langpair=en%7Czh-CN')
  await myMemory.translate({ ...request, text: ' \n' })
  await libreTranslate.translate({ ...request, to: 'en' })
  expect(asked).toHaveBeenCalledTimes(1)
  await expect(amazonTranslate(async () => null).translate(request)).rejects.toThrow('requires a signed-in account')
})

it('translates songs line by line with their chords, and leaves protected words alone', async () => {
  const words = vi.fn(async ({ text }: { text: string }) => ({ translated: `${text} ${text}`, providerId: 'test' }))
  translationRegistry.register({ id: 'test', translate: words }, { priority: true })
  const song = createTextLayer(0, 0, 'Grace\n\nPeace')
  const songLines = [{ lyrics: 'Grace', chords: [{ chord: 'G', position: 4 }] }, { lyrics: '' }, { lyrics: 'Peace' }]
  const kept: Layer = { ...createTextLayer(0, 0, 'Hesk'), excludeFromTranslation: true }
  const literal = (values: Record<string, string>, locked = {}) =>
    createTextLayer(0, 0, { literal: { values, locked } })
  const typed = literal({ en: 'Love' })
  const byHand = literal({ en: 'Love', es: 'Amor' }, { es: true })
  const onProgress = vi.fn()
  const layers = [{ ...song, text: { ...song.text!, songLines } }, kept, typed, byHand]
  const [translated, same, ...others] = await translateVariantLayers(layers, 'en', 'es', {
    mode: 'reviewed',
    onProgress,
  })
  translationRegistry.unregister('test')
  expect(onProgress.mock.calls).toEqual([
    [1, 3],
    [2, 3],
    [3, 3],
  ])
  expect(translated!.text).toMatchObject({
    content: 'Grace Grace\n\nPeace Peace',
    songLines: [{ chords: [{ position: 9 }] }, { lyrics: '' }, {}],
  })
  expect(same!.text!.content).toBe('Hesk')
  const contents = others.map((layer) => layer.text!.content)
  expect(contents).toMatchObject([
    { literal: { values: { en: 'Love', es: 'Love Love' } } },
    { literal: { values: { es: 'Amor' } } },
  ])
})
