import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import type { Layer } from '../../layers/layer.ts'
import { getCanvasFormat } from '../../model/canvasFormats.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { toastService } from '../../services/app/toastService.ts'
import { readUnsavedSession } from '../../services/app/unsavedSession.ts'
import { switchLiveCollab } from '../collabDocument/liveCollabSwitch.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { createDraftPresentation, keepDraft, refuseUnsaved } from './fileActions.ts'
import { useFileLoad } from './fileLoad.ts'
import { openFileFirstSlideForEditing } from './openFirstSlide.ts'
import { saveState } from './saveState.ts'
import {
  fileOnDisk,
  forgetEverything,
  getState,
  openProject,
  projectPath,
  setState,
  storedFile,
  type,
  wordsOf,
} from './savingFixture.ts'

const path = (name: string) => `${projectPath}/files/${name}.hesk`
let disk: TroubledBackend
const writesOf = (name: string) => disk.writes.filter((written) => written === path(name)).length

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  for (const name of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  disk = new TroubledBackend()
  await openProject(disk, [storedFile('a', { a1: 'one', a2: 'two' }), storedFile('b', { b1: 'three' })])
  disk.writes = []
})
afterEach(() => {
  forgetEverything()
  switchLiveCollab(true)
  vi.useRealTimers()
  vi.restoreAllMocks()
})

describe.each([true, false])('with live collaboration %s', (isLive) => {
  beforeEach(() => switchLiveCollab(isLive))

  it('writes a burst of edits once, two seconds after the last', async () => {
    await getState().setActiveFile('a')
    expect(getState().isDirty).toBe(false)
    for (let edit = 0; edit < 10; edit++) {
      type(`edit ${edit}`)
      await vi.advanceTimersByTimeAsync(500)
    }
    expect(writesOf('a')).toBe(0)
    await vi.advanceTimersByTimeAsync(1600)
    await vi.waitFor(() => expect(getState()).toMatchObject({ saveStatus: 'saved', isDirty: false }), 10_000)
    expect(writesOf('a')).toBe(1)
    expect(wordsOf(await fileOnDisk(disk, 'a'))).toEqual({ a1: 'edit 9', a2: 'two' })
    await vi.advanceTimersByTimeAsync(10_000)
    expect(writesOf('a')).toBe(1)
  })

  it('is never more than ten seconds behind somebody who types without a pause', async () => {
    await getState().setActiveFile('a')
    for (let word = 1; word <= 36; word++) {
      type(String(word))
      await vi.advanceTimersByTimeAsync(800)
    }
    await vi.waitFor(async () => expect(Number(wordsOf(await fileOnDisk(disk, 'a')).a1)).toBeGreaterThan(23))
    expect(writesOf('a')).toBeLessThan(5)
  })

  it('writes every file that was edited, also the one that is no longer open', async () => {
    await getState().setActiveFile('a')
    type('left behind')
    await getState().setActiveFile('b')
    type('new')
    await getState().flushAutoSaveNow()
    expect(wordsOf(await fileOnDisk(disk, 'a')).a1).toBe('left behind')
    expect(wordsOf(await fileOnDisk(disk, 'b')).b1).toBe('new')
    await getState().setActiveFile('a')
    expect(getState().isDirty).toBe(false)
  })

  it("does not let one file's success hide another's failure, and tries again", async () => {
    disk.failingWrites = [/\/\.?a\.hesk/]
    await getState().setActiveFile('a')
    type('precious')
    await getState().setActiveFile('b')
    type('fine')
    await getState().flushAutoSaveNow()
    expect(getState()).toMatchObject({ isDirty: true, saveStatus: 'error' })
    expect(getState().lastAutoSaveError?.message).toContain('write refused')
    expect(wordsOf(await fileOnDisk(disk, 'b')).b1).toBe('fine')
    disk.failingWrites = []
    await vi.advanceTimersByTimeAsync(7100)
    await vi.waitFor(() => expect(getState()).toMatchObject({ isDirty: false, saveStatus: 'saved' }), 10_000)
    expect(getState().lastAutoSaveError).toBeNull()
    expect(wordsOf(await fileOnDisk(disk, 'a')).a1).toBe('precious')
  })

  it('writes an edit that is made while the file is being written', async () => {
    await getState().setActiveFile('a')
    let go = () => {}
    disk.slow = [{ match: /\.a\.hesk\.tmp/, wait: new Promise<void>((resolve) => (go = resolve)) }]
    type('first')
    const first = getState().flushAutoSaveNow()
    await vi.advanceTimersByTimeAsync(10)
    type('second')
    const second = getState().flushAutoSaveNow()
    go()
    await Promise.all([first, second])
    expect(wordsOf(await fileOnDisk(disk, 'a')).a1).toBe('second')
    expect(getState().isDirty).toBe(false)
  })
})

