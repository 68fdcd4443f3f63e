import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { initialCoreFields } from '../../hooks/editorStore/coreFields.ts'
import { folderState } from '../../hooks/projectFolder/folderState.ts'
import { projectFolderOperations } from '../../hooks/projectFolder/useProjectFolderV2.tsx'
import { saveState } from '../../hooks/saving/saveState.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { filePorts } from './filePorts.ts'
import { handleCloseProject, handleOpenFolder } from './openProject.ts'
import { handleSave, saveAs } from './saveProject.ts'
import { useSaveProgress } from './saveProgress.ts'
import { handleGenerateAllExports, handleShareAsFile } from './shareFile.ts'
import { handleTitleRename, titleOf } from './title.ts'
import { useProjectStart } from '../projectStart.ts'

const get = useEditorStore.getState
const calls: string[] = []
const notes: string[] = []
const stored = new Map<string, string>()
const call =
  <T>(name: string, answer: T) =>
  async () => (calls.push(name), answer)
const file = (more = {}) => ({ id: 'f', name: 'Sunday', fileType: 'presentation', ...more }) as never

const own = { ...projectFolderOperations }
const operate = (operations: object) => Object.assign(projectFolderOperations, operations)

let endNotes = () => {}
beforeEach(() => {
  useProjectStart.setState({ phase: 'finished' })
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
  folderState.setState({ project: { id: 'p', name: 'Sunday' } as never, storageMode: 'filesystem', error: null })
  operate({
    closeProject: call('close', true),
    syncToFolder: call('sync', synced),
    loadFromFolder: call('load', synced),
    openProjectByDesktopPath: call('open', { loadProject: async () => null }),
  })
})
afterEach(() => {
  endNotes()
  filePorts.join({ saveToProPresenter: null })
  operate(own)
  useEditorStore.setState({ ppImportedUUID: null, ppImportedFileId: null } as object)
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('closes a project for good, unless the user keeps it', async () => {
  stored.set('hesk-editor-last-desktop-path', '/w/Sunday')
  operate({ closeProject: call('kept', false) })
  await handleCloseProject(get)
  expect(stored.size).toBe(1)
  operate({ closeProject: call('close', true) })
  await handleCloseProject(get)
  expect(calls).toEqual(['kept', 'close', 'project-closed'])
  expect(stored.has('hesk-editor-last-desktop-path')).toBe(false)
  expect(get().editorMode).toBe('projects')
})

it.each([
  [null, ["error: That folder doesn't hold a project yet."], []],
  [{}, ['info: Opened from your workspace'], ['open', 'load']],
])('leaves the open project only for a folder that holds one', async (manifest, expectedNotes, expectedCalls) => {
  vi.stubGlobal('desktopAPI', {
    showOpenDialog: async () => ({ canceled: false, filePaths: ['/w/New'] }),
    fs: { readFile: async () => null, addAllowedPath: async () => {}, exists: async () => true },
    project: { readManifest: async () => manifest },
    sharedProjects: { register: async () => ({ ok: false, code: 'inside-workspace', reason: '' }) },
  })
  await handleOpenFolder()
  expect(notes).toEqual(expectedNotes)
  expect(calls).toEqual(expectedCalls)
})

it('saves to the linked ProPresenter item only while that file is open', async () => {
  const link = { ppImportedUUID: 'u', ppImportedPath: '/x.pro', ppImportedFileId: 'f' }
  useEditorStore.setState(link as object)
  filePorts.join({ saveToProPresenter: call('propresenter', { ok: true, message: 'Saved' }) })
  vi.spyOn(get(), 'saveCurrentLayersToVariant').mockImplementation(() => void calls.push('fold'))
  await handleSave(get)
  expect(calls).toEqual(['fold', 'propresenter'])
  useEditorStore.setState({ activeFileId: 'other' })
  await handleSave(get)
  expect(calls.slice(2)).toEqual(['flush', 'sync'])
  expect(useSaveProgress.getState().message).toBe('Saved "Sunday" (3 slide variants)')
})

it('asks where a draft belongs, and says why a save failed', async () => {
  operate({ syncToFolder: async () => Promise.reject(new Error('disk full')) })
  await handleSave(get)
  expect(useSaveProgress.getState()).toMatchObject({ isVisible: true, isError: true, message: 'Error: disk full' })
  operate({ syncToFolder: call('sync', { success: true, errors: [] }) })
  calls.length = 0
  // The project's own state would be saved without trouble.
  saveState.fail('f', new Error('EBUSY: resource busy or locked, rename'))
  saveState.markDirty('f')
  await handleSave(get)
  expect(calls).toEqual(['flush'])
  expect(useSaveProgress.getState()).toMatchObject({
    isError: true,
    message:
      'Save failed — your latest changes are not on disk yet. Not everything could be saved: Sunday. Another program is using the file.',
  })
  saveState.reset()
  calls.length = 0
  useEditorStore.setState({ files: [file({ isDraft: true })] })
  await handleSave(get)
  expect(get().savePresentationDialogOpen).toBe(true)
  expect(calls).toEqual([])
})

it('tells an empty project from none when there is nothing to save as a file', async () => {
  useEditorStore.setState({ files: [], activeFileId: null })
  await saveAs(get)
  folderState.setState({ project: null })
  await saveAs(get)
  expect(notes).toEqual([
    'warning: "Sunday" has no files yet, so there is nothing to save.',
    'warning: No project open. Create or open a project first.',
  ])
})

it('shares a file, and remembers the folder it went to', async () => {
  const written: string[] = []
  let filePath = '/shared/Sunday.hesk'
  vi.stubGlobal('desktopAPI', {
    showSaveDialog: async ({ defaultPath }: { defaultPath: string }) => (written.push(defaultPath), { filePath }),
    showItemInFolder: async () => {},
    fs: { writeFile: async () => {} },
  })
  vi.spyOn(getProjectFileService(), 'projectPath', 'get').mockReturnValue('/w/P')
  vi.spyOn(getProjectFileService(), 'readFile').mockResolvedValue({ id: 'f', name: 'Sunday', slides: [] })
  await handleShareAsFile(get)
  filePath = '/Sunday.hesk'
  await handleShareAsFile(get)
  await handleShareAsFile(get)
  expect(written).toEqual(['Sunday.hesk', '/shared/Sunday.hesk', '/shared/Sunday.hesk'])
  expect(notes[0]).toBe('success: Saved "Sunday.hesk"')
})

it('counts exports, and does not call a failed one made', async () => {
  const generateAll = async (onProgress: (finished: number, total: number) => void) => {
    for (const finished of [1, 2, 3]) onProgress(finished, 3)
    return [{ success: true }, { success: false }, { success: true }]
  }
  folderState.setState({ exportManager: { generateAll } })
  await handleGenerateAllExports()
  expect(notes).toEqual([
    'info: Generating exports for all slides...',
    'info: Generating exports (67%)...',
    'warning: Generated 2 exports, 1 failed',
  ])
})

it('renames what the title names, and only for another name', () => {
  const renamed: string[] = []
  useEditorStore.setState({ renameFile: (id, name) => void renamed.push(`${id} ${name}`) })
  for (const typed of ['  ', 'Sunday', ' Easter ']) handleTitleRename(get, typed)
  expect(renamed).toEqual(['f Easter'])
  useEditorStore.setState({ editorMode: 'document', documents: [{ id: 'd', name: 'Notes' }] as never })
  expect(titleOf(get())).toEqual({ title: 'Notes', isNamed: true })
  // In a window that joined another one's project: it has no folder open itself.
  const shown = { id: 'f', name: 'Sunday' } as never
  const place = { ovcActivePresentationFileId: 'f', ovcActivePresentationFilePath: '/w/P/files/Sunday.hesk' }
  useEditorStore.setState({ editorMode: 'control', ovcActivePresentationFile: shown, ...place })
  expect(titleOf(get())).toEqual({ title: 'Sunday', isNamed: true })
  useEditorStore.setState({ documents: [], editorMode: 'design', files: [], activeFileId: null })
  expect(titleOf(get())).toEqual({ title: 'Sunday', isNamed: false })
})
