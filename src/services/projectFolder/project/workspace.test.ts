import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { _resetCache, setConfigPath, updateConfig } from '../../app/config.ts'
import { writeSettingsFile } from '../../app/settingsFiles.ts'
import { FakeHostFiles } from '../storage/fakeHostFiles.ts'
import { createWorkspaceProject, initLibraryFolder } from './libraryFolderService.ts'
import { joinProjectPorts, projectPorts } from './projectPorts.ts'
import { renameProjectFolder } from './renameProjectFolder.ts'
import { detectCloudStorageFolders } from './workspaceFolders.ts'
import {
  listDownloadedPackFiles,
  listDownloadedPacks,
  listThemeProjects,
  listWorkspaceProjects,
} from './workspaceListings.ts'

const defaultPorts = { ...projectPorts }
let host: FakeHostFiles
const pageWith = (files: FakeHostFiles, more: object = {}) =>
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: files.fs, ...more })
beforeEach(() => {
  host = new FakeHostFiles()
  pageWith(host)
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} })
  _resetCache()
  setConfigPath('/w')
})
afterEach(() => {
  vi.unstubAllGlobals()
  joinProjectPorts({ ...defaultPorts })
})

it('makes the workspace once and never changes its system projects or the save target', async () => {
  await Promise.all([initLibraryFolder('/w'), initLibraryFolder('/w')])
  const library = host.json('/w/Library/project.hesk')
  expect(host.json('/w/app-config.json').defaultSaveTarget).toBe(library.id)
  expect(host.json('/w/Playlists/project.hesk')).toMatchObject({ role: 'playlists', files: [] })
  host.put('/w/Library/project.hesk', '{"half')
  await initLibraryFolder('/w')
  expect(new TextDecoder().decode(host.files.get('/w/Library/project.hesk')!.bytes)).toBe('{"half')
  expect(host.json('/w/app-config.json').defaultSaveTarget).toBe(library.id)
})

it('makes no empty workspace where the chosen one is missing', async () => {
  _resetCache()
  vi.stubGlobal('localStorage', { getItem: () => '{"libraryPath":"/Dropbox/Church"}', setItem: () => {} })
  await updateConfig({ lastEditorMode: 'control' })
  const attempts = [
    initLibraryFolder('/Dropbox/Church'),
    createWorkspaceProject('/Dropbox/Church', 'Easter'),
    writeSettingsFile('groups.json', {}),
  ]
  await Promise.all(attempts.map((attempt) => expect(attempt).rejects.toThrow('is not at /Dropbox/Church.')))
  expect([host.files.size, host.folders.size]).toEqual([0, 0])
})

it('creates a project that later steps know, and refuses its name to the next', async () => {
  const folder = await createWorkspaceProject('/w', 'Good News Day!', { pack: true })
  const manifest = host.json(`${folder}/project.hesk`)
  expect(manifest).toMatchObject({ type: 'project', pack: true, slug: 'good-news-day', schemaVersion: '1.0' })
  expect(manifest).not.toHaveProperty('role')
  expect(host.json(`${folder}/Good News Day!.hesk`)).toEqual({ type: 'hesk-editor-project', version: 1 })
  await expect(createWorkspaceProject('/w', 'Good News Day!')).rejects.toThrow(
    'A project named "Good News Day!" already exists',
  )
})

