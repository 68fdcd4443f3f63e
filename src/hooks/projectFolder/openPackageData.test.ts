import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { buildDocumentFile } from '../../model/documentRecords.ts'
import type { DocumentFile, HeskFile } from '../../model/records.ts'
import { assetPorts } from '../../services/projectFolder/assets/assetPorts.ts'
import { getAssetService } from '../../services/projectFolder/assets/assetServices.ts'
import { buildProjectPackage } from '../../services/projectFolder/packages/singleFilePackage.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { setCurrentStorageBackend } from '../../services/projectFolder/storage/currentStorageBackend.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import {
  forgetEverything,
  getState,
  openProject,
  setState,
  storedFile,
  type,
  wordsOf,
} from '../saving/savingFixture.ts'
import { wholePackageData } from './wholePackageData.ts'
import { projectFolderOperations as folder } from './useProjectFolderV2.tsx'

const picture = 'data:image/png;base64,iVBORw0KGgo='
let disk: TroubledBackend
beforeEach(() => {
  for (const name of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  disk = new TroubledBackend()
})
afterEach(async () => {
  await folder.closeProject()
  forgetEverything()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})
const choose = (bytes: Uint8Array) => {
  const file = new File([bytes as Uint8Array<ArrayBuffer>], 'Sunday.hesk')
  vi.stubGlobal('showOpenFilePicker', async () => [{ getFile: async () => file }])
}

it('brings what one file held into a project that saves itself', async () => {
  await openProject(disk, [storedFile('a', { a1: 'one', a2: 'two' }), storedFile('b', { b1: 'three' })])
  for (const id of ['a', 'b']) await getState().setActiveFile(id)
  getState().addLayer({ id: 'p', type: 'image', name: 'p', image: { src: picture } } as never)
  getState().renameProject('Sunday')
  choose(await buildProjectPackage(getState()._getProjectDataForSave()))
  expect(await getState().loadProjectFromFile()).toBe(true)

  const { currentProjectPath: path, files } = getState()
  expect(path).not.toBe('projects/Sunday')
  expect(files.map(({ name, fileType }) => [name, fileType])).toEqual([
    ['a', 'presentation'],
    ['b', 'presentation'],
  ])
  const stored = (name: string) => disk.json<HeskFile>(`${path}/files/${name}.hesk`)
  expect(Object.values(wordsOf(await stored('a')))).toEqual(['one', 'two'])
  expect(JSON.stringify(await stored('b'))).toMatch(/assets\/p\.png/)
  type('typed here')
  await getState().flushAutoSaveNow()
  expect(Object.values(wordsOf(await stored('a')))).toEqual(['typed here', 'two'])
})

it('saves files that were never opened, with their films and their own fields, and refuses to leave one out', async () => {
  const arrangements = [{ id: 'short', name: 'Short', slideIds: ['b1'] }]
  const unopened = storedFile('b', { b1: 'three' }, { arrangements })
  const fills = [{ id: 'f', type: 'video', video: { src: 'data:video/quicktime;base64,AAEC' } }]
  Object.values(unopened.slides[0]!.variants)[0]!.layers.push({ id: 'v', name: 'Waves', shape: { fills } } as never)
  await openProject(disk, [storedFile('a', { a1: 'one' }), unopened])
  await getState().setActiveFile('a')
  type('typed last')
  let saved = new Uint8Array()
  const stream = { write: async (bytes: typeof saved) => void (saved = bytes), close: async () => {} }
  vi.stubGlobal('showSaveFilePicker', async () => ({ createWritable: async () => stream }))
  choose(saved)
  expect(await getState().saveProjectToFileAs()).toBe(true)

  await disk.writeFile('projects/Sunday/files/b.hesk', new TextEncoder().encode('{ half a file'))
  await expect(getState().saveProjectToFileAs()).rejects.toThrow()

  choose(saved)
  await getState().loadProjectFromFile()
  const path = getState().currentProjectPath
  expect(Object.values(wordsOf(await disk.json<HeskFile>(`${path}/files/a.hesk`)))).toEqual(['typed last'])
  const back = await disk.json<HeskFile>(`${path}/files/b.hesk`)
  expect(back).toMatchObject({ arrangements, slides: [{ id: 'b1' }] })
  expect(JSON.stringify(back)).toContain('../assets/Waves.mov')
  expect(await disk.fileExists(`${path}/assets/Waves.mov`)).toBe(true)
})

it('saves what the disk refuses with all that belongs to it', async () => {
  const arrangements = [{ id: 'short', name: 'Short', slideIds: ['a1'] }]
  await openProject(disk, [storedFile('a', { a1: 'one' }, { arrangements })])
  await getState().setActiveFile('a')
  disk.failingWrites = [/./]
  type('typed on a full disk')
  let saved = new Uint8Array()
  const stream = { write: async (bytes: typeof saved) => void (saved = bytes), close: async () => {} }
  vi.stubGlobal('showSaveFilePicker', async () => ({ createWritable: async () => stream }))
  choose(saved)
  expect(await getState().saveProjectToFileAs()).toBe(true)
  disk.failingWrites = []
  choose(saved)
  expect(await getState().loadProjectFromFile()).toBe(true)
  const back = await disk.json<HeskFile>(`${getState().currentProjectPath}/files/a.hesk`)
  expect(back).toMatchObject({ type: 'presentation', arrangements })
  expect(Object.values(wordsOf(back))).toEqual(['typed on a full disk'])
})

it('brings the pictures and films of documents with them, and what was made from their words', async () => {
  await openProject(disk, [storedFile('a', { a1: 'one' })])
  const assets = getAssetService(getProjectFileService().getProjectBackend())
  const { hash } = await assets.importBlob(new Blob(['film'], { type: 'video/mp4' }), 'Waves.mp4')
  // Its address ended with the window that placed it.
  const attrs = { src: 'blob:gone', assetHash: hash, title: 'Waves.mp4' }
  const content = { type: 'doc', content: [{ type: 'documentVideo', attrs }] }
  const times = { createdAt: 1, updatedAt: 1 }
  const notes = buildDocumentFile({ id: 'notes', name: 'notes', type: 'generic', content, ...times }, { languages: [] })
  const made = storedFile('a', { a1: 'one' })
  made.slides[0]!.sourceAnchor = { documentRef: 'notes', highlightId: 'h' }
  await openProject(disk, [made, notes as never])
  setState({ handoffFileIdByDocumentId: { notes: { presentationFileIds: ['a'], currentId: 'a' } } })
  let saved = new Uint8Array()
  const stream = { write: async (bytes: typeof saved) => void (saved = bytes), close: async () => {} }
  vi.stubGlobal('showSaveFilePicker', async () => ({ createWritable: async () => stream }))
  choose(saved)
  expect(await getState().saveProjectToFileAs()).toBe(true)

  choose(saved)
  await getState().loadProjectFromFile()
  const path = getState().currentProjectPath
  const back = await disk.json<DocumentFile>(`${path}/files/notes.hesk`)
  expect(back.content.content![0]!.attrs).toMatchObject({ assetHash: hash, title: 'Waves.mp4' })
  expect(new TextDecoder().decode((await disk.readFile(`${path}/assets/Waves.mp4`))!)).toBe('film')
  const slides = await disk.json<HeskFile>(`${path}/files/a.hesk`)
  expect(slides.slides[0]!.sourceAnchor).toMatchObject({ documentRef: back.id })
  const follows = { [back.id]: { presentationFileIds: [slides.id], currentId: slides.id } }
  expect(getState().handoffFileIdByDocumentId).toEqual(follows)
})

it('takes along what slides borrow from other projects', async () => {
  const file = storedFile('a', { a1: 'one' })
  const library = { projectId: 'backgrounds', relPath: 'assets/sky.png' }
  const image = { src: '', assetRef: { library } }
  Object.values(file.slides[0]!.variants)[0]!.layers.push({ id: 'p', type: 'image', name: 'Sky', image } as never)
  await openProject(disk, [file])
  vi.spyOn(assetPorts, 'projectFolder').mockResolvedValue('/w/Projects/Backgrounds')
  vi.stubGlobal('desktopAPI', { asset: { toProtocolUrl: (path: string) => `hesk-asset://local${path}` } })
  const { storedFiles } = await wholePackageData(getState)
  expect(JSON.stringify(storedFiles)).toContain('{"src":"hesk-asset://local/w/Projects/Backgrounds/assets/sky.png"}')
})

it('brings what the project itself holds', async () => {
  const german = { code: 'de', name: 'German', nativeName: 'Deutsch' }
  const english = { code: 'en', name: 'English', nativeName: 'English' }
  await openProject(disk, [storedFile('a', { a1: 'one' }, { languages: ['en', 'de'] })])
  await getState().setActiveFile('a')
  const own = {
    availableLanguages: [english, german],
    defaultLanguageCode: 'de',
    slideOverrides: { a1: { roleOverride: 'quote' } },
    guidesByFormat: { hd: [] },
  }
  setState(own as never)
  let saved = new Uint8Array()
  const stream = { write: async (bytes: typeof saved) => void (saved = bytes), close: async () => {} }
  vi.stubGlobal('showSaveFilePicker', async () => ({ createWritable: async () => stream }))
  choose(saved)
  await getState().saveProjectToFileAs()
  choose(saved)
  await getState().loadProjectFromFile()
  expect(getState()).toMatchObject(own)
})

it('makes slides of the designs that older packages hold', async () => {
  setCurrentStorageBackend(disk)
  const layers = [{ id: 't', type: 'text', name: 't', text: { content: 'Hymn', fills: [] } }]
  const designs = [{ id: 'd', name: 'Hymn', dimensions: { width: 800, height: 600 }, layers }]
  const times = { createdAt: 1, updatedAt: 1 }
  choose(await buildProjectPackage({ id: 'x', name: 'Old', ...times, manifest: { designs }, documents: [] }))
  await getState().loadProjectFromFile()
  expect(getState()).toMatchObject({ currentProjectName: 'Old', baseCanvasSize: { width: 800, height: 600 } })
  expect(getState().layers[0]).toMatchObject({ text: { content: 'Hymn' } })
})
