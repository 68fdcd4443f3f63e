import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { initialCoreFields } from '../../../hooks/editorStore/coreFields.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { confirmService } from '../../../services/app/confirmService.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { projectFolder, type ProjectFolder } from '../../projectFolder.ts'
import { filePorts } from './filePorts.ts'
import { closeProject, openFolder } from './openProject.ts'
import { save } from './saveProject.ts'
import { useSaveProgress } from './saveProgress.ts'
import { generateAllExports, shareAsFile } from './shareFile.ts'
import { renameTitle, titleOf } from './title.ts'

const get = useEditorStore.getState
const calls: string[] = []
const notes: string[] = []
const stored = new Map<string, string>()
const call =
  <T>(name: string, answer: T) =>
  async () => (calls.push(name), answer)
const file = (more = {}) => ({ id: 'f', name: 'Sunday', fileType: 'presentation', ...more }) as never

let endNotes = () => {}
beforeEach(() => {
  calls.length = notes.length = 0
  stored.clear()
  endNotes = toastService.subscribe(({ severity, message }) => void notes.push(`${severity}: ${message}`))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
    removeItem: (key: string) => void stored.delete(key),
  })
  vi.stubGlobal('window', { dispatchEvent: ({ type }: Event) => void calls.push(type) })
  useEditorStore.setState({
    ...initialCoreFields(),
    saveStatus: 'idle',
    currentProjectName: 'Sunday',
    files: [file()],
    activeFileId: 'f',
    flushAutoSaveNow: call('flush', undefined),
  })
  const synced = { success: true, slidesSync: 1, variantsSync: 3, errors: [] }
  projectFolder.join({
    project: { id: 'p', name: 'Sunday' } as ProjectFolder['project'],
    storageMode: 'filesystem',
    closeProject: call('close', undefined),
    syncToFolder: call('sync', synced),
    openProjectByDesktopPath: call('open', { loadProject: async () => null }),
  })
})
afterEach(() => {
  endNotes()
  filePorts.join({ saveToProPresenter: null, registerProjectFolder: null, packageFile: null })
  useEditorStore.setState({ ppImportedUUID: null, ppImportedFileId: null } as object)
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('writes everything before a project closes, and forgets its links', async () => {
  useEditorStore.setState({ ppImportedUUID: 'u' } as object)
  await closeProject(get)
  expect(calls).toEqual(['flush', 'close', 'project-closed'])
  expect(get()).toMatchObject({ ppImportedUUID: null, editorMode: 'projects' })
})

it('keeps a project open whose changes could not be written, unless the user gives them up', async () => {
  useEditorStore.setState({ isDirty: true, saveStatus: 'error' })
  const asked = vi.spyOn(confirmService, 'confirm').mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  await closeProject(get)
  expect(calls).toEqual(['flush'])
  await closeProject(get)
  expect(calls).toContain('close')
  expect(asked).toHaveBeenCalledTimes(2)
})

it.each([
  [null, ["error: That folder doesn't hold a project yet."], []],
  [{}, ['info: Opened from your workspace'], ['flush', 'close', 'open']],
])('leaves the open project only for a folder that holds one', async (manifest, expectedNotes, expectedCalls) => {
  vi.stubGlobal('desktopAPI', {
    showOpenDialog: async () => ({ canceled: false, filePaths: ['/w/New'] }),
    project: { readManifest: async () => manifest },
  })
  await openFolder(get)
  expect(notes).toEqual(expectedNotes)
  expect(calls).toEqual(expectedCalls)
})

it('saves to the linked ProPresenter item only while that file is open', async () => {
  const link = { ppImportedUUID: 'u', ppImportedPath: '/x.pro', ppImportedFileId: 'f' }
  useEditorStore.setState(link as object)
  filePorts.join({ saveToProPresenter: call('propresenter', { ok: true, message: 'Saved' }) })
  vi.spyOn(get(), 'saveCurrentLayersToVariant').mockImplementation(() => void calls.push('fold'))
  await save(get)
  expect(calls).toEqual(['fold', 'propresenter'])
  useEditorStore.setState({ activeFileId: 'other' })
  await save(get)
  expect(calls.slice(2)).toEqual(['flush', 'sync'])
  expect(useSaveProgress.getState().message).toBe('Saved "Sunday" (3 slide variants)')
})

it('asks where a draft belongs, and says why a save failed', async () => {
  projectFolder.join({ syncToFolder: async () => Promise.reject(new Error('disk full')) })
  await save(get)
  expect(useSaveProgress.getState()).toMatchObject({ isVisible: true, isError: true, message: 'Error: disk full' })
  calls.length = 0
  useEditorStore.setState({ files: [file({ isDraft: true })] })
  await save(get)
  expect(get().savePresentationDialogOpen).toBe(true)
  expect(calls).toEqual([])
})

it('shares a file, and remembers the folder it went to', async () => {
  const written: string[] = []
  let filePath = '/shared/Sunday.hesk'
  vi.stubGlobal('desktopAPI', {
    showSaveDialog: async ({ defaultPath }: { defaultPath: string }) => (written.push(defaultPath), { filePath }),
    showItemInFolder: async () => {},
    fs: { writeFile: async () => {} },
  })
  filePorts.join({ packageFile: async () => ({ blob: new Blob(['x']), suggestedFilename: 'Sunday.hesk' }) })
  await shareAsFile(get)
  filePath = '/Sunday.hesk'
  await shareAsFile(get)
  await shareAsFile(get)
  expect(written).toEqual(['Sunday.hesk', '/shared/Sunday.hesk', '/shared/Sunday.hesk'])
  expect(notes[0]).toBe('success: Saved "Sunday.hesk"')
})

it('counts exports, and does not call a failed one made', async () => {
  const generateAll = async (onProgress: (finished: number, total: number) => void) => {
    for (const finished of [1, 2, 3]) onProgress(finished, 3)
    return [{ success: true }, { success: false }, { success: true }]
  }
  projectFolder.join({ exportManager: { generateAll } })
  await generateAllExports()
  expect(notes).toEqual([
    'info: Generating exports for all slides...',
    'info: Generating exports (67%)...',
    'warning: Generated 2 exports, 1 failed',
  ])
})

it('renames what the title names, and only for another name', () => {
  const renamed: string[] = []
  useEditorStore.setState({ renameFile: (id, name) => void renamed.push(`${id} ${name}`) })
  for (const typed of ['  ', 'Sunday', ' Easter ']) renameTitle(get, typed)
  expect(renamed).toEqual(['f Easter'])
  useEditorStore.setState({ editorMode: 'document', documents: [{ id: 'd', name: 'Notes' }] as never })
  expect(titleOf(get())).toEqual({ title: 'Notes', isNamed: true })
  useEditorStore.setState({ documents: [], editorMode: 'design', files: [], activeFileId: null })
  expect(titleOf(get())).toEqual({ title: 'Sunday', isNamed: false })
})
