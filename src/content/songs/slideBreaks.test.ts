import { expect, it } from 'vitest'
import { createTextLayer } from '../../layers/factories.ts'
import type { StoreSlide } from '../../model/records.ts'
import { arrangementsAfterBreak, mergeSlideWithPrevious, moveSlideBreak, splitSlideAtLine } from './slideBreaks.ts'
import { linesOfVariant, placeAmongLines, splitSongLineAt } from './slideLines.ts'

/** Each line has a chord on its second word. */
function slideOf(id: string, name: string, words: Record<string, string>, more: Partial<StoreSlide> = {}): StoreSlide {
  const variantOf = (content: string) => {
    const songLines = content.split('\n').map((lyrics, at) => ({
      id: `l${at}`,
      lyrics,
      chords: [{ id: `c${at}`, chord: 'G', position: lyrics.indexOf(' ') + 1 }],
    }))
    const layer = createTextLayer(0, 0, content)
    return { layers: [{ ...layer, text: { ...layer.text!, songLines, sectionId: name.slice(0, 5) } }] }
  }
  const variants = Object.fromEntries(
    Object.entries(words).map(([language, content]) => [`${language}.hd.main`, variantOf(content)]),
  )
  return {
    id,
    name,
    order: 0,
    primaryLanguage: 'en',
    primaryFormatId: 'hd',
    layers: variants['en.hd.main']!.layers,
    variants,
    ...more,
  } as unknown as StoreSlide
}
const wordsIn = (slides: StoreSlide[] | null, language: string) =>
  slides?.map(({ variants }) => variants[`${language}.hd.main`]?.layers[0]!.text!.content)
const verse = slideOf(
  'v',
  'Verse',
  { en: 'Amazing grace\nhow sweet\nthe sound', es: 'Sublime gracia\ndel Señor\nque salvó' },
  { notes: 'Slowly' },
)
const chorus = slideOf('c', 'Chorus', { en: 'My chains' })

it('splits in every language and merges back to what there was', () => {
  const split = splitSlideAtLine([verse, chorus], { slideId: 'v', lineIndex: 1 })!
  expect(split.map(({ name, order, notes }) => [name, order, notes])).toEqual([
    ['Verse (1/2)', 0, 'Slowly'],
    ['Verse (2/2)', 1, undefined],
    ['Chorus', 2, undefined],
  ])
  expect(wordsIn(split, 'es')).toEqual(['Sublime gracia', 'del Señor\nque salvó', undefined])
  expect(split[1]!.layers[0]!.id).not.toBe(split[0]!.layers[0]!.id)
  const [merged] = mergeSlideWithPrevious(split, split[1]!.id)!
  for (const key of Object.keys(verse.variants))
    expect(merged!.variants[key]!.layers).toEqual(verse.variants[key]!.layers)
  expect(merged!.name).toBe('Verse')
  const [arrangement] = arrangementsAfterBreak(
    [{ id: 'a', name: '', slideIds: ['v', 'c', 'v'] }],
    [verse, chorus],
    split,
  )
  expect(arrangement!.slideIds).toEqual(['v', split[1]!.id, 'c', 'v', split[1]!.id])
  expect(arrangementsAfterBreak([arrangement!], split, [merged!, chorus])[0]!.slideIds).toEqual(['v', 'c', 'v'])
})

it('leaves no slide without a line, and no section in another', () => {
  const refused = [0, 3].map((lineIndex) => splitSlideAtLine([verse], { slideId: 'v', lineIndex }))
  expect([...refused, ...['v', 'c'].map((id) => mergeSlideWithPrevious([verse, chorus], id))]).toEqual([
    null,
    null,
    null,
    null,
  ])
})

it('keeps the words of a language that only one of two slides has', () => {
  const second = slideOf('w', 'Verse (2/2)', { en: 'that saved\na wretch', de: 'die mich\ngerettet hat' })
  const merged = mergeSlideWithPrevious([verse, second], 'w')
  expect(wordsIn(merged, 'es')).toEqual(['Sublime gracia\ndel Señor\nque salvó\nthat saved\na wretch'])
  expect(wordsIn(merged, 'de')).toEqual(['Amazing grace\nhow sweet\nthe sound\ndie mich\ngerettet hat'])
  const moved = moveSlideBreak([verse, second], 'w', -1)
  expect([moved![1]!.id, wordsIn(moved, 'es')![1], wordsIn(moved, 'de')![1]]).toEqual([
    'w',
    'que salvó\nthat saved\na wretch',
    'the sound\ndie mich\ngerettet hat',
  ])
})

it('splits the languages of a text that holds several', () => {
  const both = slideOf('v', 'Verse', { en: 'one a\ntwo b' })
  both.variants['en.hd.main']!.layers[0]!.text!.content = {
    literal: { values: { en: 'one a\ntwo b', es: 'uno a\ndos b' } },
  }
  expect(wordsIn(splitSlideAtLine([both], { slideId: 'v', lineIndex: 1 }), 'en')![1]).toEqual({
    literal: { values: { en: 'two b', es: 'dos b' } },
  })
})

it('breaks a line where the cursor is, a translation between words, and gives each part an id of its own', () => {
  const { index, offset } = placeAmongLines(linesOfVariant(verse, 'en.hd.main').lines, 'Amazing grace\nhow')
  const broken = splitSongLineAt(splitSongLineAt(verse, index, offset), index, 1)
  const { lines } = linesOfVariant(broken, 'en.hd.main')
  expect(lines.slice(1, 4).map(({ lyrics, chords }) => [lyrics, chords.map(({ position }) => position)])).toEqual([
    ['h', []],
    ['ow ', []],
    ['sweet', [0]],
  ])
  expect(new Set(lines.map(({ id }) => id)).size).toBe(5)
  expect(wordsIn([splitSongLineAt(verse, 0, 2)], 'es')).toEqual(['Sublime \ngracia\ndel Señor\nque salvó'])
})

it('cuts the slice of a slide that follows its words, and tells the whole stream', () => {
  const source = {
    role: 'lyrics',
    streamId: 's',
    blocks: ['a', 'b', 'c', 'd'].map((id) => ({ id, kind: 'line', text: id })),
  }
  const slides = [
    { ...verse, contentSource: { ...source, slice: { from: 'a', to: 'c' } } },
    { ...chorus, contentSource: { ...source, slice: { from: 'd', to: 'd' } } },
  ]
  const told = (list: StoreSlide[]) =>
    list.map(({ contentSource }) => [
      Object.values(contentSource!.slice!).join(''),
      contentSource!.flow!.slideBreaks!.map(({ blockId }) => blockId),
    ])
  const split = splitSlideAtLine(slides, { slideId: 'v', lineIndex: 2 })!
  expect(told(split)).toEqual([
    ['ab', ['c']],
    ['cc', ['c']],
    ['dd', ['c']],
  ])
  expect(told(mergeSlideWithPrevious(split, split[1]!.id)!)).toEqual([
    ['ac', []],
    ['dd', []],
  ])
})