it('leaves no warning for the next start when the person closes a project and loses changes', async () => {
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: stored.set.bind(stored),
    removeItem: stored.delete.bind(stored),
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  await getState().setActiveFile('a')
  for (const close of [saveState.giveUp, forgetEverything]) {
    saveState.reset()
    type('never written')
    expect(readUnsavedSession()).toMatchObject({ projectPath })
    close()
    expect(readUnsavedSession()).toBeNull()
  }
})

it('leaves a file alone that could not be read, whatever is edited afterwards', async () => {
  const warned = vi.spyOn(toastService, 'warning')
  const failed = vi.spyOn(toastService, 'error')
  disk.unreadable = [path('a')]
  await getState().setActiveFile('a')
  expect(failed).toHaveBeenCalledWith(`Couldn't open "a" — the file couldn't be read from disk.`)
  expect(getState()).toMatchObject({ layers: [], activeSlideId: null, activeFileId: 'a' })
  getState().createSlide({ fileId: 'a' })
  await getState().flushAutoSaveNow()
  expect(warned).toHaveBeenCalledWith('Autosave skipped — file looks unloaded')
  expect(getState().isDirty).toBe(true)
  disk.unreadable = []
  await getState().flushAutoSaveNow()
  expect(wordsOf(await fileOnDisk(disk, 'a'))).toEqual({ a1: 'one', a2: 'two' })
  expect(useFileLoad.getState()).toEqual({ fileId: 'a', state: 'unreadable' })
  await getState().setActiveFile('a')
  expect(getState().slides.map(({ id }) => id)).toEqual(['a1', 'a2'])
  expect(useFileLoad.getState().state).toBe('loaded')
})

it('does not pass a write into a folder that was moved away for a save', async () => {
  const told = vi.spyOn(toastService, 'error')
  await getState().setActiveFile('a')
  const gone = [`${projectPath}/project.hesk`, path('a'), path('b')]
  const kept = await Promise.all(gone.map((name) => disk.readFile(name)))
  for (const name of gone) await disk.deleteFile(name)
  type('for the new place')
  await getState().flushAutoSaveNow()
  expect(getState()).toMatchObject({ isDirty: true, saveStatus: 'error' })
  expect(told.mock.calls).toEqual([[expect.stringContaining(`no longer at ${projectPath}`), 10_000]])
  expect(await disk.fileExists(path('a'))).toBe(false)
  for (const [index, name] of gone.entries()) await disk.writeFile(name, kept[index]!)
  await vi.advanceTimersByTimeAsync(7100)
  await vi.waitFor(() => expect(getState()).toMatchObject({ isDirty: false, saveStatus: 'saved' }), 10_000)
  expect(wordsOf(await fileOnDisk(disk, 'a')).a1).toBe('for the new place')
})

