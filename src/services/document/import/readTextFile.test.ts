import { expect, it } from 'vitest'
import { readTextFile } from './readTextFile.ts'

it.each([
  ['UTF-8', [0xef, 0xbb, 0xbf, 0x47, 0xc3, 0xbc]],
  ['Windows-1252', [0x47, 0xfc]],
  ['UTF-16', [0xff, 0xfe, 0x47, 0, 0xfc, 0]],
])('reads a text that was saved as %s', async (_, bytes) => {
  expect(await readTextFile(new File([new Uint8Array(bytes)], 'a.txt'))).toBe('Gü')
})
