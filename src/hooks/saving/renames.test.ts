import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { canvas, fileOnDisk, forgetEverything, getState, openProject, storedFile, wordsOf } from './savingFixture.ts'
import { useEditorStore } from '../useEditorStore.ts'

let disk: TroubledBackend
beforeEach(async () => {
  for (const name of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  disk = new TroubledBackend()
  await openProject(disk, [storedFile('Song', { s: 'song' }), storedFile('Taken', { t: 'taken' })])
})
afterEach(() => {
  forgetEverything()
  vi.restoreAllMocks()
})
const settled = async () => {
  await new Promise((resolve) => setTimeout(resolve, 50))
  await getState().flushAutoSaveNow()
}
const namesOnDisk = () =>
  disk
    .getAllPaths()
    .flatMap((path) => /^projects\/Sunday\/files\/([^/]+)\.hesk$/.exec(path)?.[1] ?? [])
    .sort()
const filenameOf = (id: string) => getState().files.find((file) => file.id === id)?.filename

it('renames only its own file when a name was taken and another follows at once', async () => {
  getState().renameFile('Song', 'Taken')
  getState().renameFile('Song', 'New')
  await settled()
  expect(wordsOf(await fileOnDisk(disk, 'Taken'))).toEqual({ t: 'taken' })
  expect(wordsOf(await fileOnDisk(disk, 'New'))).toEqual({ s: 'song' })
  expect(filenameOf('Song')).toBe('New.hesk')
})

it.each([true, false])('takes the same name in other capitals, on a disk that ignores them: %s', async (ignoreCase) => {
  disk = new TroubledBackend({ ignoreCase })
  await openProject(disk, [storedFile('Song', { s: 'song' })])
  getState().renameFile('Song', 'SONG')
  await settled()
  expect([namesOnDisk(), filenameOf('Song')]).toEqual([[ignoreCase ? 'Song' : 'SONG'], 'SONG.hesk'])
  expect(wordsOf(await fileOnDisk(disk, 'SONG'))).toEqual({ s: 'song' })
})

it('tells the console where the presentation that it has loaded lies now', async () => {
  const folder = `${getProjectFileService().projectPath}/files`
  useEditorStore.setState({ ovcActivePresentationFilePath: `${folder}/Song.hesk` })
  getState().renameFile('Taken', 'Other')
  await settled()
  expect(getState().ovcActivePresentationFilePath).toBe(`${folder}/Song.hesk`)
  getState().renameFile('Song', 'New')
  await settled()
  expect(getState().ovcActivePresentationFilePath).toBe(`${folder}/New.hesk`)
})

it('takes the picture of a file along, by which lists show it, and gives it to a copy', async () => {
  const pictures = `${getProjectFileService().projectPath}/previews/files`
  await disk.text(`${pictures}/Song_thumb.webp`, 'picture')
  getState().renameFile('Song', 'New')
  await settled()
  const stored = () => disk.getAllPaths().filter((path) => path.startsWith(pictures))
  expect(stored()).toEqual([`${pictures}/New_thumb.webp`])
  getState().duplicateFile('Song')
  await settled()
  expect(stored()).toEqual([`${pictures}/New_thumb.webp`, `${pictures}/New Copy_thumb.webp`])
})

it('renames a new file whose first name was taken', async () => {
  const id = getState().addFile('Taken', 'presentation', canvas)
  getState().renameFile(id, 'Mine')
  await settled()
  expect(wordsOf(await fileOnDisk(disk, 'Taken'))).toEqual({ t: 'taken' })
  expect((await fileOnDisk(disk, 'Mine')).id).toBe(id)
  expect(filenameOf(id)).toBe('Mine.hesk')
})

it('deletes a new file whose name was taken, and not the other one', async () => {
  getState().deleteFile(getState().addFile('Taken', 'presentation', canvas))
  await settled()
  expect(namesOnDisk()).toEqual(['Song', 'Taken'])
  expect(wordsOf(await fileOnDisk(disk, 'Taken'))).toEqual({ t: 'taken' })
})

it('keeps the new name of a file that is renamed while it is being opened', async () => {
  let go = () => {}
  disk.slow = [{ match: /files\/Song\.hesk$/, wait: new Promise((resolve) => (go = () => resolve())) }]
  const opened = getState().setActiveFile('Song')
  await new Promise((resolve) => setTimeout(resolve))
  getState().renameFile('Song', 'Hymn')
  go()
  await opened
  getState().createSlide('typed after')
  await settled()
  expect([namesOnDisk(), filenameOf('Song')]).toEqual([['Hymn', 'Taken'], 'Hymn.hesk'])
  expect(await fileOnDisk(disk, 'Hymn')).toMatchObject({ name: 'Hymn', slides: [{}, { name: 'typed after' }] })
})

it('gives an open document its new name wherever it is renamed', async () => {
  const id = getState().addFile('Sermon', 'document', canvas)
  await settled()
  getState().renameFile(id, 'Easter Sermon')
  await settled()
  expect(getState().documents.map(({ name }) => name)).toEqual(['Easter Sermon'])
  expect(await fileOnDisk(disk, 'Easter Sermon')).toMatchObject({ id, name: 'Easter Sermon' })
})

it('stays with the project’s files when the open one is deleted there and the next is a document', async () => {
  await openProject(disk, [storedFile('Notes', {}, { type: 'document' } as never), storedFile('Song', { s: 'song' })])
  await getState().setActiveFile('Song')
  getState().setEditorMode('projects')
  getState().deleteFile('Song')
  await settled()
  expect(getState()).toMatchObject({ activeFileId: 'Notes', activeDocumentId: 'Notes', editorMode: 'projects' })
})

it('has copied and deleted files before a flush ends', async () => {
  await getState().setActiveFile('Song')
  disk.slow = [{ match: /Song Copy/, wait: new Promise((resolve) => setTimeout(resolve, 30)) }]
  getState().duplicateFile('Song')
  getState().deleteFile('Taken')
  await getState().flushAutoSaveNow()
  forgetEverything()
  expect(namesOnDisk()).toEqual(['Song', 'Song Copy'])
})

it('shows the file that was chosen last, also after one that had to be saved first', async () => {
  getState().renameFile('Song', 'Hymn')
  disk.slow = [{ match: /Hymn/, wait: new Promise((resolve) => setTimeout(resolve, 20)) }]
  await Promise.all([getState().setActiveFile('Song'), getState().setActiveFile('Taken')])
  expect(getState()).toMatchObject({ activeFileId: 'Taken', activeSlideId: 't' })
})

it('creates a new file under a free name once the folder is back, and leaves the file that has its name alone', async () => {
  const kept = await Promise.all(disk.getAllPaths().map(async (path) => [path, await disk.textOf(path)] as const))
  disk.clear()
  const id = getState().addFile('Taken', 'presentation', canvas)
  const lost = getState().addFile('Song', 'presentation', canvas)
  await settled()
  expect(getState()).toMatchObject({ isDirty: true, saveStatus: 'error' })
  for (const [path, text] of kept) await disk.text(path, text)
  getState().deleteFile(lost)
  getState().createSlide({ fileId: id, name: 'typed while it was gone' })
  await settled()
  expect(getState()).toMatchObject({ isDirty: false, saveStatus: 'saved' })
  expect(wordsOf(await fileOnDisk(disk, 'Taken'))).toEqual({ t: 'taken' })
  expect(wordsOf(await fileOnDisk(disk, 'Song'))).toEqual({ s: 'song' })
  expect(await fileOnDisk(disk, 'Taken (2)')).toMatchObject({ id, slides: [{}, { name: 'typed while it was gone' }] })
})
