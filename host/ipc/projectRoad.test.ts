import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { _resetCache, setConfigPath } from '../../src/services/app/config.ts'
import { getAssetServiceForProjectPath } from '../../src/services/projectFolder/assets/assetServices.ts'
import {
  createWorkspaceProject,
  initLibraryFolder,
} from '../../src/services/projectFolder/project/libraryFolderService.ts'
import { ProjectFileService } from '../../src/services/projectFolder/project/ProjectFileService.ts'
import { ProjectService } from '../../src/services/projectFolder/project/ProjectService.ts'
import { renameProjectFolder } from '../../src/services/projectFolder/project/renameProjectFolder.ts'
import { listWorkspaceProjects } from '../../src/services/projectFolder/project/workspaceListings.ts'
import { DesktopStorageBackend } from '../../src/services/projectFolder/storage/desktopStorageBackend.ts'
import { startInTestFolder } from '../files/testFolders.ts'
import { registerAssetHandlers } from './assetHandlers.ts'
import { registerFsHandlers } from './fsHandlers.ts'
import { registerProjectHandlers } from './projectHandlers.ts'

let host: ReturnType<typeof startInTestFolder>
beforeEach(() => {
  host = startInTestFolder()
  registerFsHandlers(host)
  registerProjectHandlers(host)
  registerAssetHandlers(host)
  vi.stubGlobal('desktopAPI', { ...host.page, isDesktopHost: true })
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} })
  _resetCache()
})
afterEach(async () => {
  vi.unstubAllGlobals()
  await host.end()
})

it('makes a workspace, a project, its files and media on a real disk, and finds all after a move', async () => {
  const root = host.at('home/Documents/Hesk Editor')
  setConfigPath(root)
  await initLibraryFolder(root)
  const folder = await createWorkspaceProject(root, 'Easter')
  const files = new ProjectFileService()
  await files.openProject(folder)
  await files.writeFile('Sermon.hesk', { id: 'f', type: 'presentation', slides: [{ id: 's' }] })
  files.addFileToManifest('Sermon.hesk', 'presentation', undefined, 'f')
  await files.saveManifest()
  const project = new ProjectService('', new DesktopStorageBackend(folder))
  await project.addFont({ family: 'Inter', weights: [400] })

  const clip = host.at('downloads/Clip.mp4')
  writeFileSync(clip, 'frames')
  const byPath = await project.assetService.importFileFromPath(clip, { name: 'Clip.mp4', type: 'text/plain' })
  const asBytes = await project.assetService.importAsset(new File(['frames'], 'clip.MP4'))
  expect([byPath!.hash, asBytes.isDuplicate]).toEqual([asBytes.hash, true])
  expect(await files.importAssetBuffer('Clip.mp4', new TextEncoder().encode('other'))).toBe('../assets/Clip (2).mp4')
  files.closeProject()

  const moved = await renameProjectFolder(root, folder, 'Easter 2027')
  expect([existsSync(folder), existsSync(`${moved}/Easter 2027.hesk`)]).toEqual([false, true])
  const manifest = await files.openProject(moved)
  expect(manifest).toMatchObject({ name: 'Easter 2027', fonts: [{ family: 'Inter' }], files: [{ id: 'f' }] })
  expect(await files.readFile('Sermon.hesk')).toMatchObject({ slides: [{ id: 's' }] })
  const path = await getAssetServiceForProjectPath(moved)!.getAssetFilePath(byPath!.hash)
  expect(readFileSync(path!, 'utf8')).toBe('frames')
  expect(await listWorkspaceProjects(root)).toMatchObject([{ name: 'Easter 2027', id: manifest!.id, assetCount: 1 }])
  expect(readdirSync(moved).filter((name) => name.includes('.tmp-'))).toEqual([])
})