const thumb = (size: number) => 'x'.repeat(size)
it('lists projects, packs and themes from what is there', async () => {
  await createWorkspaceProject('/w', 'A')
  host.put('/w/Projects/B/files/x.hesk', '')
  host.put('/w/Projects/.hidden/project.hesk', {})
  host.put('/w/Projects/Empty/notes.txt', '')
  host.put('/w/Projects/A/project.hesk', {
    id: 'a',
    files: [
      { filename: 'a.hesk', type: 'design' },
      { filename: 'b.hesk', type: 'document' },
    ],
  })
  host.put('/w/Projects/A/previews/files/small_thumb.webp', thumb(1000))
  for (const name of [1, 2, 3, 4, 5]) host.put(`/w/Projects/A/previews/files/${name}_thumb.webp`, thumb(1001))
  const [a, b, ...more] = await listWorkspaceProjects('/w')
  expect(a).toMatchObject({ name: 'A', id: 'a', designCount: 1, documentCount: 1 })
  expect(a!.designThumbnailPaths.map((path) => path.slice(-12))).toEqual(
    [1, 2, 3, 4].map((name) => `${name}_thumb.webp`),
  )
  expect([b!.name, more]).toEqual(['B', []])

  host.put('/w/Settings/packs.json', { packs: { seen: { hydration: 'previews' }, got: { name: 'Registered' } } })
  for (const name of ['seen', 'got', 'other'])
    host.put(`/w/Downloads/${name}/project.hesk`, { name: `own ${name}`, files: [] })
  host.put('/w/Downloads/got/assets/manifest.json', { assets: { k: {} } })
  host.put('/w/Downloads/got/previews/manifest.json', { formats: { hd: { slides: [{ title: 'a.webp' }] } } })
  host.put('/w/Downloads/got/media/Clip.MP4', '12345')
  const packs = await listDownloadedPacks('/w')
  expect(packs.map((pack) => pack.name)).toEqual(['Registered', 'own other'])
  expect(packs[0]).toMatchObject({ assetCount: 1, designThumbnailPaths: ['/w/Downloads/got/previews/a.webp'] })
  expect((await listDownloadedPackFiles('/w', 'got'))!.files).toEqual([
    { name: 'Clip.MP4', path: '/w/Downloads/got/media/Clip.MP4', size: 5, type: 'mp4' },
  ])
  expect(await listDownloadedPackFiles('/w', '..')).toBeNull()
  expect(await listThemeProjects('/w')).toEqual([])
})

it('moves an open project as one step, with its marker', async () => {
  await createWorkspaceProject('/w', 'Old')
  await createWorkspaceProject('/w', 'Taken')
  await expect(renameProjectFolder('/w', '/w/Projects/Old', 'Taken')).rejects.toThrow('already exists')
  expect(host.json('/w/Projects/Old/project.hesk').name).toBe('Old')

  const steps: string[] = []
  joinProjectPorts({
    async whileReleased(path, work) {
      steps.push(`saved ${path}`)
      const moved = await work()
      steps.push(`opened ${moved} as ${String(host.json(`${moved}/project.hesk`).name)}`)
    },
  })
  expect(await renameProjectFolder('/w', '/w/Projects/Old', 'New')).toBe('/w/Projects/New')
  expect(steps).toEqual(['saved /w/Projects/Old', 'opened /w/Projects/New as New'])
  expect(host.files.has('/w/Projects/New/New.hesk')).toBe(true)
  expect([...host.files.keys()].some((path) => path.includes('/Old'))).toBe(false)
})

it('gives a folder another spelling where the disk ignores case, and keeps a pack in its folder', async () => {
  host = new FakeHostFiles({ ignoreCase: true })
  pageWith(host)
  await createWorkspaceProject('/w', 'easter')
  expect(await renameProjectFolder('/w', '/w/Projects/easter', 'Easter')).toBe('/w/Projects/Easter')
  expect([...host.files.keys()]).toContain('/w/Projects/Easter/Easter.hesk')
  host.put('/w/Downloads/got/project.hesk', { name: 'x', files: [] })
  expect(await renameProjectFolder('/w', '/w/Downloads/got', 'Mine')).toBe('/w/Downloads/got')
  expect((await listDownloadedPacks('/w'))[0]!.name).toBe('Mine')
})

it('finds the folders of cloud clients', async () => {
  pageWith(host, { getPlatform: async () => 'darwin', getDocumentsPath: async () => '/Users/a/Documents' })
  host.put('/Users/a/Library/CloudStorage/GoogleDrive-a@b.c/x', '')
  host.put('/Users/a/Dropbox/x', '')
  expect(await detectCloudStorageFolders()).toEqual({
    googleDrive: '/Users/a/Library/CloudStorage/GoogleDrive-a@b.c',
    dropbox: '/Users/a/Dropbox',
  })
})
