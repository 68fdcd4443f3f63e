import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { Arrangement, HeskFile } from '../../model/records.ts'
import type { Layer } from '../../layers/layer.ts'
import { getCanvasFormat } from '../../model/canvasFormats.ts'
import { toastService } from '../../services/app/toastService.ts'
import { noteRealFolder } from '../../services/projectFolder/library/realFolders.ts'
import { fileVersions } from '../../services/projectFolder/fileVersions.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { createWebProjectApi } from '../../services/projectFolder/storage/webProjectApi.ts'
import {
  fileOnDisk,
  forgetEverything,
  getState,
  openProject,
  projectPath,
  storedFile,
  type,
  wordsOf,
} from '../saving/savingFixture.ts'
import { getCollabDocument, holdCollabDocument } from '../collabDocument/documentRegistry.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { setStoreSlides, type DeckEdit } from './deckEdits.ts'
import {
  addSlideToOpenFile,
  applySlideOpToPresentationFile,
  persistPresentationSettingsToFile,
  persistSlideMediaToFile,
  saveDeckEdit,
  writeSrcUpgradesToPresentationFile,
} from './deckWriteBack.ts'
import { followMovedProject } from './movedProject.ts'
import { withStoredMedia } from './storedMedia.ts'
import { findArrangementsInHistory, recoverArrangementsFromHistory, recoverSongFromHistory } from './historyRecovery.ts'

let disk: TroubledBackend
const path = (name: string) => `${projectPath}/files/${name}.hesk`
const deck = (name: string) => ({ fileId: name, filePath: path(name), fallback: {} })
const rename =
  (mark: string): DeckEdit =>
  ({ slides }) => ({ slides: slides.map((slide) => ({ ...slide, name: slide.name + mark })) })
const save = (name: string, edit: DeckEdit) => saveDeckEdit(getState, setStoreSlides, deck(name), edit)
const namesOnDisk = async (name: string) => (await fileOnDisk(disk, name)).slides.map((slide) => slide.name)

