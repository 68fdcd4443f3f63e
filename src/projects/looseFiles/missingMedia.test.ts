import { afterEach, expect, it, vi } from 'vitest'
import { withoutLoadable } from './missingMedia.ts'

afterEach(() => vi.unstubAllGlobals())

it('leaves out what still shows from where it lies, unless another layer needs it elsewhere', async () => {
  const there = 'hesk-asset://local/themes/assets/dove.png'
  vi.stubGlobal('fetch', async (source: string) => new Response(null, { status: source === there ? 200 : 404 }))
  const media = [there, '../assets/choir.png', 'hesk-asset://local/gone/assets/cross.png'].map((src) => ({ src }))
  const missing = ['dove.png', 'choir.png', 'cross.png']
  expect(await withoutLoadable({ layers: media }, missing)).toEqual(['choir.png', 'cross.png'])
  expect(await withoutLoadable({ layers: [...media, { src: '../assets/dove.png' }] }, missing)).toContain('dove.png')
})
