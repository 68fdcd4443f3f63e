import { resolveObjectURL } from 'node:buffer'
import { expect, it } from 'vitest'
import { extractPsdThumbnail } from './psdThumbnail.ts'

const number = (value: number) => value.toString(16).padStart(8, '0')
const hex = (text: string) => Buffer.from(text).toString('hex')
const resource = (id: string, name: string, data: string) =>
  `${hex('8BIM')}${id}${name}${number(data.length / 2)}${data}${data.length % 4 ? '00' : ''}`
const psd = (resources: string) =>
  Buffer.from(`${hex('8BPS')}${'00'.repeat(22)}${number(2)}ffff${number(resources.length / 2)}${resources}`, 'hex')
const other = resource('03ed', `02${hex('ab')}00`, '010203')
const thumbnail = (id: string) => resource(id, '0000', '00'.repeat(28) + hex('picture!'))

it.each([
  ['of a new version, behind a resource of odd length', psd(other + thumbnail('040c')), 'picture!'],
  ['of an old version', psd(thumbnail('0409')), 'picture!'],
  ['without one', psd(other), undefined],
  ['that ends within it', psd(thumbnail('040c')).subarray(0, -2), undefined],
  ['that ends in its head', psd('').subarray(0, 28), undefined],
  ['that is none', Buffer.alloc(90), undefined],
])('the thumbnail of a PSD %s', async (_case, bytes, wanted) => {
  expect(await resolveObjectURL(extractPsdThumbnail(bytes) ?? '')?.text()).toBe(wanted)
})