it('writes what was refused while a slow drive counted as read-only, without another edit', async () => {
  const isReadOnly = vi.spyOn(getProjectFileService(), 'isReadOnly').mockReturnValue(true)
  await getState().setActiveFile('a')
  type('precious')
  const id = getState().addFile('New', 'presentation', { width: 1920, height: 1080 })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(getState()).toMatchObject({ isDirty: true, saveStatus: 'error' })
  expect([saveState.isDirty('a'), saveState.isDirty(id)]).toEqual([true, true])
  isReadOnly.mockReturnValue(false)
  await vi.advanceTimersByTimeAsync(7100)
  await vi.waitFor(() => expect(getState()).toMatchObject({ isDirty: false, saveStatus: 'saved' }), 10_000)
  expect(wordsOf(await fileOnDisk(disk, 'a')).a1).toBe('precious')
  expect(await fileOnDisk(disk, 'New')).toMatchObject({ id })
})

it('has nothing unsaved after opening a file that needs repair, in a project that can only be read', async () => {
  // The ids of another file's slides.
  await disk.writeJSON(path('b'), storedFile('b', { a1: 'three' }))
  vi.spyOn(getProjectFileService(), 'isReadOnly').mockReturnValue(true)
  for (const name of ['a', 'b']) await getState().setActiveFile(name)
  expect([getState().layers[0]?.text?.content, getState().isDirty]).toEqual(['three', false])
})

it('offers each file its own formats, also when it is shown again', async () => {
  const formats = ['hd', 'square'].map((id) => getCanvasFormat(id)!)
  await disk.writeJSON(path('a'), storedFile('a', { a1: 'one' }, { availableFormats: formats.slice(0, 1) }))
  await disk.writeJSON(path('b'), storedFile('b', { b1: 'two' }, { availableFormats: formats }))
  const offered: string[] = []
  for (const name of ['b', 'a', 'b', 'a']) {
    await getState().setActiveFile(name)
    offered.push(
      getState()
        .availableFormats.map(({ id }) => id)
        .join(),
    )
  }
  expect(offered).toEqual(['hd,square', 'hd', 'hd,square', 'hd'])
})

it('shows the words of a file again that lacks the language in which the last one was edited', async () => {
  const [slide] = storedFile('b', { b1: 'drei' }).slides
  const german = { ...slide!, primaryLanguage: 'de', variants: { 'de.hd.main': slide!.variants['en.hd.main']! } }
  await disk.writeJSON(path('b'), { ...storedFile('b', {}), slides: [german] })
  for (const name of ['a', 'b', 'a']) await getState().setActiveFile(name)
  expect([getState().layers[0]?.text?.content, getState().isDirty]).toEqual(['one', false])
})

it('changes fields of a file that was never opened without touching its slides', async () => {
  getState().setFileThemeId('b', 'theme')
  getState().renameFile('b', 'Evening')
  await getState().flushAutoSaveNow()
  const renamed = await fileOnDisk(disk, 'Evening')
  expect(renamed).toMatchObject({ name: 'Evening', themeId: 'theme' })
  expect(wordsOf(renamed)).toEqual({ b1: 'three' })
  expect(await disk.fileExists(path('b'))).toBe(false)
  await getState().setActiveFile('b')
  expect(getState().files.find((file) => file.id === 'b')).toMatchObject({ name: 'Evening', themeId: 'theme' })
})

it('counts a field as saved that changed after its save had begun, and was written by it', async () => {
  getState().setFileThemeId('b', 'first')
  const stop = useEditorStore.subscribe(({ saveStatus }) => {
    if (saveStatus !== 'saving') return
    stop()
    queueMicrotask(() => getState().setFileThemeId('b', 'second'))
  })
  await getState().flushAutoSaveNow()
  await getState().flushAutoSaveNow()
  expect(await fileOnDisk(disk, 'b')).toMatchObject({ themeId: 'second' })
  expect(getState()).toMatchObject({ isDirty: false, saveStatus: 'saved' })
})

it('shows the file that was chosen last, however late the one before arrives', async () => {
  let go = () => {}
  disk.slow = [{ match: path('a'), wait: new Promise<void>((resolve) => (go = resolve)) }]
  const slow = getState().setActiveFile('a')
  await getState().setActiveFile('b')
  go()
  await slow
  expect(getState()).toMatchObject({ activeFileId: 'b', activeSlideId: 'b1' })
  expect(getState().slides.map((slide) => slide.id)).toEqual(['b1'])
})

