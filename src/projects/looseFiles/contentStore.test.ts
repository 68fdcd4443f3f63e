import { expect, it, onTestFinished, vi } from 'vitest'
import { readFromContentStore } from './contentStore.ts'

it('fetches only what the organisation has, and asks for no ordinary name', async () => {
  const [present, absent] = ['a', 'b'].map((digit) => digit.repeat(64))
  const serve = vi.fn(async (address: string, options?: { body?: string }) => {
    if (address === 'https://store.example/photo') return new Response(Uint8Array.of(7))
    const status = options?.body?.includes(present!) ? 'present' : 'upload'
    return Response.json({ results: [{ status, publicUrl: 'https://store.example/photo' }] })
  })
  vi.stubGlobal('fetch', serve)
  onTestFinished(() => void vi.unstubAllGlobals())
  const read = (name: string) => readFromContentStore({ baseUrl: 'https://service.example', token: 'token' }, name)
  expect([await read('photo.png'), serve.mock.calls]).toEqual([null, []])
  expect(await read(`${present!.toUpperCase()}.PNG`)).toEqual(Uint8Array.of(7))
  expect(await read(`${absent}.png`)).toBeNull()
})
