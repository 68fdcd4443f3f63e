import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { confirmService } from '../../services/app/confirmService.ts'
import type { HeskFile } from '../../model/records.ts'
import { driveTiming } from '../../services/projectFolder/project/silentDrives.ts'
import { setCurrentStorageBackend } from '../../services/projectFolder/storage/currentStorageBackend.ts'
import { clearDropboxAuth, saveDropboxAuth } from '../../services/projectFolder/storage/dropbox/dropboxAuth.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { canvas, forgetEverything, getState, storedFile, type, wordsOf } from '../saving/savingFixture.ts'
import { copyStorageTree } from './copyStorageTree.ts'
import { folderState, openProject } from './folderState.ts'
import { openPackageData } from './openPackageData.ts'
import { projectFolderOperations as folder } from './useProjectFolderV2.tsx'

let disk: TroubledBackend
const put = async (name: string, file: HeskFile) => {
  const files = [{ filename: `${file.id}.hesk`, type: file.type, order: 0 }]
  await disk.writeJSON(`projects/${name}/project.hesk`, {
    type: 'project',
    id: name,
    name,
    slug: name,
    files,
    settings: {},
  })
  await disk.writeJSON(`projects/${name}/files/${file.id}.hesk`, file)
}
const onDisk = async (path: string) => wordsOf(await disk.json<HeskFile>(`projects/${path}.hesk`))

