import { afterEach, expect, it, vi } from 'vitest'
import { convertUnsupportedImage } from './convertImage.ts'

afterEach(() => vi.unstubAllGlobals())

it.each([
  ['IMG_1.jpg', 'ftypheic', 'converted'],
  ['IMG_1.HEIC', 'ftypmif1', 'converted'],
  ['clip.mp4', 'ftypisom', '\0\0\0\x18ftypisom'],
])('takes %s for what it is: %s', async (name, start, expected) => {
  const decodeImage = async () => ({ ok: true, data: new TextEncoder().encode('converted') })
  vi.stubGlobal('desktopAPI', { image: { decodeImage } })
  const result = await convertUnsupportedImage(new File([`\0\0\0\x18${start}`], name))
  expect('file' in result && (await result.file.text())).toBe(expected)
})
