import { expect, it } from 'vitest'
import { parseChordProSong } from '../../../content/songs/parseChordPro.ts'
import { elementsOf, played, textSlide } from '../presentationFixture.ts'
import { ActionType, MusicKey, UrlRoot } from '../schema/enumerations.ts'
import { Presentation } from '../schema/presentation.ts'
import type { ProPresenterBuildInput } from './buildInput.ts'
import { buildProPresenterPresentation } from './buildPresentation.ts'
import { buildSongPresentation, type SongPresentationInput } from './buildSong.ts'

const build = (input: Partial<ProPresenterBuildInput>) =>
  Presentation.decode(buildProPresenterPresentation({ name: 'A', slides: [], ...input }))
const slides = [
  textSlide('Verse', 'a'),
  textSlide('Chorus', 'b'),
  textSlide('Verse', 'c'),
  textSlide('', 'd'),
  textSlide('', 'e'),
]

it.each([
  [undefined, ['Verse 2', 'Chorus 1', ' 1', ' 1']],
  ['contiguous-runs', ['Verse 1', 'Chorus 1', 'Verse 1', ' 1', ' 1']],
] as const)('groups slides by %s', (grouping, expected) => {
  expect(
    build({ slides, grouping }).cueGroups.map(({ group, cueIdentifiers }) => `${group!.name} ${cueIdentifiers.length}`),
  ).toEqual(expected)
})

it('arranges groups by their names, leaving out what has none', () => {
  const presentation = build({ slides, arrangement: ['chorus', ' Verse 1', 'Bridge', '', 'Chorus'] })
  expect(played(presentation)).toEqual(['Chorus:b', 'Verse:a', 'Verse:c', 'Chorus:b'])
})

it.each([
  ['Bbm', { musicKey: MusicKey.MUSIC_KEY_B_FLAT, musicScale: 1 }],
  ['F#', { musicKey: MusicKey.MUSIC_KEY_F_SHARP, musicScale: 0 }],
  ['E#', undefined],
])('writes the key %s', (musicKey, parsed) => {
  const { music } = build({ musicKey })
  expect([music!.userMusicKey, music!.original]).toEqual([musicKey, parsed])
})

it('plays a background before its slide, from an address that ProPresenter finds', () => {
  const backgroundMedia = { absolutePath: '/Users/a/Documents/P/a #1.png', documentsRelativePath: 'P/a #1.png' }
  const [cue] = build({ slides: [textSlide('', 'a', { backgroundMedia })] }).cues
  expect(cue!.actions.map(({ type }) => type)).toEqual([
    ActionType.ACTION_TYPE_BACKGROUND_MEDIA,
    ActionType.ACTION_TYPE_PRESENTATION_SLIDE,
  ])
  expect(cue!.actions[0]!.media!.element!.url).toMatchObject({
    absoluteString: 'file:///Users/a/Documents/P/a%20%231.png',
    local: { root: UrlRoot.ROOT_USER_DOCUMENTS, path: 'P/a #1.png' },
  })
})

const song = (chart: string, more: Partial<SongPresentationInput> = {}) =>
  Presentation.decode(
    buildSongPresentation({ songTitle: 'A', sections: parseChordProSong(chart).sections, linesPerSlide: 2, ...more }),
  )

it('keeps chords on their syllables when a song loses its padding', () => {
  const presentation = song('Verse\n  [G]Great   [C]is\nthy [D]love\n[Em] [G]', {
    textStyle: { textCase: 'upper' },
    ccli: { ccliNumber: '123 (live)', copyright: '© 2020 Hymns Ltd' },
  })
  const chords = presentation.cues.slice(0, 2).map((cue) => elementsOf(cue)[0]!.text!.attributes!.customAttributes)
  expect(played(presentation)).toEqual(['Verse:GREAT IS\nTHY LOVE', 'Verse:', 'Blank:'])
  expect(chords[0]!.map(({ chord, range }) => chord! + range!.start)).toEqual(['G0', 'C6', 'D13'])
  expect(chords[1]!.map(({ chord }) => chord)).toEqual(['Em', 'G'])
  expect(presentation.ccli).toMatchObject({
    songNumber: 123,
    copyrightYear: 2020,
    publisher: 'Hymns Ltd',
    display: true,
  })
})

it('plays sections that are written out again once each time', () => {
  const presentation = song('Verse\none\n\nChorus\nsing\n\nVerse\ntwo\n\nChorus\nsing')
  expect(played(presentation)).toEqual(['Verse:one', 'Chorus:sing', 'Verse (2):two', 'Chorus:sing', 'Blank:'])
  expect(presentation.cues).toHaveLength(4)
})
