import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { resolveArrangementSlides } from '../../content/songs/arrangements.ts'
import { parseLyricLine } from '../../content/songs/parseChordPro.ts'
import { lacksLyrics } from '../../content/songs/songFacts.ts'
import { readSongSlide, songLayerOf } from '../../content/songs/songSlides.ts'
import { lineToChordPro } from '../../content/songs/writeChordPro.ts'
import { healProjectionStamps } from '../../model/contentSourceHeals.ts'
import { _resetCache, setConfigPath } from '../../services/app/config.ts'
import type { StoreFile } from '../../model/records.ts'
import { applySongDocumentToSlides } from '../../services/document/song/applySongDocument.ts'
import { segmentsOfSlides, type SongSegment } from '../../services/document/song/songSheet.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { setCurrentStorageBackend } from '../../services/projectFolder/storage/currentStorageBackend.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { ensureFoundationalThemes } from '../../services/themes/ensureFoundationalThemes.ts'
import { holderOfSong } from '../documents/songHolders.ts'
import { openSlides, slideOf } from '../editorStore/storeFixture.ts'
import { loadTemplates } from '../themes/applyTheme.ts'
import { confirmFileLoaded } from '../saving/loadedFiles.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { buildSongHeskFile, buildSongPresentationFile } from './songFile.ts'
import { buildSongPresentationInMemory, regenerateSongSlides } from './songPresentation.ts'

const { getState, setState } = useEditorStore
const chordProSource = `{key: G}
{author: J. Newton}
Intro
[G] [C]

Verse 1
[G]One
Two
Three

Chorus
[C]Four

Verse 2
Five`
const themeId = () => getState().themes.find(({ foundationalKey }) => foundationalKey === 'paper')!.id
const file = () => getState().files[0]!
const played = (name: string) =>
  resolveArrangementSlides(getState().slides, file().arrangements, name).map((slide) => slide.name)

