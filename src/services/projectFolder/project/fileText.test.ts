import { expect, it } from 'vitest'
import { stripNullAttrsReplacer } from '../versionedFileWriter.ts'
import { encodeProjectFile } from './fileText.ts'

it.each([
  {},
  { slides: [] },
  { id: 'ü', gone: undefined, content: { attrs: { a: null }, text: 'two\nlines' }, list: [] },
  { id: 'a', slides: [{ id: 1, variants: { 'en.hd.main': { layers: [{ attrs: { b: null } }] } } }, null], name: 'n' },
])('writes the same text as in one go: %j', async (content) => {
  const expected = JSON.stringify(content, stripNullAttrsReplacer, 2)
  for (const sharesSlides of [false, true, true])
    expect(new TextDecoder().decode(await encodeProjectFile(content, { sharesSlides }))).toBe(expected)
})
