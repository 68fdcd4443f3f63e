import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createDefaultTextLayer } from '../../content/layouts/defaultLayers.ts'
import { measure } from '../../content/pour/engineFixture.ts'
import { songLinesOf } from '../../content/pour/lyricRows.ts'
import { buildLyricsContentSource, stampSongLines } from '../../content/projection/lyricsSource.ts'
import { projectContent, type ProjectionTemplate } from '../../content/projection/projectContent.ts'
import { fileVersions } from '../../services/projectFolder/fileVersions.ts'
import { healProjectionStamps } from '../../model/contentSourceHeals.ts'
import type { ContentSource, StoreFile, StoreSlide } from '../../model/records.ts'
import { forgetAllCollabDocuments } from '../collabDocument/documentRegistry.ts'
import { openDocument } from '../editorStore/documentFixture.ts'
import { projectionNoticesForFile } from '../editorStore/projectionSlice.ts'
import { box, openSlides, slideOf } from '../editorStore/storeFixture.ts'
import { useEditorStore } from '../useEditorStore.ts'

const { getState, setState } = useEditorStore
const key = 'en.hd.main'
/** Two lines of twenty letters. */
const templateOf = (themeId: string, height = 120): ProjectionTemplate => ({
  slideId: 't',
  themeId,
  themeVersion: themeId,
  backgroundColor: themeId,
  canvasSize: { width: 1920, height: 1080 },
  layers: [
    createDefaultTextLayer({
      name: 'Words',
      roleId: 'body',
      content: '',
      x: 0,
      y: 0,
      width: 400,
      height,
      fontSize: 40,
      zIndex: 1,
    }),
  ],
})
const theme = vi.hoisted(() => ({ template: null as ProjectionTemplate | null }))
vi.mock('./projectionDeps.ts', () => ({
  themeIdOfFile: () => theme.template?.themeId,
  buildProjectionDeps: () => ({
    resolveTemplate: async () => theme.template,
    availableFonts: async () => [],
    measure: () => measure,
  }),
}))
vi.mock('../themes/followThemes.ts', () => ({ waitForThemes: async () => {} }))

const lines = (...texts: string[]) =>
  texts.map((lyrics) => ({ lyrics, chords: lyrics === 'b' ? [{ chord: 'G', position: 0 }] : [] }))
const song = () =>
  buildLyricsContentSource(
    [
      { type: 'Verse', lines: lines('a', 'b', 'c', 'd') },
      { type: 'Chorus', lines: lines('x') },
    ],
    'en',
  ).source
function open(source: ContentSource, change = (slides: StoreSlide[]) => slides) {
  const { slides } = projectContent({
    source,
    template: theme.template,
    formatId: 'hd',
    languageCode: 'en',
    measure,
    fonts: [],
  })
  const made = slides.map(({ layers, slice, meta }, at) => {
    const slide = slideOf(
      `s${at}`,
      { 'en.hd': stampSongLines(layers, null, `s${at}`) },
      { contentSource: { ...source, slice } },
    )
    slide.variants[key]!.projection = meta
    return slide
  })
  openSlides(change(made))
  setState({
    files: [
      {
        id: 'f',
        isDraft: true,
        arrangements: [{ id: 'a', name: 'A', slideIds: ['s2', 's0', 's1', 's2'] }],
      } as StoreFile,
    ],
  })
  getState().clearProjectionNotices('f')
}
const shown = () =>
  getState().slides.map((slide) => slide.layers.flatMap(({ text }) => (text?.content as string) ?? []).join())
const settled = () => vi.waitFor(() => expect(getState().openFileMutation).toBeNull(), 60_000)
function type(content: string) {
  const [layer] = getState().layers
  getState().updateLayer(layer!.id, { text: { ...layer!.text!, content } })
}
async function retype(content: string) {
  type(content)
  getState().pushHistory(true)
  await settled()
}
function applyTheme(height?: number) {
  theme.template = templateOf('other', height)
  return getState().runProjectionDrain('f', 'edit', { themeChangeConsented: true })
}
beforeEach(() => void (theme.template = templateOf('first')))
afterEach(forgetAllCollabDocuments)

describe.each([false, true])('with a live document: %s', (isLive) => {
  it('re-flows typed words within their section, and takes all of it back in one step', async () => {
    open(song())
    openDocument({ isLive })
    await retype('new\na\nb')
    expect(shown()).toEqual(['new\na', 'b\nc', 'd', 'x'])
    expect(songLinesOf(getState().slides[1]!.layers[0]!.text)![0]!.chords).toMatchObject([{ chord: 'G' }])
    expect(getState().files[0]!.arrangements![0]!.slideIds).toEqual(['s2', 's0', 's1', getState().slides[2]!.id, 's2'])
    expect(healProjectionStamps(getState().slides).staleVariantKeys).toEqual([])
    getState().undo()
    expect([shown(), getState().layers[0]!.text!.content]).toEqual([['a\nb', 'c\nd', 'x'], 'a\nb'])
    expect(getState().files[0]!.arrangements![0]!.slideIds).toHaveLength(4)
  })

  it('makes a design of a slide whose edit no theme could repeat, until that is undone', async () => {
    open(song())
    openDocument({ isLive })
    getState().updateLayer(getState().layers[0]!.id, { flipX: true })
    getState().pushHistory(true)
    expect(projectionNoticesForFile(getState(), 'f')).toMatchObject([{ slideId: 's0', kind: 'detached' }])
    getState().undo()
    expect([getState().spineSlideState('s0')?.state, getState().layers[0]!.flipX]).toEqual(['projected', undefined])
  })
})