beforeEach(async () => {
  for (const name of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  disk = new TroubledBackend()
  setCurrentStorageBackend(disk)
  await put('morning', storedFile('a', { a1: 'one' }))
  await put('evening', storedFile('b', { b1: 'two' }))
})
afterEach(async () => {
  driveTiming.answersWithinMs = 8000
  disk.failingWrites = []
  await folder.closeProject()
  forgetEverything()
  vi.restoreAllMocks()
})

it('writes the last edits into their own project before another one opens', async () => {
  await folder.openProjectByDesktopPath('./projects/morning/')
  expect(await folder.loadFromFolder()).toMatchObject({ success: true, slidesSync: 1 })
  expect(getState()).toMatchObject({ activeFileId: 'a', activeSlideId: 'a1', isDirty: false })
  type('typed a moment ago')
  await folder.openProjectByDesktopPath('projects/evening')
  expect(await onDisk('morning/files/a')).toEqual({ a1: 'typed a moment ago' })
  expect(getState()).toMatchObject({ currentProjectPath: 'projects/evening', layers: [], isDirty: false })
  expect(getState().files.map((file) => file.id)).toEqual(['b'])
  expect(await onDisk('evening/files/b')).toEqual({ b1: 'two' })
})

it('starts a new project in English alone, so that a new format does not make eight copies', async () => {
  await folder.createNewProject('New')
  expect(getState().availableLanguages).toEqual([{ code: 'en', name: 'English', nativeName: 'English' }])
})

it('asks before it closes a project that could not be saved', async () => {
  await folder.openProjectByDesktopPath('projects/morning')
  await folder.loadFromFolder()
  type('precious')
  disk.failingWrites = [/tmp/]
  const answers = [false, true]
  const confirm = vi.spyOn(confirmService, 'confirm').mockImplementation(async () => answers.shift()!)
  expect(await folder.openProjectByDesktopPath('projects/evening')).toBeNull()
  expect(confirm.mock.calls[0]![0].body).toContain('Not everything could be saved: a.')
  expect(getState()).toMatchObject({ currentProjectPath: 'projects/morning', isDirty: true })
  expect(await folder.closeProject()).toBe(true)
  expect(folderState.getState()).toMatchObject({ project: null, storageMode: 'opfs' })
  expect(getState()).toMatchObject({ activeFormatId: 'widescreen', historyStack: [[]], files: [], isDirty: false })
})

it('lets go of a project whose drive went silent, and goes on with the next one', async () => {
  driveTiming.answersWithinMs = 100
  await folder.openProjectByDesktopPath('projects/morning')
  await folder.loadFromFolder()
  let answer = () => {}
  disk.slow = [{ match: /morning/, wait: new Promise<void>((resolve) => (answer = resolve)) }]
  getState().addFile('Late', 'presentation', canvas)
  const answers = [false, true]
  const confirm = vi.spyOn(confirmService, 'confirm').mockImplementation(async () => answers.shift()!)
  expect(await folder.closeProject()).toBe(false)
  expect(confirm.mock.calls[0]![0].body).toContain('drive does not answer')
  expect(await folder.openProjectByDesktopPath('projects/evening')).not.toBeNull()
  await folder.loadFromFolder()
  type('next')
  getState().addFile('New', 'presentation', canvas)
  await getState().flushAutoSaveNow()
  answer()
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(await onDisk('evening/files/b')).toEqual({ b1: 'next' })
  expect(getState()).toMatchObject({ saveStatus: 'saved', isDirty: false })
  expect(disk.getAllPaths().filter((path) => /evening.*Late|morning.*New/.test(path))).toEqual([])
})

it.each([
  ['elsewhere/morning', 'Not a valid project folder'],
  ['projects/none', 'Project not found'],
])('keeps the open project when %s holds none', async (path, error) => {
  await folder.openProjectByDesktopPath('projects/morning')
  expect(await folder.openProjectByDesktopPath(path)).toBeNull()
  expect(folderState.getState()).toMatchObject({ error, isLoading: false })
  expect(getState().currentProjectPath).toBe('projects/morning')
})

it('saves languages, guides and the last place, and brings them back', async () => {
  await folder.openProjectByDesktopPath('projects/morning')
  await folder.loadFromFolder()
  getState().renameProject('Matins')
  await openProject.sync!.syncToProjectFolder({ activeOnly: true })
  const manifest = await disk.json('projects/morning/project.hesk')
  expect(manifest).toMatchObject({ name: 'Matins', activeFileId: 'a', activeSlideId: 'a1' })
  expect(manifest.settings).toMatchObject({ lastState: { activeSlideId: 'a1' }, guides: {} })
  const [first, second] = await Promise.all([folder.syncToFolder(), folder.syncToFolder()])
  expect([first.success, second]).toMatchObject([true, { success: false, errors: ['Sync already in progress'] }])
  getState().addFile('Later', 'design', canvas)
  await folder.closeProject()
  await folder.openProjectByDesktopPath('projects/morning')
  await folder.loadFromFolder()
  expect(getState()).toMatchObject({ currentProjectName: 'Matins', activeFileId: 'a' })
  expect(getState().files.map((file) => file.name)).toEqual(['a', 'Later'])
})

it('saves by itself where somebody works, for the next start', async () => {
  await folder.openProjectByDesktopPath('projects/morning')
  await folder.loadFromFolder()
  folder.enableAutoSync(1)
  getState().setEditorMode('control')
  const settings = async () => (await disk.json('projects/morning/project.hesk')).settings
  await vi.waitFor(async () => expect(await settings()).toMatchObject({ lastState: { editorMode: 'control' } }), 10_000)
  expect(getState().isDirty).toBe(false)
  const running = folder.syncToFolder()
  await Promise.resolve()
  getState().renameProject('Lauds')
  await Promise.all([running, folder.flushSync()])
  expect(await disk.json('projects/morning/project.hesk')).toMatchObject({ name: 'Lauds' })
})

it('keeps what was changed in the project while its state was being saved', async () => {
  await folder.openProjectByDesktopPath('projects/morning')
  await folder.loadFromFolder()
  folder.enableAutoSync(60_000)
  disk.slow = [{ match: /project\.hesk/, wait: new Promise((resolve) => setTimeout(resolve, 40)) }]
  const running = folder.syncToFolder()
  await new Promise((resolve) => setTimeout(resolve, 5))
  getState().addGuide('hd', 'x', 100)
  await folder.closeProject()
  await running
  const { settings } = await disk.json('projects/morning/project.hesk')
  expect(settings).toMatchObject({ guides: { hd: [{ position: 100 }] } })
})

it('leaves a project its formats while no file of it is open', async () => {
  const made = await folder.createNewProject('New')
  await folder.syncToFolder()
  const formats = (await made!.getSettings())!.availableFormats.map((format) => format.id)
  expect(formats).toEqual(['widescreen', 'square', 'portrait'])
})

it('leaves no half project of a package that the disk has no room for', async () => {
  const packed = {
    name: 'Packed',
    storedFiles: { c: storedFile('c', { c1: 'one' }), d: storedFile('d', { d1: 'two' }) },
  }
  const held = () => disk.getAllPaths().filter((path) => !/^projects\/(morning|evening)\//.test(path))
  const before = held()
  disk.failingWrites = [/files\/d/]
  await expect(openPackageData(packed as never)).rejects.toThrow('refused')
  expect([held(), folderState.getState().project]).toEqual([before, null])
  disk.failingWrites = []
  expect(await openPackageData(packed as never)).toBe(true)
  expect(getState().files.map(({ name }) => name)).toEqual(['c', 'd'])
})

it('tells of no failure when two saves of the project wait for a third', async () => {
  await folder.openProjectByDesktopPath('projects/morning')
  await folder.loadFromFolder()
  const sync = openProject.sync!
  const afterwards = async () => {
    await sync.whenIdle()
    await sync.syncToProjectFolder()
  }
  await Promise.all([folder.syncToFolder(), afterwards(), folder.flushSync()])
  expect(getState().saveError).toBeNull()
})

it('lets a save of the project end before its slides leave the store', async () => {
  await folder.openProjectByDesktopPath('projects/morning')
  await folder.loadFromFolder()
  disk.slow = [{ match: /project\.hesk/, wait: new Promise((resolve) => setTimeout(resolve, 40)) }]
  const running = folder.syncToFolder()
  await folder.closeProject()
  await running
  const { settings } = await disk.json('projects/morning/project.hesk')
  expect(settings).toMatchObject({ lastState: { activeSlideId: 'a1' } })
})

it('asks before it closes a project whose own state could not be saved', async () => {
  await folder.openProjectByDesktopPath('projects/morning')
  await folder.loadFromFolder()
  folder.enableAutoSync(60_000)
  disk.failingWrites = [/project\.hesk/]
  getState().addGuide('hd', 'x', 100)
  const confirm = vi.spyOn(confirmService, 'confirm').mockResolvedValue(false)
  expect(await folder.closeProject()).toBe(false)
  expect(confirm.mock.calls[0]![0].body).toContain('the project’s settings')
  confirm.mockResolvedValue(true)
  expect(await folder.closeProject()).toBe(true)
})

it('copies a folder with everything in it, and fails when a file does not arrive', async () => {
  const target = new TroubledBackend()
  expect(await copyStorageTree(disk, target, 'projects', 'copy', 2)).toBe(disk.getAllPaths().length)
  expect(await target.json('copy/morning/project.hesk')).toMatchObject({ id: 'morning' })
  target.failingWrites = [/evening/]
  await expect(copyStorageTree(disk, target, 'projects', 'copy')).rejects.toThrow('write refused')
  target.failingWrites = []
  disk.unreadable = [/morning.files/]
  await expect(copyStorageTree(disk, target, 'projects', 'copy')).rejects.toThrow("can't be read right now")
})

it('keeps the guides of each project its own, also of one that only takes an import', async () => {
  const guidesOf = async (name: string) =>
    (await disk.json<{ settings: { guides?: object } }>(`projects/${name}/project.hesk`)).settings.guides
  await folder.openProjectByDesktopPath('projects/morning')
  getState().addGuide('hd', 'x', 100)
  await folder.syncToFolder()
  await folder.openProjectByDesktopPath('projects/evening')
  await folder.syncToFolder()
  expect(await guidesOf('evening')).toEqual({})
  await folder.openProjectByDesktopPath('projects/morning')
  await folder.syncToFolder()
  expect(await guidesOf('morning')).toMatchObject({ hd: [{ position: 100 }] })
})

it('never saves a project to Dropbox over another one whose name has the same slug', async () => {
  const other = JSON.stringify({ type: 'project', id: 'other', name: 'Пасха', slug: 'morning', files: [] })
  const files = new Map([['/Hesk Editor/morning/project.hesk', other]])
  vi.stubGlobal('fetch', async (address: string, { body, headers }: RequestInit) => {
    const argument = new Headers(headers).get('Dropbox-API-Arg') ?? (body as string)
    const { path } = JSON.parse(argument) as { path: string }
    if (address.endsWith('/upload')) files.set(path, await (body as Blob).text())
    if (address.endsWith('/list_folder')) return Response.json({ entries: [], cursor: '', has_more: false })
    return files.has(path) ? new Response(files.get(path)) : new Response('not_found', { status: 409 })
  })
  await saveDropboxAuth({ access_token: 't', account_id: 'a', account_email: 'a', account_name: 'a' })
  await folder.openProjectByDesktopPath('projects/morning')
  expect(await folder.copyProjectToDropbox('/Hesk Editor')).toBe(true)
  expect(files.get('/Hesk Editor/morning/project.hesk')).toBe(other)
  const copy = JSON.parse(files.get('/Hesk Editor/morning-2/project.hesk')!) as object
  expect(copy).toMatchObject({ id: 'morning', slug: 'morning-2' })
  await folder.closeProject()
  await clearDropboxAuth()
  vi.unstubAllGlobals()
})

it('finds the last project again after it was saved to Dropbox', async () => {
  const manifest = { type: 'project', id: 'away', name: 'Away', slug: 'away', files: [], settings: {} }
  const folders = [{ '.tag': 'folder', name: 'away', path_lower: '/hesk editor/away' }]
  vi.stubGlobal('fetch', async (address: string, { body, headers }: RequestInit) => {
    const asked = `${address} ${JSON.stringify(body ?? '')} ${new Headers(headers).get('Dropbox-API-Arg')}`
    if (asked.includes('list_folder')) return Response.json({ entries: folders, cursor: '', has_more: false })
    return asked.includes('project.hesk') ? Response.json(manifest) : new Response('not_found', { status: 409 })
  })
  await saveDropboxAuth({ access_token: 't', account_id: 'a', account_email: 'a', account_name: 'a' })
  expect(await folder.openExistingProject('away')).not.toBeNull()
  expect(folderState.getState()).toMatchObject({ storageMode: 'dropbox', folderName: 'Away' })
  await clearDropboxAuth()
  vi.unstubAllGlobals()
})
