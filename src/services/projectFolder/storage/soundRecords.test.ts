import { expect, it } from 'vitest'
import { soundRecord } from './soundRecords.ts'

const slideWith = (layers: unknown, more = {}) => ({ id: 's', variants: { 'en.hd.main': { layers } }, ...more })

it.each([
  ['files/Easter.hesk', { name: { a: 1 }, slides: [null] }, { name: 'Easter', slides: [] }],
  ['files/a.hesk', { slides: 'lost' }, { slides: 'lost' }],
  [
    'files/a.hesk',
    { slides: [slideWith([null, { text: { content: 316 }, fills: 'red' }], { name: [] })] },
    { slides: [slideWith([{ text: { content: '316' } }], { name: 'Slide 1' })] },
  ],
  [
    '/w/Sunday/project.hesk',
    { name: {}, files: [null, { filename: 'a.hesk' }, { filename: 4 }] },
    { name: 'Sunday', files: [{ filename: 'a.hesk' }] },
  ],
  ['settings/assets.json', { assets: { a: null, b: { fileSize: 1 } } }, { assets: { b: { fileSize: 1 } } }],
  ['Settings/other.json', { name: {}, slides: [null] }, { name: {}, slides: [null] }],
])('reads %s with %j', (path, stored, sound) => {
  expect(soundRecord(path, stored)).toEqual(sound)
})
