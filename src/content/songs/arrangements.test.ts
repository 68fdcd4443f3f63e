import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createTextLayer } from '../../layers/factories.ts'
import type { StoreSlide } from '../../model/records.ts'
import {
  buildArrangementFromSequence,
  deriveArrangementSections,
  resolveArrangementSlides,
  resolveSlideIdsByName,
} from './arrangements.ts'
import { normalizeSongPresentation } from './normalizeSongPresentation.ts'
import { buildChordProFromSlides } from './writeChordPro.ts'

const named = (...names: string[]) => names.map((name, index) => ({ id: `${index}`, name, groupId: name && 'group' }))
const slides = named('Verse 1 (1/2)', 'Verse 1 (2/2)', 'Chorus', 'Verse 2', 'Chorus', 'Outro', 'Blank')
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))
afterEach(() => void vi.restoreAllMocks())

test('runs of slides are sections, and a repeated one is numbered', () => {
  expect(deriveArrangementSections(named('Verse 1', 'verse 1', 'Chorus', '', 'Chorus'))).toEqual([
    { label: 'Verse 1', slideIds: ['0', '1'] },
    { label: 'Chorus', slideIds: ['2'] },
    { label: 'Slide 4', slideIds: ['3'] },
    { label: 'Chorus (2)', slideIds: ['4'] },
  ])
  expect(resolveSlideIdsByName(['Chorus', 'Verse', 'Chorus (2)', 'Tag'], slides)).toEqual(['2', '0', '1', '4'])
})

test('a sequence is followed as far as the chart allows, and ends on the closing slide', () => {
  expect(
    buildArrangementFromSequence(slides, ['Blank', 'V1', 'Verse 3', 'Chorus x2', 'Ending'], ' ', () => 'id'),
  ).toEqual({
    id: 'id',
    name: 'Default',
    slideIds: ['0', '1', '2', '2', '5', '6'],
    sections: ['Verse 1', 'Chorus', 'Chorus', 'Outro', 'Blank'],
    notes: [
      `PCO's "Verse 3" step has no matching section in this chart — skipped.`,
      `PCO's "Ending" step has no matching section in this chart — used "Outro" instead.`,
    ],
  })
  expect(buildArrangementFromSequence(slides, ['Bridge', ' '])).toBeNull()
})

test('an arrangement plays the slides that are left, and one without any warns once', () => {
  const arrangements = [
    { id: 'a', name: 'Short', slideIds: ['2', 'gone', '2'] },
    { id: 'b', name: 'Lost', slideIds: ['gone'] },
  ]
  expect(resolveArrangementSlides(slides, arrangements, 'Short').map(({ id }) => id)).toEqual(['2', '2'])
  for (const _time of [1, 2]) expect(resolveArrangementSlides(slides, arrangements, 'Lost')).toBe(slides)
  expect(console.warn).toHaveBeenCalledTimes(1)
})

function slideOf(name: string, words: string, designRole = 'lyrics'): StoreSlide {
  const layers = [createTextLayer(0, 0, words)]
  const head = { id: name, name, groupId: 'group', designRole, primaryLanguage: 'en', primaryFormatId: 'hd' }
  return { ...head, layers, variants: { 'en.hd.main': { layers } } } as unknown as StoreSlide
}

test('an older song gets lines and an arrangement once; a sermon with a song in it is left alone', () => {
  const old = [slideOf('Verse (1/2)', 'One'), slideOf('Verse (2/2)', 'Two'), slideOf('Chorus', 'Three')]
  const song = normalizeSongPresentation(old, [], ['Chorus', 'Verse'])
  expect(song.arrangements[0]!.sections).toEqual(['Chorus', 'Verse'])
  expect(normalizeSongPresentation(song.slides, song.arrangements).changed).toBe(false)
  expect(normalizeSongPresentation([...old, slideOf('Point', 'Hope', 'key_point')]).changed).toBe(false)

  song.slides[2]!.variants['en.hd.main']!.layers[0]!.text!.content = 'Typed over'
  expect(buildChordProFromSlides({ slides: song.slides, capo: 0, flavor: 'bare' })).toBe(
    '{capo: 0}\n\nVerse\nOne\nTwo\n\nChorus\nTyped over\n',
  )
})
