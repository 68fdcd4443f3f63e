import { expect, test } from 'vitest'
import { readTextFile } from './readTextFile.ts'

test('text is read whatever program wrote it', async () => {
  const read = (...bytes: number[]) => readTextFile(new Blob([new Uint8Array(bytes)]))
  expect(await read(0xef, 0xbb, 0xbf, 0x47, 0xc3, 0xbc, 0x74)).toBe('Güt')
  expect(await read(0x47, 0xfc, 0x74)).toBe('Güt')
  expect(await read(0xff, 0xfe, 0x47, 0, 0xfc, 0)).toBe('Gü')
})