beforeEach(async () => {
  for (const name of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  disk = new TroubledBackend()
  await openProject(disk, [storedFile('a', { a1: 'one', a2: 'two', a3: 'three' }), storedFile('b', { b1: 'four' })])
  const fs = { exists: (at: string) => disk.fileExists(at) }
  vi.stubGlobal('desktopAPI', { heskfile: createWebProjectApi(disk).heskfile, fs })
})
afterEach(() => {
  vi.unstubAllGlobals()
  forgetEverything()
  vi.restoreAllMocks()
})

it('writes quick edits of a closed file in their order, each on top of the one before', async () => {
  expect(await Promise.all(['1', '2', '3'].map((mark) => save('a', rename(mark))))).toEqual([true, true, true])
  expect(await namesOnDisk('a')).toEqual(['a1123', 'a2123', 'a3123'])
})

it('applies additions, removals and order to the open file, as one step', async () => {
  await getState().setActiveFile('a')
  type('typed')
  const edit: DeckEdit = ({ slides: [first, , third] }) => ({ slides: [third!, { ...third!, id: 'new' }, first!] })
  expect(await save('a', edit)).toBe(true)
  expect(wordsOf(await fileOnDisk(disk, 'a'))).toEqual({ a3: 'three', new: 'three', a1: 'typed' })
  getState().undo()
  await getState().flushAutoSaveNow()
  expect(wordsOf(await fileOnDisk(disk, 'a'))).toEqual({ a1: 'typed', a2: 'two', a3: 'three' })
})

it('does not let the next save of a file in the background undo the edit', async () => {
  await getState().setActiveFile('a')
  type('older edit')
  await getState().setActiveFile('b')
  expect(await save('a', rename('!'))).toBe(true)
  expect(await persistPresentationSettingsToFile(path('a'), { loopAtEnd: true }, {})).toBe(true)
  await getState().setActiveFile('a')
  type('newer edit')
  await getState().flushAutoSaveNow()
  const file = await fileOnDisk(disk, 'a')
  expect(file).toMatchObject({ presentationSettings: { loopAtEnd: true } })
  expect(wordsOf(file).a1).toBe('newer edit')
  expect(await namesOnDisk('a')).toEqual(['a1!', 'a2!', 'a3!'])
})

it('leaves a file its own formats', async () => {
  const formats = { formats: ['hd', 'square'], availableFormats: ['hd', 'square'].map((id) => getCanvasFormat(id)!) }
  await disk.writeJSON(path('a'), storedFile('a', { a1: 'one' }, formats))
  for (const name of ['a', 'b']) await getState().setActiveFile(name)
  expect(await save('a', rename('!'))).toBe(true)
  await getState().setActiveFile('a')
  type('typed')
  await getState().flushAutoSaveNow()
  expect(await fileOnDisk(disk, 'a')).toMatchObject({ formats: ['hd', 'square'], slides: [{ name: 'a1!' }] })
  expect((await fileOnDisk(disk, 'a')).availableFormats?.map(({ id }) => id)).toEqual(['hd', 'square'])
})

it('tells guests of an edit of a shared file that is not open here', async () => {
  await getState().setActiveFile('a')
  await getState().setActiveFile('b')
  const shared = getCollabDocument('a')!
  const release = holdCollabDocument('a')
  expect(await save('a', rename('!'))).toBe(true)
  release()
  expect(getCollabDocument('a')).toBe(shared)
  expect(shared.read().slides.map((slide) => slide.name)).toEqual(['a1!', 'a2!', 'a3!'])
  expect(await namesOnDisk('a')).toEqual(['a1!', 'a2!', 'a3!'])
})

it('keeps the edit of a file that is opened while the disk still writes it', async () => {
  await getState().setActiveFile('a')
  await getState().setActiveFile('b')
  const wait = new Promise<void>((resolve) => setTimeout(resolve, 30))
  disk.slow = [{ match: /a\.hesk/, wait }]
  const retype: DeckEdit = ({ slides }) => ({
    slides: slides.map((slide) => JSON.parse(JSON.stringify(slide).replaceAll('"one"', '"new"')) as typeof slide),
  })
  const saved = save('a', retype)
  await getState().setActiveFile('a')
  expect(await saved).toBe(true)
  getState().updateLayer(getState().layers[0]!.id, { x: 7 })
  await getState().flushAutoSaveNow()
  expect(wordsOf(await fileOnDisk(disk, 'a'))).toEqual({ a1: 'new', a2: 'two', a3: 'three' })
})

it('keeps the files of a copied project apart, and knows one folder by all its names', async () => {
  const original = 'projects/Original'
  await disk.writeJSON(`${original}/files/a.hesk`, storedFile('a', { a1: 'one' }))
  const host = globalThis.desktopAPI as unknown as { fs: object }
  const realPath = async (path: string) => path.replace('linked/', 'projects/')
  vi.stubGlobal('desktopAPI', { ...host, fs: { ...host.fs, realPath } })
  await getState().setActiveFile('a')
  const edit = async (folder: string, mark: string) => {
    await noteRealFolder(folder)
    return saveDeckEdit(getState, setStoreSlides, { ...deck('a'), filePath: `${folder}/files/a.hesk` }, rename(mark))
  }
  expect(await edit(original, '!')).toBe(true)
  expect(await namesOnDisk('a')).toEqual(['a1', 'a2', 'a3'])
  expect((await disk.json<HeskFile>(`${original}/files/a.hesk`)).slides[0]!.name).toBe('a1!')
  // Straight on the disk, the editor's next save would undo it.
  expect(await edit('linked/Sunday/', '?')).toBe(true)
  type('typed')
  await getState().flushAutoSaveNow()
  expect(await namesOnDisk('a')).toEqual(['a1?', 'a2?', 'a3?'])
})

it('keeps an edit of the open file that lies in a folder of its own', async () => {
  await openProject(disk, [storedFile('2024/files/a', { a1: 'one' })])
  await getState().setActiveFile('2024/files/a')
  expect(await save('2024/files/a', rename('!'))).toBe(true)
  expect(await persistPresentationSettingsToFile(path('2024/files/a'), { loopAtEnd: true }, {})).toBe(true)
  type('typed')
  await getState().flushAutoSaveNow()
  expect(await namesOnDisk('2024/files/a')).toEqual(['a1!'])
  expect(await fileOnDisk(disk, '2024/files/a')).toMatchObject({ presentationSettings: { loopAtEnd: true } })
})

it('adds a slide to a file that the editor holds, open or in the background', async () => {
  const [slide] = storedFile('x', { new: 'five' }).slides
  const add = (name: string, id: string) => addSlideToOpenFile(path(name), { ...slide!, id })
  await getState().setActiveFile('a')
  expect([await add('a', 'n1'), await add('b', 'n2')]).toEqual([true, false])
  await getState().setActiveFile('b')
  type('typed')
  expect(await add('a', 'n3')).toBe(true)
  await getState().setActiveFile('a')
  type('newer')
  await getState().flushAutoSaveNow()
  expect(wordsOf(await fileOnDisk(disk, 'a'))).toEqual({ a1: 'newer', a2: 'two', a3: 'three', n1: 'five', n3: 'five' })
})

it('answers false when the open file could not be saved, and when there is nothing to write', async () => {
  await getState().setActiveFile('a')
  disk.failingWrites = [/a\.hesk/]
  expect(await save('a', rename('!'))).toBe(false)
  disk.writes = []
  const media = { kind: 'image' } as never
  expect(await persistSlideMediaToFile(path('b'), 'gone', media, 'background', {})).toBe(false)
  expect(await writeSrcUpgradesToPresentationFile(path('b'), [], {})).toBe(false)
  expect(await applySlideOpToPresentationFile(path('b'), {}, () => null)).toBe(false)
  expect(disk.writes).toEqual([])
  const fallback = { id: 'x' } as Partial<HeskFile>
  expect(await persistPresentationSettingsToFile(path('missing'), { mode: 'loop' }, fallback)).toBe(true)
  expect(await fileOnDisk(disk, 'missing')).toEqual({ id: 'x', presentationSettings: { mode: 'loop' } })
})

it('never writes over a file that is there but can not be read now', async () => {
  disk.unreadable = [/files\/a\.hesk$/]
  expect(await persistPresentationSettingsToFile(path('a'), { loopAtEnd: true }, {})).toBe(false)
  expect(await save('a', rename('!'))).toBe(false)
  expect(await namesOnDisk('a')).toEqual(['a1', 'a2', 'a3'])
})

describe('arrangements of older versions', () => {
  const named = (...names: string[]) => names.map((name) => ({ id: name, name, slideIds: [] }) as Arrangement)
  const versions = [null, { arrangements: [] }, { arrangements: named('A', 'B', 'C') }, { arrangements: named('D') }]
  const reader = {
    listVersions: async () => versions.map((_, index) => ({ id: `v${index}`, path: String(index) })),
    readVersion: async ({ path: index }: { path: string }) => versions[Number(index)],
  }
  it.each([
    { current: [], requested: undefined, found: ['A', 'B', 'C'] },
    { current: ['A'], requested: undefined, found: null },
    { current: ['A', 'C'], requested: ' b ', found: ['B'] },
    { current: ['A'], requested: 'a', found: null },
    { current: ['A'], requested: ' ', found: null },
    { current: ['A'], requested: 'D', found: ['D'] },
  ])('$current, asked for $requested: $found', async ({ current, requested, found }) => {
    const result = await findArrangementsInHistory('file', named(...current), requested, reader)
    expect(result?.recovered.map((arrangement) => arrangement.name) ?? null).toEqual(found)
    if (result) expect(result.merged.map((arrangement) => arrangement.name)).toEqual([...current, ...found!])
  })
})

it('reports what it recovered only once the file holds it', async () => {
  const old = { arrangements: [{ id: '1', name: 'Short' }], song: { title: 'Grace' } }
  vi.spyOn(fileVersions, 'list').mockResolvedValue([{ id: 'v', timestamp: '', path: 'v' }])
  vi.spyOn(fileVersions, 'read').mockResolvedValue(old as never)
  const toast = vi.spyOn(toastService, 'info')
  const load = async () => {
    await recoverArrangementsFromHistory({}, path('b'))
    await recoverSongFromHistory({}, path('b'))
  }
  const refused = vi.spyOn(globalThis.desktopAPI!.heskfile, 'write').mockRejectedValue(new Error('full'))
  await load()
  expect(toast).not.toHaveBeenCalled()
  refused.mockRestore()
  await load()
  expect(toast).toHaveBeenCalledTimes(2)
  expect(await fileOnDisk(disk, 'b')).toMatchObject(old)
})

it('saves what is changed in a presentation on air at the place to which its project was renamed', () => {
  const folders = ['/w/Projects/June', '/w/Projects/July', '/w/Projects/Summer']
  useEditorStore.setState({
    ovcActivePresentationProjectPath: folders[0]!,
    ovcActivePresentationFilePath: `${folders[0]}/files/a.hesk`,
    ovcLiveSlide: { slideId: 'a1', projectPath: folders[0] } as never,
  })
  followMovedProject('/w/Projects/Other', '/w/Projects/Else')
  followMovedProject(folders[0]!, folders[1]!)
  followMovedProject(folders[1]!, folders[2]!)
  const { ovcActivePresentationProjectPath: project, ovcActivePresentationFilePath: file, ...state } = getState()
  expect([project, file]).toEqual([folders[2], `${folders[2]}/files/a.hesk`])
  // Else it counts as that of another project, and edits don't reach the room.
  expect(state.ovcLiveSlide?.projectPath).toBe(folders[2])
  const slide = storedFile('a', { a1: '' }).slides[0]!
  const at = (folder: string) => ({ id: 'p', image: { src: `hesk-asset://local${folder}/assets/p.png` } })
  slide.variants['en.hd.main']!.layers = [...folders, '/w/Projects/Other'].map(at) as unknown as Layer[]
  const layers = withStoredMedia(slide, project).variants['en.hd.main']!.layers
  expect(layers.map((layer) => (layer as unknown as { image: { src: string } }).image.src)).toEqual([
    ...Array<string>(3).fill('../assets/p.png'),
    'hesk-asset://local/w/Projects/Other/assets/p.png',
  ])
})
