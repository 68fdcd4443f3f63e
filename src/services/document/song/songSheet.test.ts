import { EditorState } from '@tiptap/pm/state'
import { getSchema } from '@tiptap/core'
import { expect, it } from 'vitest'
import { parseChordProSong } from '../../../content/songs/parseChordPro.ts'
import { lineToChordPro } from '../../../content/songs/writeChordPro.ts'
import { slideOf } from '../../../hooks/editorStore/storeFixture.ts'
import type { StoreSlide } from '../../../model/records.ts'
import { contentOf } from '../editor/documentSchema.ts'
import { chordLineText, wrapSongLine } from '../export/chordChart.ts'
import { applySongDocumentToSlides, followSlides } from './applySongDocument.ts'
import { chordLayer, chordLayerOf, withChords } from './chordLayer.ts'
import { lineDiffOps } from './lineDiff.ts'
import { songExtensions } from './songSchema.ts'
import { buildSongDocument, readSongDocumentSegments, segmentsOfSlides, segmentsOfSong } from './songSheet.ts'

const schema = getSchema(songExtensions())
const apply = (slides: StoreSlide[], segments: Parameters<typeof applySongDocumentToSlides>[1]) =>
  applySongDocumentToSlides(slides, segments, (layer) => layer)
const chart = parseChordProSong('Verse 1\n[G]one\ntwo[D]\nthree\nfour\nfive\n\nChorus\n[C]six')
const song = apply([], segmentsOfSong(chart, [], { linesPerSlide: 2, keepsBreaks: false }))
const told = (slides: StoreSlide[]) =>
  segmentsOfSlides(slides).map(({ slideId, lines }) => {
    const { name } = slides.find(({ id }) => id === slideId)!
    return `${song.findIndex(({ id }) => id === slideId)} ${name}: ${lines.map(lineToChordPro).join('/')}`
  })

type Edit = (tr: EditorState['tr'], before: (text: string) => number) => EditorState['tr']
function edited(edit: Edit, slides = song): StoreSlide[] {
  const { json, decorations } = buildSongDocument(segmentsOfSlides(slides))
  let state = EditorState.create({ doc: schema.nodeFromJSON(json), plugins: [chordLayer()] })
  state = state.apply(withChords(state.tr, { chords: decorations }))
  const starts = new Map<string, number>()
  state.doc.forEach((node, pos) => starts.set(node.textContent, pos))
  state = state.apply(edit(state.tr, (text) => starts.get(text)!))
  return apply(
    slides,
    readSongDocumentSegments({ json: contentOf(state.doc), decorations: [...chordLayerOf(state).chords] }),
  )
}
const [verse2, verse3, chorus] = ['1 Verse 1 (2/3): three/four', '2 Verse 1 (3/3): five', '3 Chorus: [C]six']

it.each<[string, Edit, string[]]>([
  [
    'words before a chord',
    (tr, at) => tr.insertText('Oh ', at('one') + 1),
    ['0 Verse 1 (1/3): Oh [G]one/two[D]', verse2, verse3, chorus],
  ],
  ['a deleted line', (tr, at) => tr.delete(at('one'), at('two')), ['0 Verse 1 (1/3): two[D]', verse2, verse3, chorus]],
  [
    'a new line after a last chord',
    (tr, at) => tr.split(at('two') + 4).insertText('and', at('two') + 6),
    ['0 Verse 1 (1/3): [G]one/two[D]/and', verse2, verse3, chorus],
  ],
  [
    'a break taken out',
    (tr, at) => tr.delete(at('three') - 1, at('three')),
    ['0 Verse 1 (1/2): [G]one/two[D]/three/four', '2 Verse 1 (2/2): five', chorus],
  ],
  [
    'a section begun in the middle',
    (tr, at) => tr.insert(at('four'), schema.node('heading', null, schema.text('Bridge'))),
    [
      '0 Verse 1 (1/2): [G]one/two[D]',
      '1 Verse 1 (2/2): three',
      '-1 Bridge (1/2): four',
      '2 Bridge (2/2): five',
      chorus,
    ],
  ],
  ['a whole section deleted', (tr, at) => tr.delete(0, at('Chorus')), [chorus]],
  [
    'everything typed over',
    (tr) => tr.replaceWith(0, tr.doc.content.size, schema.node('paragraph', null, schema.text('new'))),
    ['0 Slide 1: new'],
  ],
])('carries %s to the slides', (_name, edit, expected) => {
  expect(told(edited(edit))).toEqual(expected)
})

it('leaves slides alone that say the same, an empty last line included, and those without words in their place', () => {
  const slides = [slideOf('title', { 'en.hd': [] }), ...song].map((slide, order) => ({ ...slide, order }))
  const after = edited((tr) => tr.insert(tr.doc.content.size, schema.node('paragraph')), slides)
  expect(after.map((slide, at) => slide === slides[at])).toEqual(slides.map(() => true))
})

it('plays a slide that was split off wherever its section is played', () => {
  const after = edited((tr, at) => tr.split(at('six') + 2).insert(at('six') + 3, schema.node('songSlideBreak')))
  const slideIds = [3, 0, 1, 2, 3].map((at) => song[at]!.id)
  const [main] = followSlides([{ id: 'a', name: 'Main', slideIds, sections: ['Chorus'] }], song, after)
  expect(main!.slideIds.map((id) => after.findIndex((slide) => slide.id === id))).toEqual([3, 4, 0, 1, 2, 3, 4])
  expect(main!.sections).toEqual(['Chorus', 'Verse 1', 'Chorus'])
})

it.each([
  ['abc', 'axc', 'match modify match'],
  ['abc', 'ac', 'match remove match'],
  ['ab', 'abc', 'match match add'],
  ['ab', 'b', 'remove match'],
])('gets from the lines %s to %s', (before, after, steps) => {
  expect(lineDiffOps(before.split(''), after.split('')).join(' ')).toBe(steps)
})

it('prints each chord above its letter, also when the line is too long for its column', () => {
  const [line] = parseChordProSong('[Gmaj7]A[C]mazing grace how [D]sweet').sections[0]!.lines
  expect(wrapSongLine(line!, 14).flatMap((part) => [chordLineText(part).trimEnd(), part.lyrics])).toEqual([
    'Gmaj7 C',
    'Amazing grace ',
    '    D',
    'how sweet',
  ])
})
