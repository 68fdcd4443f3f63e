import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { _resetCache, getLibraryPath, setConfigPath } from '../../services/app/config.ts'
import { followThemes, refreshThemes } from '../../hooks/themes/followThemes.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { projectFolder } from '../projectFolder.ts'
import { renameProjectFolder } from '../../services/projectFolder/project/renameProjectFolder.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { designateProjectAsTheme } from '../../services/themes/themeDesignationRegistry.ts'
import { adoptPendingWorkspaceRoot, readPendingWorkspaceRoot, setPendingWorkspaceRoot } from './pendingWorkspaceRoot.ts'
import { setWorkspaceRoot } from './setWorkspaceRoot.ts'
import { switchWorkspaceRoot } from './switchWorkspaceRoot.ts'

let host: FakeHostFiles
const stored = new Map<string, string>()
beforeEach(() => {
  host = new FakeHostFiles()
  stored.clear()
  vi.stubGlobal('desktopAPI', {
    isDesktopHost: true,
    fs: host.fs,
    workspace: { setRoot: async () => {} },
    getDocumentsPath: async () => '/docs',
  })
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
    removeItem: (key: string) => void stored.delete(key),
  })
  _resetCache()
})
afterEach(() => vi.unstubAllGlobals())

it('makes a folder a whole workspace, however its path was typed, and forgets the project of the one before', async () => {
  stored.set('hesk-editor-last-desktop-path', '/old/Projects/A')
  expect(await setWorkspaceRoot(' /new/ ')).toEqual({ root: '/new', fresh: true })
  expect(host.json('/new/app-config.json')).toMatchObject({ libraryPath: '/new', motionsFolder: '/new/Motions' })
  expect(host.json('/new/Library/project.hesk').role).toBe('library')
  expect(stored.has('hesk-editor-last-desktop-path')).toBe(false)
  await expect(setWorkspaceRoot('  ')).rejects.toThrow('Choose a folder for your workspace.')
})

it.each([
  ['/old/Motions', '/other/Vantry/Motions'],
  // Beside the former workspace, not in it.
  ['/older/Motions', '/older/Motions'],
  ['/media/clips', '/media/clips'],
])('adopts a workspace one folder down; its clips in %s are then in %s', async (motionsFolder, expected) => {
  host.put('/old/app-config.json', { libraryPath: '/old' })
  host.put('/other/Vantry/app-config.json', { libraryPath: '/else', motionsFolder, lastEditorMode: 'control' })
  setConfigPath('/old')
  expect(await setWorkspaceRoot('/other')).toEqual({ root: '/other/Vantry', fresh: false })
  expect(host.json('/other/Vantry/app-config.json')).toMatchObject({ motionsFolder: expected })
  expect(stored.get('hesk-editor-last-mode')).toBe('control')
})

it.each([
  ['that was chosen', '/old', { libraryPath: '/old' }],
  ['that nobody ever chose', '', { libraryPath: '', defaultSaveTarget: 'kept' }],
])('returns to the workspace %s when the new one stays incomplete', async (_name, libraryPath, config) => {
  if (libraryPath) host.put(`${libraryPath}/app-config.json`, config)
  stored.set('vty_app_config', JSON.stringify(config))
  const { writeFile } = host.fs
  host.fs.writeFile = async (path, bytes) => {
    if (!path.startsWith('/new/Library')) await writeFile(path, bytes)
  }
  await expect(setWorkspaceRoot('/new')).rejects.toThrow('but Library/project.hesk is still missing on disk.')
  expect(await getLibraryPath()).toBe(libraryPath)
  expect(JSON.parse(stored.get('vty_app_config')!)).toMatchObject(config)
})

it('keeps the settings and the last project of who stays in the usual folder', async () => {
  stored.set('vty_app_config', '{"lastOpenedProject":"A"}')
  stored.set('hesk-editor-last-desktop-path', '/docs/Hesk Editor/Projects/A')
  await setWorkspaceRoot('/docs/Hesk Editor')
  expect(host.json('/docs/Hesk Editor/app-config.json').lastOpenedProject).toBe('A')
  expect(stored.has('hesk-editor-last-desktop-path')).toBe(true)
})

