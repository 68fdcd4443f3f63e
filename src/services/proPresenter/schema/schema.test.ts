import { expect, it } from 'vitest'
import { Action } from './actions.ts'
import { Slide_Element_DataLink } from './dataLinks.ts'
import { encodeOver } from './encodeOver.ts'
import { ActionType, MusicKey, UrlRoot } from './enumerations.ts'
import { enumFromJSON, enumToJSON, type Draft, type MessageCodec } from './fields.ts'
import { Cue, Presentation } from './presentation.ts'
import { Timestamp } from './shared.ts'
import { CustomAttribute, Graphics_Text, Graphics_Text_Attributes, TextList } from './text.ts'

const bytes = (hex: string) => Uint8Array.from(hex.match(/\w\w/g) ?? [], (pair) => parseInt(pair, 16))
const row = <M>(codec: MessageCodec<M>, draft: Draft<M>, hex: string) =>
  [hex, codec as MessageCodec<unknown>, codec.create(draft)] as const

it.each([
  row(Presentation, {}, ''),
  row(Presentation, { name: 'A' }, '1a 01 41'),
  row(Presentation, { contentDestination: 1 }, '98 01 01'),
  row(Presentation, { slideShowDuration: 0 }, 'a1 01 0000000000000000'),
  row(Presentation, { ccli: {} }, '72 00'),
  row(Action, { type: ActionType.ACTION_TYPE_PRESENTATION_SLIDE, slide: {} }, '48 0b ba 01 00'),
  row(Action, { type: 16 }, '48 10'),
  row(Graphics_Text, {}, '30 00'),
  row(Graphics_Text_Attributes, { capitalization: 1, textGradientFill: {}, underlineStyle: {} }, '10 01 72 00 22 00'),
  row(Graphics_Text_Attributes, { customAttributes: [{ chord: 'G' }, {}] }, '6a 03 3a 01 47 6a 00'),
  row(CustomAttribute, { capitalization: 0, chord: '' }, '10 00 3a 00'),
  row(TextList, { isEnabled: true, prefix: '(', startingNumber: 3 }, '08 01 1a 01 28 28 03'),
  row(TextList, { startingNumber: -1 }, '28 ffffffffffffffffff01'),
  row(Slide_Element_DataLink, { playbackMarkerColor: {} }, '82 02 00'),
  row(Timestamp, { seconds: Number.MAX_SAFE_INTEGER }, '08 ffffffffffffff0f'),
])('writes and reads the bytes "%s"', (hex, codec, message) => {
  expect(codec.encode(message).finish()).toEqual(bytes(hex))
  expect(codec.decode(bytes(hex))).toEqual(message)
})

it('writes back the fields that it does not know, at every depth', () => {
  const file = bytes('0a 02 08 01  1a 01 41  6a 0c 52 08 c2 02 02 08 07 9a 02 00 48 05  f8 07 2a  85 08 01020304')
  const read = Presentation.decode(file)
  expect(read.cues[0]!.actions[0]!.macro).toBeDefined()
  expect(Presentation.encode(Presentation.create(read)).finish()).toEqual(file)
})

it('leaves what was not changed byte for byte, also numbers that are out of place', () => {
  // A cue that is enabled "5" times, and one with an action that is, each with an empty name written out.
  const [cue, action] = ['6a 04 60 05 12 00', '52 04 30 05 12 00']
  const file = bytes(`1a 01 41  6a 0d 0a 02 0a 00 12 01 44 ${action}  ${cue}`)
  const read = Presentation.decode(file)
  const [first, second] = read.cues
  const changed = { ...read, cues: [{ ...second! }, { ...first!, name: 'E' }] }
  expect(encodeOver(file, changed)).toEqual(bytes(`1a 01 41  ${cue}  6a 0d 0a 02 0a 00 12 01 45 ${action}`))
})

it.each([
  ['a name twice', '1a 01 41 1a 01 42', 'B'],
  ['a name of another wire type', '1a 01 41 18 05', 'A'],
  ['a tag of zero', '1a 01 41 00 1a 01 42', 'A'],
  ['a tag of zero in a nested message', '12 02 00 07 1a 01 42', 'B'],
])('reads %s', (_what, hex, name) => expect(Presentation.decode(bytes(hex)).name).toBe(name))

it('refuses what is cut off or too large', () => {
  expect(() => Presentation.decode(bytes('1a 05 41'))).toThrow()
  expect(() => Timestamp.decode(bytes('08 8080808080808010'))).toThrow('larger than Number.MAX_SAFE_INTEGER')
})

it('has a JSON form, read under both spellings', () => {
  const read = Presentation.fromJSON({
    cueGroups: {},
    cue_groups: [{ group: { name: 7 } }],
    musicKey: 'G',
    music_key: 'A',
    ccli: { artwork: 'AQI=', song_number: '12' },
    cues: [{ actions: [{ type: 'ACTION_TYPE_MEDIA' }, { type: 16 }] }],
  })
  expect(Presentation.toJSON(read)).toEqual({
    cueGroups: [{ group: { name: '7' } }],
    musicKey: 'G',
    ccli: { artwork: 'AQI=', songNumber: 12 },
    cues: [{ actions: [{ type: 'ACTION_TYPE_MEDIA' }, { type: 'UNRECOGNIZED' }] }],
  })
  expect(Cue.fromJSON({ is_enabled: true }).isEnabled).toBe(false)
  expect(enumFromJSON(ActionType, '11')).toBe(-1)
  expect(enumToJSON(UrlRoot, 11)).toBe('ROOT_USER_DESKTOP')
  expect(MusicKey.MUSIC_KEY_G_SHARP).toBe(20)
})
