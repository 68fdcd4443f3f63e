import { expect, it } from 'vitest'
import { effectDirectionFromJSON, keyCodeFromJSON, keyCodeToJSON, shapeTypeFromJSON } from './enumMappings.ts'
import { Presentation } from './presentation.ts'
import { PresentationSlide } from './slides.ts'

// Worked out by hand: a tag is the field's number times 8, plus 2 before a length. Writer and reader share their tables,
// so only bytes that come from neither can show a wrong number.
const bytesOf = (hex: string) => Uint8Array.from(hex.split(/\s+/), (pair) => parseInt(pair, 16))

it('reads and writes a song’s name, arrangement, group, cue and licence number', () => {
  const bytes = bytesOf('1a 01 41  5a 03 12 01 42  62 05 0a 03 12 01 43  6a 03 12 01 44  72 03 30 ac 02')
  const song = {
    name: 'A',
    arrangements: [{ name: 'B' }],
    cueGroups: [{ group: { name: 'C' } }],
    cues: [{ name: 'D' }],
    ccli: { songNumber: 300 },
  }
  expect(Presentation.decode(bytes)).toMatchObject(song)
  expect(Presentation.encode(Presentation.create(song)).finish()).toEqual(bytes)
})

it('reads and writes a slide’s element with its bounds and its text', () => {
  const bytes = bytesOf('0a 0d 0a 0b 0a 09 1a 00 6a 05 2a 01 7b 30 01')
  const slide = {
    baseSlide: {
      elements: [{ element: { bounds: {}, text: { rtfData: Uint8Array.of(0x7b), verticalAlignment: 1 } } }],
    },
  }
  expect(PresentationSlide.decode(bytes)).toMatchObject(slide)
  expect(PresentationSlide.encode(PresentationSlide.create(slide)).finish()).toEqual(bytes)
})

it('knows the members of an enumeration, and no others', () => {
  expect([37, 55, 84, 111].map(keyCodeToJSON)).toEqual(
    ['ANSI_EQUAL', 'ANSI_KEYPAD_0', 'F20', 'UP_ARROW'].map((key) => `KEY_CODE_${key}`),
  )
  expect(keyCodeFromJSON('KEY_CODE_JIS_KANA')).toBe(117)
  expect([keyCodeFromJSON(118), effectDirectionFromJSON(3), shapeTypeFromJSON('TYPE_NDI')]).toEqual([-1, -1, -1])
})
