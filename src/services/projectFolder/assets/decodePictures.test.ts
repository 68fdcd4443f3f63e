import { expect, it } from 'vitest'
import { readPsdComposite } from './decodePictures.ts'

it('shows a document of 16 bits as it is, not white', async () => {
  const [size, samples] = [
    [0, 0, 0, 1],
    [0x80, 1, 0x40, 2, 0xff, 0xff],
  ]
  const header = [...Buffer.from('8BPS'), 0, 1, 0, 0, 0, 0, 0, 0, 0, 3, ...size, ...size, 0, 16, 0, 3]
  const [withoutLayers, unpacked] = [Array.from({ length: 12 }, () => 0), [0, 0]]
  const { data } = await readPsdComposite(Uint8Array.from([...header, ...withoutLayers, ...unpacked, ...samples]))
  expect([...data]).toEqual([0x80, 0x40, 0xff, 0xff])
})
