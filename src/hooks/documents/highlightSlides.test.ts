import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { engine } from '../../content/pour/engineFixture.ts'
import type { Passage } from '../../services/document/highlights/passages.ts'
import { normalizeHandoffFileIdMap } from '../../model/handoffMap.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { canvas, forgetEverything, getState, openProject, storedFile } from '../saving/savingFixture.ts'
import { planSlideNoteUpdates, presentationFileForDocument, slidesOfPresentation } from './documentSlides.ts'
import { createSlidesFromHighlight } from './highlightSlides.ts'

vi.mock('../../services/content/textEngine.ts', () => ({ textEngine: engine, ensurePourFontsReady: async () => {} }))

let documentId: string
beforeEach(async () => {
  for (const level of ['log', 'info', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  await openProject(new TroubledBackend(), [storedFile('other', { one: 'Hello' })])
  documentId = getState().addFile('Sermon', 'document', canvas)
})
afterEach(forgetEverything)

const liveIds = new Set(['a', 'b', 'c'])
/** A bar in the text is a manual break. */
const passage = (id: string, text: string, ...followers: string[]): Passage => ({
  id,
  text,
  type: 'slide',
  segments: text.split('|').map((words, ordinal) => ({ ordinal, runs: [{ text: words, pos: 0 }] })),
  followers: followers.map((one) => ({ id: one, text: '' })),
})
const pour = (one: Passage, isAsked = true) =>
  createSlidesFromHighlight({ documentId, liveIds, passages: [one], replaced: [one], isAsked })
const slides = () => slidesOfPresentation(getState(), documentId)
const words = () => slides().map(({ layers }) => layers[0]!.text!.content)

it('makes one presentation for highlights that are asked for at once, with its slides in the order of the text', async () => {
  await Promise.all([
    pour(passage('c', 'Last')),
    pour(passage('a', 'First|Second', 'b', 'c')),
    pour(passage('b', 'Third', 'c')),
  ])
  expect(getState().files.map(({ name }) => name)).toEqual(['other', 'Sermon', 'Sermon — Presentation'])
  expect([words(), getState().editorMode, getState().activeDocumentId]).toEqual([
    ['First', 'Second', 'Third', 'Last'],
    'document',
    documentId,
  ])
})

it('remakes only the slide whose words changed, in its place and with its notes, as one step', async () => {
  await pour(passage('a', 'One|Two|Three'))
  const before = slides().map(({ id }) => id)
  getState().updateSlide(before[1]!, { notes: 'Pause' })
  await pour(passage('a', 'One|Too|Three'), false)
  expect(slides().map(({ id, notes }) => [before.includes(id), notes])).toEqual([
    [true, undefined],
    [false, 'Pause'],
    [true, undefined],
  ])
  getState().undo()
  expect(words()).toEqual(['One', 'Two', 'Three'])
})

it('tells two highlights with the same words apart, and leaves slides that were handed over', async () => {
  for (const id of liveIds) await pour(passage(id, 'Amen'))
  getState().updateSlide(slides()[2]!.id, { source: 'design' })
  const replaced = [passage('a', 'Amen'), passage('c', 'Amen')]
  await createSlidesFromHighlight({ documentId, liveIds, passages: [], replaced, isAsked: false })
  await pour(passage('c', 'Edited'), false)
  expect(slides().map(({ sourceAnchor }) => sourceAnchor)).toMatchObject([{ highlightId: 'b' }, { highlightId: 'c' }])
  expect(words()).toEqual(['Amen', 'Amen'])
})

it('clears a note with its highlight, unless the person rewrote it', async () => {
  await pour(passage('a', 'One'))
  await pour(passage('b', 'Two'))
  const noted = slides().map((slide, at) => ({ ...slide, notes: at ? 'Mine' : 'Note' }))
  const applied = new Map(noted.map(({ id }) => [id, 'Note']))
  expect(planSlideNoteUpdates(noted, [], liveIds, applied).updates).toEqual([{ slideId: noted[0]!.id }])
})

it('goes back to the presentation before when the newest is deleted', async () => {
  await pour(passage('a', 'One'))
  const first = presentationFileForDocument(getState(), documentId)
  await getState().addNewPresentationCopyForDocument()
  await getState().resetPresentationFromDocument()
  expect([presentationFileForDocument(getState(), documentId), words(), getState().files.length]).toEqual([
    first,
    ['One'],
    3,
  ])
})

it('reads the links of older projects', () => {
  expect(normalizeHandoffFileIdMap({ a: 'f', b: { currentId: 'g' }, c: {}, d: 4 })).toEqual({
    a: { presentationFileIds: ['f'], currentId: 'f' },
    b: { presentationFileIds: ['g'], currentId: 'g' },
  })
})