it('numbers a detached slide anew in the file too when its section gains a slide', async () => {
  open(song())
  const cdoc = openDocument({ isLive: true })
  // The first re-flow gives the slides their section.
  await retype('a\nB')
  getState().detachVariantForEditing('s1', key)
  await retype('new\na\nB')
  const names = getState().slides.map(({ name }) => name)
  expect(names.filter((name) => name.endsWith('/3)'))).toHaveLength(3)
  expect(
    cdoc
      .read()
      .slides.toSorted((a, b) => a.order - b.order)
      .map(({ name }) => name),
  ).toEqual(names)
})

it('keeps the rest of a passage when one of its slides is retyped, also when the slide is left meanwhile', async () => {
  open({
    role: 'scripture',
    fields: { text: 'The Lord is my shepherd. I shall not want. He makes me lie down in green pastures.' },
  })
  await getState().setActiveSlide('s1')
  type('I lack nothing at all, ever.')
  await getState().setActiveSlide('s0')
  await settled()
  expect(shown()).toEqual([
    'The Lord is my shepherd.',
    'I lack nothing at all, ever.',
    'He makes me lie down in green pastures.',
  ])
})

it('keeps a nudge and what the user added through a re-flow', async () => {
  open(song())
  getState().updateLayer(getState().layers[0]!.id, { x: 50 })
  getState().addLayer(box('logo'))
  await retype('A\nb')
  expect(getState().layers.map(({ name, x }) => [name, x])).toEqual([
    ['Words', 50],
    ['logo', 0],
  ])
  expect([getState().slides[1]!.layers[0]!.x, getState().spineSlideState('s0')?.state]).toEqual([0, 'projected'])
})

it('gives a theme with more room fewer slides, around those that were deleted, repeated or retyped', async () => {
  open(song())
  await applyTheme(400)
  expect([shown(), getState().slides[0]!.variants[key]!.backgroundColor]).toEqual([['a\nb\nc\nd', 'x'], 'other'])

  theme.template = templateOf('first')
  open(song())
  getState().duplicateSlide('s2')
  getState().deleteSlide('s0')
  getState().updateVariant('s1', key, {
    layers: getState().slides[0]!.layers.map((one) => ({ ...one, text: { ...one.text!, content: 'mine' } })),
  })
  await applyTheme(400)
  expect(shown()).toEqual(['mine', 'x', 'x'])
  expect(getState().spineSlideState('s1')?.state).toBe('detached')
  expect(await getState().reattachSlideToSource('s1')).toBe(true)
  expect(shown()).toEqual(['c\nd', 'x', 'x'])
})

it.each([
  ['projector-older', { projectorVersion: 99 }, true],
  ['theme-missing', {}, false],
])('refuses words that it could not lay out: %s', async (reason, stamp, hasTheme) => {
  open(song(), (slides) => slides.filter((slide) => Object.assign(slide.variants[key]!.projection!, stamp)))
  if (!hasTheme) theme.template = null
  await getState().runProjectionDrain('f')
  await retype('other')
  expect([shown()[0], getState().layers[0]!.text!.content, getState().refuseEditPrompt?.reason]).toEqual([
    'a\nb',
    'a\nb',
    reason,
  ])
  getState().detachVariantForEditing('s0', key)
  await retype('other')
  expect([getState().layers[0]!.text!.content, getState().refuseEditPrompt]).toEqual(['other', null])
})

it('finds the words that an older version dropped, and only the very same', async () => {
  const source = song()
  open(source)
  const stored = structuredClone(getState().slides)
  open(source, (slides) =>
    slides.map(({ contentSource: _lost, ...slide }) => ({
      ...slide,
      variants: { [key]: { ...slide.variants[key]!, projection: undefined } },
    })),
  )
  vi.spyOn(fileVersions, 'list').mockResolvedValue([{ path: 'v' } as never])
  vi.spyOn(fileVersions, 'read').mockResolvedValue({
    slides: [stored[0], { ...stored[1], contentSource: { ...source, blocks: [] } }],
  } as never)
  await getState().runProjectionDrain('f')
  expect(getState().erodedSlides['f']).toHaveLength(3)
  expect(await getState().findErosionRecovery('f', 'path')).toBe(1)
})
