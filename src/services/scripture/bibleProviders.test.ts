import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { makerSettings } from '../app/makerServices.ts'
import { createLocalBibleProvider } from './bibleProviders.ts'
import { listScriptureTranslations, lookupScripturePassage } from './scriptureService.ts'

const verse = (number: number, ...content: unknown[]) => ({ type: 'verse', number, content })
const chapter = [
  { type: 'heading', content: ['Love'] },
  verse(16, 'For God', { noteId: 1 }, ', so'),
  verse(17, { text: 'Not', poem: 1 }),
]
const answers: Record<string, [number, unknown]> = {
  '/BSB/JHN/3.json': [200, { chapter: { content: chapter } }],
  '/BSB/JHN/4.json': [200, 'no chapter'],
  '/bundle.json': [200, Array.from({ length: 66 }, () => [['First', 'Second']])],
  'John 11:35': [200, { canonical: 'John 11:35', passages: [' [35] Jesus wept. '] }],
  'John 1:1': [503, {}],
  'John 1:2': [503, { error: 'not_configured' }],
}
const server = createServer((request, response) => {
  const { pathname, searchParams } = new URL(request.url!, 'http://localhost')
  const [status, body] = answers[searchParams.get('q') ?? pathname] ?? [404, {}]
  response.writeHead(status).end(JSON.stringify(body))
})
let address = ''
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  Object.assign(makerSettings, { HESK_BIBLE_ADDRESS: address, HESK_BACKEND_ADDRESS: address })
})
afterAll(() => void server.close())

test('a range of the open service ends with its chapter, without headings and footnotes', async () => {
  expect(await lookupScripturePassage('jn 3:16-100', 'BSB')).toEqual({
    reference: 'John 3:16-17',
    text: '[16] For God, so [17] Not',
    translation: 'BSB',
  })
})

test.each([
  [' ', 'Please enter'],
  ['Nobody 1', 'Invalid Bible reference'],
  ['John 3:99', 'No passage found'],
  ['John 30', 'No passage found'],
  ['John 4', 'malformed response'],
])('%j fails with a sentence', (reference, words) =>
  expect(lookupScripturePassage(reference, 'BSB')).rejects.toThrow(words),
)

test('the ESV stays on after a passing failure, and off once the backend has none', async () => {
  await expect(lookupScripturePassage('John 1:1', 'ESV')).rejects.toThrow('temporarily')
  expect((await lookupScripturePassage('John 11:35', 'ESV')).text).toBe('[35] Jesus wept.')
  await expect(lookupScripturePassage('John 1:2', 'ESV')).rejects.toMatchObject({ code: 'NO_API_KEY' })
  await expect(lookupScripturePassage('John 11:35', 'ESV')).rejects.toMatchObject({ code: 'NO_API_KEY' })
  expect(listScriptureTranslations()[0]).toMatchObject({ code: 'ESV', available: false })
})

test('a translation of the program answers by itself, and by the network when its file is gone', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const local = (id: string, file: string) =>
    createLocalBibleProvider({
      id,
      name: id,
      attribution: '',
      fallbackTranslationId: 'BSB',
      bundleAddress: `${address}/${file}`,
    })
  expect((await local('A', 'bundle.json').lookup('Ruth 1')).text).toBe('[1] First [2] Second')
  for (const _time of [1, 2]) expect((await local('B', 'gone.json').lookup('John 3:17')).text).toBe('[17] Not')
  expect(warn).toHaveBeenCalledTimes(1)
})
