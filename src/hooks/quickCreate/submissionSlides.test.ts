import { beforeEach, expect, it, vi } from 'vitest'
import type { QuickCreateSubmission } from '../../content/quickCreate/submission.ts'
import { songLayerOf } from '../../content/songs/songSlides.ts'
import { textEngine } from '../../services/content/textEngine.ts'
import { describeTextSlot, measureInSlot } from '../../content/pour/textSlots.ts'
import { openSlides, slideOf } from '../editorStore/storeFixture.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { addToOpenFile, pourSubmission } from './submissionSlides.ts'

const { getState } = useEditorStore
const submit = (role: string, more: Partial<QuickCreateSubmission>) =>
  pourSubmission({
    role,
    content: {},
    media: {},
    addedFields: [],
    options: {},
    themeId: null,
    formatIds: ['hd', 'square'],
    ...more,
  })
const wordsOf = (role: string) =>
  getState()
    .slides.slice(1)
    .map(({ layers }) => layers.find((layer) => layer.role === role)!.text!.content as string)
beforeEach(() => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  openSlides([slideOf('first', { 'en.hd': [] })])
})

it('spreads a passage over slides without losing a word, each with its own verses, and undoes it in one step', async () => {
  const verses = [8, 8, 200, 8].map((count, index) => `[${index + 1}] ${'Word after word. '.repeat(count / 4).trim()}`)
  const options = { reference: 'ps 23', translation: 'ESV', verseNumbers: false }
  await addToOpenFile(submit('scripture', { content: { text: verses.join(' ') }, options }))
  expect(wordsOf('body').join(' ')).toBe(verses.join(' ').replace(/\[\d\] /g, ''))
  expect([...new Set(wordsOf('reference'))]).toEqual(['Psalm 23:1-2 (ESV)', 'Psalm 23:3 (ESV)', 'Psalm 23:4 (ESV)'])
  expect(getState().slides[1]).toMatchObject({ credits: [{ required: true }], variants: { 'en.square.main': {} } })
  getState().undo()
  expect(getState().slides).toHaveLength(1)
})

it('gives a song one size at which no line that nearly fits is broken', async () => {
  const chordPro = `Verse\n${Array.from({ length: 16 }, (_, count) => 'la '.repeat(count + 1)).join('\n')}`
  const { slides } = await submit('lyrics', { options: { chordPro, linesPerSlide: 1 }, formatIds: ['hd'] })
  const [short] = (await submit('lyrics', { options: { chordPro: 'la' } })).slides
  const layers = slides.map((slide) => songLayerOf(slide.layers)!)
  const wholeAt = (fontSize: number) =>
    layers.filter(
      (layer) =>
        measureInSlot(layer.text!.content as string, describeTextSlot(layer, 'body'), textEngine.measure, fontSize)
          .lines === 1,
    ).length
  expect(new Set(layers.map(({ text }) => text!.fontSize)).size).toBe(1)
  expect(wholeAt(layers[0]!.text!.fontSize)).toBeGreaterThan(wholeAt(songLayerOf(short!.layers)!.text!.fontSize))
})

it('adds nothing to a file that was opened while the slides were made', async () => {
  const adding = addToOpenFile(submit('quote', { content: { body: 'Words' } }))
  useEditorStore.setState({ activeFileId: 'other' })
  expect(await adding).toEqual([])
})

it('names a slide after what its bound text says, which stays where the service can’t be reached', async () => {
  const template = '{pco.team.speaker}'
  const binding = { slug: 'pco:team.speaker', position: 'Speaker', kind: 'plan', template, resolvedName: 'Ben' }
  const { slides } = await submit('nameplate', {
    content: { heading: template },
    fields: { heading: { literal: '', binding } },
  })
  expect(slides[0]!.name).toBe('Ben')
  const bound = slides[0]!.layers.find(({ text }) => text?.dataBinding)
  expect(bound?.text).toMatchObject({ content: 'Ben', dataBinding: { template, fallback: 'Ben' } })
})

it('begins a plain design with the boxes of its theme, but none of its words', async () => {
  const { slides } = await submit('plain-design', {})
  const texts = slides[0]!.layers.flatMap(({ text }) => text ?? [])
  expect(new Set(texts.map(({ content }) => content))).toEqual(new Set(['']))
})
