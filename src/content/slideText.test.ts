import { expect, it } from 'vitest'
import type { Layer } from '../layers/layer.ts'
import { slideBodyAndChords } from './slideText.ts'

const text = (content: string, more: object = {}) =>
  ({ type: 'text', text: { content, fontSize: 40, ...more } }) as unknown as Layer
const line = (lyrics: string, chord?: string) => ({ lyrics, chords: chord ? [{ id: 'c', chord, position: 0 }] : [] })

it.each([
  [[text('1 of 3', { fontSize: 12 }), text('[G]Amazing [C]grace')], 'Amazing grace\n\n1 of 3', '[G]Amazing [C]grace'],
  [
    [text('', { songLines: [line('How sweet', 'D'), line('the sound')] })],
    'How sweet\nthe sound',
    '[D]How sweet\nthe sound',
  ],
  [[text('', { songLines: [line('', 'D')] })], '', '[D]'],
  [[text('[Chorus]', { songLines: [line('no chord')] })], '[Chorus]', ''],
])('tells the words of a slide from its chords', (layers, body, chords) => {
  expect(slideBodyAndChords(layers)).toEqual({ body, chords })
})
