import { afterEach, expect, it, vi } from 'vitest'
import type { MediaSource } from '../../../fills/fill.ts'
import { settleRuntimeVideoUploads, videoDisposition } from './clips.ts'
import type { DeliveryContext } from './context.ts'

afterEach(() => vi.unstubAllGlobals())

const megabyte = 1_000_000
const entries: Record<string, object> = {
  hills: { origin: { kind: 'vty-pack', url: 'https://packs.example/hills.mp4' }, renditions: { phone: 'small' } },
  sea: { origin: { kind: 'vty-pack', url: 'https://packs.example/sea.mp4' }, fileSize: 80 * megabyte },
  small: { mimeType: 'video/mp4', fileSize: 9 * megabyte },
}
const context = {
  account: 'church',
  uploader: { upload: async ({ contentHash }: { contentHash: string }) => `https://store/${contentHash}.mp4` },
  assets: {
    getAssetEntry: async (hash: string) => entries[hash] && { hash, mimeType: 'video/mp4', ...entries[hash] },
    getAssetFilePath: async (hash: string) => `/assets/${hash}.mp4`,
  },
} as unknown as DeliveryContext

it("plays a pack's heavy clip on phones from its small copy", async () => {
  vi.stubGlobal('fetch', async () => new Response(null, { headers: { 'content-length': String(80 * megabyte) } }))
  vi.stubGlobal('desktopAPI', { fs: { sha256File: async (path: string) => ({ hex: path.slice(8, -4) }) } })
  const onPhones = async (assetHash: string) => {
    const clip: MediaSource = { assetHash, src: '' }
    videoDisposition(clip, 'phone', context)
    await settleRuntimeVideoUploads()
    return videoDisposition(clip, 'phone', context)
  }
  expect(await onPhones('hills')).toEqual({ url: 'https://store/small.mp4' })
  expect(await onPhones('sea')).toEqual({ reason: expect.stringMatching(/^over the 50 MB phone limit/) as string })
})
