import { BinaryReader, WireType } from '@bufbuild/protobuf/wire'
import { expect, it } from 'vitest'
import { buildProPresenterPresentation } from '../writing/buildPresentation.ts'
import { effectDirectionFromJSON, keyCodeFromJSON, keyCodeToJSON, shapeTypeFromJSON } from './enumMappings.ts'
import { Presentation } from './presentation.ts'
import { SlidePresentation } from './slides.ts'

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
  expect(SlidePresentation.decode(bytes)).toMatchObject(slide)
  expect(SlidePresentation.encode(SlidePresentation.create(slide)).finish()).toEqual(bytes)
})

/** What stands in a file at the end of a path of field numbers. */
function valuesAt(bytes: Uint8Array, path: readonly number[]): (Uint8Array | number)[] {
  const reader = new BinaryReader(bytes)
  const found: (Uint8Array | number)[] = []
  while (reader.pos < reader.len) {
    const [number, wireType] = reader.tag()
    const value = wireType === WireType.Varint ? reader.uint32() : reader.skip(wireType, number)
    if (number !== path[0]) continue
    const content = typeof value === 'number' ? value : new BinaryReader(value).bytes()
    found.push(...(path.length > 1 ? valuesAt(content as Uint8Array, path.slice(1)) : [content]))
  }
  return found
}

it('exports a song with everything in the field where ProPresenter looks for it', () => {
  const textLayers = [{ text: 'Sing', chords: [{ chord: 'G', position: 0 }] }]
  const slideData = { width: 1920, height: 1080, textLayers, backgroundMedia: { bundlePath: 'a.png' } }
  const file = buildProPresenterPresentation({
    name: 'Song',
    slides: [{ name: 'Label', sectionName: 'Verse', slideData }],
    arrangement: ['Verse'],
    ccli: { ccliNumber: '300', display: true },
    musicKey: 'G',
  })
  const at = (...path: number[]) =>
    valuesAt(file, path).map((value) => (typeof value === 'number' ? value : new TextDecoder().decode(value)))
  const text = [13, 10, 23, 2, 1, 1, 1, 13]
  expect([at(3), at(12, 1, 2), at(14, 6), at(14, 7), at(22)]).toEqual([['Song'], ['Verse'], [300], [1], ['G']])
  const identifier = [expect.stringMatching(/^[\dA-F-]{36}$/)]
  expect([at(10, 1), at(11, 3, 1), at(12, 2, 1)]).toEqual([identifier, identifier, identifier])
  expect([at(10), at(11, 3), at(12, 2)]).toEqual([at(11, 1), at(12, 1, 1), at(13, 1)])
  expect([at(13, 12), at(13, 10, 6), at(13, 10, 9)]).toEqual([[1], [1, 1], [13, 11]])
  expect([at(13, 10, 20, 5, 2, 4, 1), at(13, 10, 20, 6), at(13, 10, 20, 11)]).toEqual([[12], [''], [1]])
  expect(at(...text, 5)).toEqual([expect.stringMatching(/^\{\\rtf.*Sing/s)])
  expect(at(...text, 3, 13, 7)).toEqual(['G'])
})

it('knows the members of an enumeration, and no others', () => {
  expect([37, 55, 84, 111].map(keyCodeToJSON)).toEqual(
    ['ANSI_EQUAL', 'ANSI_KEYPAD_0', 'F20', 'UP_ARROW'].map((key) => `KEY_CODE_${key}`),
  )
  expect(keyCodeFromJSON('KEY_CODE_JIS_KANA')).toBe(117)
  expect([keyCodeFromJSON(118), effectDirectionFromJSON(3), shapeTypeFromJSON('TYPE_NDI')]).toEqual([-1, -1, -1])
})