beforeEach(async () => {
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: new FakeHostFiles().fs })
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} })
  for (const level of ['log', 'info', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  _resetCache()
  setConfigPath('/w')
  await ensureFoundationalThemes('/w')
  await getState().loadThemesFromStorage('/w')
  openSlides([slideOf('empty', { 'en.hd': [] })])
  setState({ files: [{ id: 'f', name: 'Hymn (Live)!', fileType: 'presentation', themeId: themeId() } as StoreFile] })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('makes a themed file of a chart, with groups, chords, credits and the order of the plan', async () => {
  const source = { kind: 'pco', songId: '1', arrangementId: '2' } as const
  const request = { title: ' Hymn ', chordProSource, key: 'A', arrangement: ['Verse 2', 'Chorus'], source }
  const { name, slides, song, arrangements } = await buildSongPresentationFile({
    ...request,
    themeProjectId: themeId(),
  })
  expect(name).toBe('Hymn')
  expect(slides.map((slide) => `${slide.name}: ${slide.groupId}`)).toEqual([
    'Intro: intro',
    'Verse 1 (1/2): verse',
    'Verse 1 (2/2): verse',
    'Chorus: chorus',
    'Verse 2: verse',
  ])
  expect(song).toEqual({ key: 'G', author: 'J. Newton', source, pcoSequence: ['Verse 2', 'Chorus'] })
  expect(arrangements![0]!.slideIds).toEqual([slides[4]!.id, slides[3]!.id])
  const variant = slides[1]!.variants['en.hd.main']!
  expect(variant.backgroundColor).toBe('#f6f1e7')
  expect(songLayerOf(variant.layers)!.text).toMatchObject({
    content: 'One\nTwo',
    songLines: [{ chords: [{ chord: 'G' }] }, {}],
  })
  expect(slides[1]!.credits).toMatchObject([{ holder: 'J. Newton' }])
})

it('gives a song without words a title slide, and one without a key no song block', async () => {
  const empty = await buildSongPresentationFile({ title: '', chordProSource: 'Verse 1\n' })
  expect(empty).toMatchObject({
    name: 'Untitled Song',
    slides: [{ name: 'Title' }],
    song: { key: '', needsLyrics: true },
  })
  expect([lacksLyrics(empty), lacksLyrics({ ...empty, slides: [{}, {}] })]).toEqual([true, false])
  expect(await buildSongPresentationFile({ title: 'A', chordProSource: 'Words' })).not.toHaveProperty('song')
})

it('keeps words, chords, arrangements and timing when the slides are made anew, and undo brings the old ones back', async () => {
  await buildSongPresentationInMemory({ fileId: 'f', title: 'Hymn', chordProSource, sequence: ['Chorus', 'Verse 1'] })
  const [, , second] = getState().slides
  const timeline = { cues: [{ id: 'cue', atMs: 5, slideId: second!.id }], endMs: 9, loop: false }
  const short = { id: 's', name: 'Short', slideIds: [getState().slides[1]!.id, second!.id], timeline }
  getState().setFileArrangements('f', [...file().arrangements!, short])
  const before = new TextDecoder().decode((await buildSongHeskFile())!.bytes).match(/"(chord|lyrics)": .*/g)

  const sequence = ['Chorus', 'Verse 1']
  await buildSongPresentationInMemory({ fileId: 'f', title: 'Hymn', chordProSource, sequence, linesPerSlide: 4 })
  expect([played('Default'), played('Short')]).toEqual([['Chorus', 'Verse 1'], ['Verse 1']])
  expect(file().arrangements![1]).toMatchObject({ timeline: { cues: [{ slideId: getState().slides[1]!.id }] } })
  expect(getState().activeSlideId).toBe(getState().slides[0]!.id)
  const exported = (await buildSongHeskFile())!
  expect(exported.filename).toBe('Hymn (Live)_G.hesk')
  expect(new TextDecoder().decode(exported.bytes).match(/"(chord|lyrics)": .*/g)).toEqual(before)

  getState().undo()
  expect(played('Short')).toEqual(['Verse 1 (1/2)', 'Verse 1 (2/2)'])
})

const shown = () =>
  getState().slides.map((slide) => `${slide.name}: ${readSongSlide(slide)!.lines.map(lineToChordPro).join(' / ')}`)
const settled = () => vi.waitFor(() => expect(getState().openFileMutation).toBeNull())
async function editSheet(change: (segments: SongSegment[]) => SongSegment[]) {
  const holder = holderOfSong('f')
  const held = holder.read()
  holder.write({
    ...held,
    slides: applySongDocumentToSlides(held.slides, change(segmentsOfSlides(held.slides)), (layer) => layer),
  })
  await settled()
}
async function retheme(key: string) {
  const { id } = getState().themes.find(({ foundationalKey }) => foundationalKey === key)!
  getState().setActiveTheme(id)
  await getState().requestThemeApplyToFile()
  return id
}

it('follows the sheet with its words, chords and breaks, also through another theme, which undo takes back', async () => {
  await buildSongPresentationInMemory({ fileId: 'f', title: 'Hymn', chordProSource: `${chordProSource}\n[D] [Em]` })
  expect(getState().slides.map(({ contentSource }) => contentSource?.role)).toEqual([
    undefined,
    ...Array<string>(4).fill('lyrics'),
  ])
  const segment = (slideId: string | null, sectionName: string, ...lines: string[]) => ({
    slideId,
    sectionName,
    lines: lines.map(parseLyricLine),
  })
  await editSheet(([intro, first, second, chorus, last]) => [
    intro!,
    segment(first!.slideId, 'Verse 1', '[G|ox9]Once'),
    segment(second!.slideId, 'Verse 1', 'Two', '', 'Three'),
    chorus!,
    segment('made', 'Bridge'),
    last!,
  ])
  const expected = [
    'Intro: [G][C]',
    'Verse 1 (1/2): [G|ox9]Once',
    'Verse 1 (2/2): Two /  / Three',
    'Chorus: [C]Four',
    'Bridge: ',
    'Verse 2: Five / [D][Em]',
  ]
  const plain = (lines: string[]) => lines.map((line) => line.replaceAll('] [', ']['))
  expect(plain(shown())).toEqual(expected)
  const paper = themeId()
  const stage = await retheme('stage')
  expect(plain(shown())).toEqual(expected)
  const stamps = () =>
    getState()
      .slides.slice(1)
      .map(({ variants }) => variants['en.hd.main']!.projection)
  expect(stamps()).toMatchObject(Array(5).fill({ origin: 'projected', themeId: stage }))
  expect([file().themeId, healProjectionStamps(getState().slides).staleVariantKeys]).toEqual([stage, []])
  getState().undo()
  expect([file().themeId, stamps()[0]!.themeId]).toEqual([paper, paper])
})

it('credits nobody once the sheet names nobody', async () => {
  await buildSongPresentationInMemory({ fileId: 'f', title: 'Hymn', chordProSource })
  const rename = async (author: string) => {
    const held = holderOfSong('f').read()
    holderOfSong('f').write({ ...held, song: { ...held.song, author } })
    await settled()
    return getState().slides[1]!.credits
  }
  expect(await rename('Ann')).toMatchObject([{ holder: 'Ann' }])
  expect(await rename('')).toEqual([])
})

it('pours a song without a theme in the program’s look, which is missing nowhere, and a chorus in its own template', async () => {
  await buildSongPresentationInMemory({ fileId: 'f', title: 'Hymn', chordProSource, themeId: null })
  await getState().runProjectionDrain('f', 'load')
  expect(getState().projectionNotices['f']!.filter(({ kind }) => kind === 'stale')).toEqual([])
  const quote = (await loadTemplates(getState().getThemeById(themeId())!)).find(
    ({ designRole }) => designRole === 'quote',
  )!
  getState().updateTheme(themeId(), { groupTemplates: { chorus: { slideId: quote.id } } })
  await retheme('paper')
  expect(getState().slides.map(({ themeRef }) => themeRef?.['templateSlideId'] === quote.id)).toEqual([
    false,
    false,
    false,
    true,
    false,
  ])
})

it('makes slides anew only once the old ones are kept as a version', async () => {
  const disk = new TroubledBackend()
  const entry = { id: 'f', filename: 'f.hesk', type: 'presentation', order: 0 }
  await disk.writeJSON('p/project.hesk', { type: 'project', id: 'p', name: 'p', files: [entry] })
  setCurrentStorageBackend(disk)
  await getProjectFileService().openProject('p', disk)
  setState({ files: [{ ...file(), filename: 'f.hesk' }] })
  confirmFileLoaded('f')
  const ids = () => getState().slides.map(({ id }) => id)
  try {
    await buildSongPresentationInMemory({ fileId: 'f', title: 'Hymn', chordProSource })
    const designed = ids()
    disk.failingWrites = [/hesk-versions/]
    await expect(regenerateSongSlides({ fileId: 'f' })).rejects.toThrow('left as they are')
    expect(ids()).toEqual(designed)
    disk.failingWrites = []
    expect(await regenerateSongSlides({ fileId: 'f' })).toBe(true)
    expect(ids()).not.toContain(designed[0])
    const version = disk.getAllPaths().find((path) => path.includes('hesk-versions/f.hesk/'))
    expect(await disk.textOf(version!)).toContain(designed[0])
  } finally {
    getProjectFileService().closeProject()
    setCurrentStorageBackend(null)
  }
})