it('lets no import tell of a success while its new file could not be written', async () => {
  const store = { set: setState, get: getState }
  const name = 'Talk'
  const keepAs = async (id: string) => (await keepDraft(store, id, name), refuseUnsaved(store, id))
  const newDraft = () => createDraftPresentation(store, name, { width: 1920, height: 1080 })
  disk.failingWrites = [/Talk/]
  await expect(keepAs(newDraft())).rejects.toThrow('open, but not saved')
  disk.failingWrites = []
  await keepAs(newDraft())
})

it('gives two new files of one name different places on disk', async () => {
  await disk.text(path('SUNDAY'), '{"id":"other","slides":[{"id":"x"}]}')
  const ids = [1, 2].map(() => getState().addFile('Sunday', 'presentation', { width: 1920, height: 1080 }))
  await getState().flushAutoSaveNow()
  const names = ids.map((id) => getState().files.find((file) => file.id === id)!.filename)
  expect(names).toEqual(['Sunday (2).hesk', 'Sunday (3).hesk'])
  expect(await fileOnDisk(disk, 'SUNDAY')).toMatchObject({ id: 'other' })
  for (const [index, id] of ids.entries()) expect(await fileOnDisk(disk, `Sunday (${index + 2})`)).toMatchObject({ id })
})

it.each([true, false])(
  'keeps the bytes of pasted pictures, whatever holds them (disk takes media: %s)',
  async (isSound) => {
    if (!isSound) disk.failingWrites = [/assets\//]
    await getState().setActiveFile('a')
    const src = 'data:image/png;base64,iVBORw0KGgo='
    const fill = { id: 'f', type: 'image', image: { src } }
    const [layer] = getState().layers
    const image = { id: 'i', type: 'image', name: 'My: photo', image: { src, assetHash: 'gone' } } as unknown as Layer
    getState().updateLayer(layer!.id, { text: { ...layer!.text!, fills: [fill] } } as unknown as Partial<Layer>)
    getState().addLayer(image)
    await getState().flushAutoSaveNow()
    expect(getState()).toMatchObject({ isDirty: false, saveStatus: 'saved' })
    const [text, picture] = (await fileOnDisk(disk, 'a')).slides[0]!.variants['en.hd.main']!.layers
    const stored = [text!.text!.fills![0]!.image!.src, picture!.image!.src]
    if (!isSound) expect(stored).toEqual([src, src])
    else {
      expect(new Set(stored).size).toBe(1)
      expect(await disk.fileExists(`${projectPath}/${stored[0]!.replace('../', '')}`)).toBe(true)
    }
    // The canvas goes on with the address that it can draw.
    expect(getState().layers[1]!.image!.src).toBe(src)
  },
)

it('opens a slide on its own without emptying the files that were open', async () => {
  await getState().setActiveFile('a')
  type('typed before')
  const setBaseCanvasSize = vi.fn()
  const setEditorMode = (mode: string) => getState().setEditorMode(mode)
  const editorStore = { getState, setState, setBaseCanvasSize, setEditorMode }
  const options = { projectFileService: getProjectFileService(), filename: 'b.hesk', editorStore }
  await openFileFirstSlideForEditing(options)
  expect(getState()).toMatchObject({
    activeSlideId: 'b1',
    activeFormatId: 'widescreen',
    slides: [{ fileId: 'b.hesk' }],
  })
  getState().setFileThemeId('a', 'theme')
  await getState().flushAutoSaveNow()
  expect(await fileOnDisk(disk, 'a')).toMatchObject({ themeId: 'theme' })
  expect(wordsOf(await fileOnDisk(disk, 'a'))).toEqual({ a1: 'typed before', a2: 'two' })
  await expect(openFileFirstSlideForEditing({ ...options, filename: 'no.hesk' })).rejects.toThrow(
    'File no.hesk not found in this project.',
  )
})