it('moves at the next start to a folder that waited for it, and tries a bad one only once', async () => {
  setPendingWorkspaceRoot('')
  expect(readPendingWorkspaceRoot()).toBeNull()
  setPendingWorkspaceRoot('/gone')
  expect([await adoptPendingWorkspaceRoot(), readPendingWorkspaceRoot()]).toEqual([null, null])
  host.folders.add('/next')
  setPendingWorkspaceRoot('/next')
  expect(await adoptPendingWorkspaceRoot()).toEqual({ switchedTo: 'next' })
  expect(await getLibraryPath()).toBe('/next')
})

/** The project "A" of a workspace that has a theme of its own. */
function workspaceWithProject(activeThemeId: string): void {
  vi.stubGlobal('location', { search: '' })
  const readManifest = async (path: string) => host.json(`${path}/project.hesk`)
  vi.stubGlobal('desktopAPI', { ...globalThis.desktopAPI, project: { readManifest } })
  const theme = { type: 'project', id: 'ours', name: 'Ours', files: [], settings: {} }
  host.put('/old/app-config.json', { libraryPath: '/old' })
  host.put('/old/Themes/Ours/project.hesk', theme)
  host.put('/old/Projects/A/project.hesk', { ...theme, id: 'a', name: 'A', slug: 'a', activeThemeId })
  setConfigPath('/old')
}

it('lets a usual theme stand in for one that only another computer has, which stays the project’s', async () => {
  workspaceWithProject('theirs')
  const { getState, setState } = useEditorStore
  setState({ themes: [] })
  await projectFolder().openProjectByDesktopPath('/old/Projects/A')
  await projectFolder().loadFromFolder()
  expect(getState().activeThemeId).toBe('theirs')
  await refreshThemes()
  expect(getState().getActiveTheme()).toMatchObject({ foundationalKey: 'stage' })
  const storedAfterSave = async () => {
    await projectFolder().flushSync()
    return host.json('/old/Projects/A/project.hesk').activeThemeId as string
  }
  expect(await storedAfterSave()).toBe('theirs')
  getState().setActiveTheme('ours')
  expect(await storedAfterSave()).toBe('ours')
  await projectFolder().closeProject()
})

it('finds the templates of a project that serves as a theme after it was renamed', async () => {
  workspaceWithProject('ours')
  await designateProjectAsTheme('/old', '/old/Projects/A', 'A')
  await refreshThemes()
  await renameProjectFolder('/old', '/old/Projects/A', 'B')
  expect(useEditorStore.getState().getThemeById('a')).toMatchObject({ name: 'B', projectPath: '/old/Projects/B' })
})

it('leaves the project that was open its theme', async () => {
  workspaceWithProject('ours')
  const stop = followThemes()
  await refreshThemes()
  expect(await projectFolder().openProjectByDesktopPath('/old/Projects/A')).not.toBeNull()
  await projectFolder().loadFromFolder()
  projectFolder().enableAutoSync(5000)
  expect(useEditorStore.getState().activeThemeId).toBe('ours')
  expect(await switchWorkspaceRoot('/new')).toMatchObject({ ok: true })
  expect(host.json('/old/Projects/A/project.hesk')).toMatchObject({ activeThemeId: 'ours' })
  await vi.waitFor(() => expect(useEditorStore.getState().getActiveTheme()?.projectPath).toMatch(/^\/new/), 9000)
  stop()
})

it('stays where it is while an output shows something', async () => {
  const destinations = [{ status: 'not-armed' }, { status: 'arming' }]
  useEditorStore.setState({ ovcWorkspace: { destinations } } as never)
  expect(await switchWorkspaceRoot('/new')).toMatchObject({ ok: false, reason: expect.stringMatching(/armed/) })
  expect(await host.fs.exists('/new')).toBe(false)
})
