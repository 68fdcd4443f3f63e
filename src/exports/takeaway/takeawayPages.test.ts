import { expect, it } from 'vitest'
import { buildCreditFooterLines, buildSongCredit, collectRequiredCredits } from '../../content/credits.ts'
import { sampleContent } from '../../content/layouts/sampleContent.ts'
import { createTextLayer } from '../../layers/factories.ts'
import { assembleTakeawayPages, buildTakeawayNotes, slideWords, type Card } from './takeawayPages.ts'

const canvasSize = { width: 1000, height: 1000 }
const card = (...texts: string[]): Card => ({
  layers: texts.map((text) => createTextLayer(0, 0, text)),
  canvasSize,
  backgroundEnabled: false,
})
const assembly = {
  presentationName: 'Advent',
  eventDate: 'March 3, 2026',
  brand: { churchName: 'Grace' },
  requiredCreditNotices: [],
  slides: [
    { ...card(), id: 'a', name: 'Picture', text: ' ' },
    { ...card(), id: 'b', name: 'Verse', text: 'Amazing grace' },
  ],
  coverTemplate: null,
  closingTemplate: null,
  fallbackCanvasSize: canvasSize,
}
const textsOf = ({ layers }: Card) => layers.map(({ text }) => text?.content)

it.each([
  ['plain cards', {}, ['Advent', 'March 3, 2026', 'Grace'], ['Grace']],
  [
    'a themed cover, which names the real church',
    { coverTemplate: card('Welcome', sampleContent.takeawayCoverSubheading), requiredCreditNotices: ['© A', '© B'] },
    ['Welcome', 'Grace'],
    ['Grace', '© A\n© B'],
  ],
  [
    'a themed closing card, which loses no credit',
    {
      closingTemplate: card('Bye'),
      brand: { churchName: 'Grace', churchUrl: 'g.example' },
      requiredCreditNotices: ['© A'],
    },
    ['Advent', 'March 3, 2026', 'Grace'],
    ['Bye', 'g.example', '© A'],
  ],
])('puts the slides between %s', (_name, changes, cover, closing) => {
  const pages = assembleTakeawayPages({ ...assembly, ...changes })
  expect(pages.map(({ name }) => name)).toEqual(['Cover', 'Picture', 'Verse', 'Closing'])
  expect([textsOf(pages[0]!), textsOf(pages[3]!)]).toEqual([cover, closing])
})

it('writes notes of the slides that have words, with the notices last', () => {
  const notes = buildTakeawayNotes(
    { ...assembly, requiredCreditNotices: [' ', ' © A'] },
    assembleTakeawayPages(assembly),
  )
  expect(notes).toBe('# Advent\n\nMarch 3, 2026\n\n## Verse\n\nAmazing grace\n\n---\n\n© A\n')
})

it('reads a slide from the top, without chords and hidden texts', () => {
  const hidden = { ...createTextLayer(0, 0, 'Secret'), visible: false }
  const layers = [createTextLayer(0, 500, '[G]Amazing [C]grace'), hidden, createTextLayer(0, 100, 'Hymn')]
  expect(slideWords(layers, 'en')).toBe('Hymn\n\nAmazing grace')
})

it('credits a song once, and prints the licence only beside one', () => {
  const song = buildSongCredit({ title: 'Song', ccli: '12', author: 'Ann', copyright: '© Ann' })
  const free = buildSongCredit({ title: 'Hymn', copyright: 'Public Domain' })
  const credits = collectRequiredCredits([{ credits: [song] }, { credits: [song, free] }, {}])
  expect(buildCreditFooterLines(credits, '99')).toEqual(['Song · Ann · © Ann · CCLI Song #12', 'CCLI License #99'])
  expect(buildCreditFooterLines([], '99')).toEqual([])
})
