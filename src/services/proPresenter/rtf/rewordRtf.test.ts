import { expect, it } from 'vitest'
import { parseSimpleRtf } from './parseSimpleRtf.ts'
import { rewordRtf } from './rewordRtf.ts'

const lyrics = String.raw`{\rtf1{\fonttbl\f0 Arial;}\f0\fs60\strokewidth-40 Amazng \b grace\par\fs40\i"how\b0  sweet\'92s\u8217?"}`

it.each([
  ['a letter more', 'Amazing grace\n"how sweet’s’"', lyrics.replace('zng', 'zing')],
  ['a line start', 'Amazng grace\nO "how sweet’s’"', lyrics.replace('\\i"', '\\i O "')],
  ['a sign less after a code', 'Amazng grace\nhow sweet’s’"', lyrics.replace('\\i"', '\\i ')],
  ['words across styles', 'Amazet’s’"', lyrics.replace(/zng .*sweet/, 'z\\b \\fs40\\i\\b0 et')],
  ['an escaped letter', 'Amazng grace\n"how sweet’sé"', lyrics.replace('\\u8217?', '\\u233?')],
  ['a new end', 'Amazng grace\n"how sweet’s’"\n{主}', lyrics.replace(/"}$/, '"\\\n\\{\\u20027?\\}}')],
])('changes %s, and nothing else of the document', (_what, words, expected) => {
  const source = new TextEncoder().encode(lyrics)
  const written = rewordRtf(source, parseSimpleRtf(source).text, words)!
  expect(new TextDecoder().decode(written)).toBe(expected)
  expect(parseSimpleRtf(written).text).toBe(words)
})

it('closes every group that it leaves open, also behind a letter without its substitute', () => {
  const source = new TextEncoder().encode(String.raw`{\rtf1 a\u8364 {\b b}}`)
  expect(new TextDecoder().decode(rewordRtf(source, 'a€b', 'ab'))).toBe(String.raw`{\rtf1 a{\b b}}`)
})

it('writes small letters among small ones that are shown in capitals', () => {
  const source = new TextEncoder().encode(String.raw`{\rtf1 Amazng grace}`)
  const written = rewordRtf(source, 'AMAZNG GRACE', 'AMAZING GRACE', { inCapitals: true })
  expect(new TextDecoder().decode(written)).toBe(String.raw`{\rtf1 Amazing grace}`)
  expect(rewordRtf(source, 'Other words', 'Other')).toBeUndefined()
})
