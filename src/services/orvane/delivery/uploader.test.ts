import { expect, it } from 'vitest'
import { OrvaneApiError, type ResolveAnswer, type UploadRequest, type UploadTicket } from '../client/index.ts'
import { createVerifiedUploader, verifiedObjectOf, type UploadRoutes } from './uploader.ts'

const picture: UploadRequest = { contentHash: 'a'.repeat(64), ext: 'png', contentType: 'image/png', byteSize: 3 }
const blob = new Blob(['abc'])

/** A service whose batch route gives that answer; `puts` are the addresses to which bytes were sent. */
function serviceWith(server: string, answer: ResolveAnswer | Error, more: Partial<UploadRoutes> = {}) {
  const [puts, asked]: [string[], string[]] = [[], []]
  const ticketOf = (route: string) => async (): Promise<UploadTicket> => {
    asked.push(route)
    return { publicUrl: `${server}/a.png`, uploadUrl: `${server}/${route}`, alreadyExists: false }
  }
  const routes: UploadRoutes = {
    server,
    resolve: async () => {
      asked.push('batch')
      if (answer instanceof Error) throw answer
      return [answer]
    },
    perItemRequestUpload: ticketOf('item'),
    legacyRequestUpload: ticketOf('legacy'),
    put: async (url, _blob, _onProgress, headers) => void puts.push(`${url} ${headers?.['x-sum'] ?? ''}`.trim()),
    ...more,
  }
  return { puts, asked, uploader: createVerifiedUploader(routes) }
}
const refusing =
  (status: number): UploadRoutes['put'] =>
  async (url) => {
    if (url.endsWith('/verified')) throw new OrvaneApiError(status, 'refused')
  }
const verified = (server: string): ResolveAnswer => ({
  publicUrl: `${server}/a.png`,
  uploadUrl: `${server}/verified`,
  headers: { 'x-sum': '1' },
})

it('sends what the service lacks, once and with its headers, and reads nothing that it has', async () => {
  const fresh = serviceWith('https://fresh', verified('https://fresh'))
  expect(await fresh.uploader.upload(picture, () => blob)).toBe('https://fresh/a.png')
  expect(fresh.puts).toEqual(['https://fresh/verified 1'])
  expect(verifiedObjectOf('https://fresh/a.png')).toMatchObject({ sha256: picture.contentHash, byteSize: 3 })

  const full = serviceWith('https://full', { status: 'present', publicUrl: 'https://full/a.png' })
  const unread = () => Promise.reject(new Error('read for nothing'))
  expect(await full.uploader.upload(picture, unread)).toBe('https://full/a.png')
  expect(full.puts).toEqual([])
})

it('goes round a storage that refuses a verified upload, unless that means another object', async () => {
  const put = refusing(403)
  const same = serviceWith('https://same', verified('https://same'), { put })
  expect(await same.uploader.upload(picture, () => blob)).toBe('https://same/a.png')
  expect(same.asked).toEqual(['batch', 'item'])

  const other = serviceWith(
    'https://other',
    { ...verified('https://other'), publicUrl: 'https://other/b.png' },
    { put },
  )
  await expect(other.uploader.upload(picture, () => blob)).rejects.toThrow('names a different object')
})

it('leaves a failing batch route alone for a while', async () => {
  const { uploader, asked, puts } = serviceWith('https://down', new OrvaneApiError(500, 'down'))
  for (const ext of ['png', 'webp']) await uploader.upload({ ...picture, ext }, () => blob)
  expect(asked).toEqual(['batch', 'legacy', 'legacy'])
  expect(puts).toHaveLength(2)
})
