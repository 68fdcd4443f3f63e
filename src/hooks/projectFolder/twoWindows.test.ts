import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { DesktopStorageBackend } from '../../services/projectFolder/storage/desktopStorageBackend.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { createWebProjectApi } from '../../services/projectFolder/storage/webProjectApi.ts'

/** The locks that the browser shares among a program's windows. */
class SharedLocks {
  private readonly tails = new Map<string, Promise<unknown>>()
  request(name: string, { signal }: { signal: AbortSignal }, work: () => Promise<void>): Promise<void> {
    const before = this.tails.get(name) ?? Promise.resolve()
    const aborted = new Promise<never>((_, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason as Error))
    })
    const turn = Promise.race([before, aborted]).then(work)
    this.tails.set(name, Promise.allSettled([before, turn]))
    return turn
  }
}

async function openWindow() {
  vi.resetModules()
  const { projectFolderOperations } = await import('./useProjectFolderV2.tsx')
  const { folderState } = await import('./folderState.ts')
  const { claimTiming } = await import('../../services/projectFolder/project/projectClaim.ts')
  const { renameProjectFolder } = await import('../../services/projectFolder/project/renameProjectFolder.ts')
  claimTiming.waitMs = 50
  return { ...projectFolderOperations, renameProjectFolder, state: () => folderState.getState() }
}

beforeEach(() => {
  for (const name of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  const host = new FakeHostFiles()
  const api = { isDesktopHost: true, getDocumentsPath: async () => '/documents', fs: host.fs }
  vi.stubGlobal('navigator', { locks: new SharedLocks() })
  vi.stubGlobal('desktopAPI', api)
  const { backend: _place, ...areas } = createWebProjectApi(new DesktopStorageBackend('/'))
  vi.stubGlobal('desktopAPI', { ...api, ...areas })
  for (const name of ['Sunday', 'Monday'])
    host.put(`/w/Projects/${name}/project.hesk`, { type: 'project', id: name, name, files: [], settings: {} })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('neither opens nor renames a project that another window works on', async () => {
  const [first, second] = [await openWindow(), await openWindow()]
  expect(await first.openProjectByDesktopPath('/w/Projects/Sunday')).not.toBeNull()
  expect(await second.openProjectByDesktopPath('/w/Projects/Monday')).not.toBeNull()
  expect(await second.openProjectByDesktopPath('/w/Projects/Sunday')).toBeNull()
  expect(second.state().error).toBe('"Sunday" is open in another window. Close it there first.')
  // The one that it had stays open.
  expect(second.state().project?.name).toBe('Monday')
  await expect(second.renameProjectFolder('/w', '/w/Projects/Sunday', 'Easter')).rejects.toThrow('another window')
  expect(await first.openProjectByDesktopPath('/w/Projects/Sunday')).not.toBeNull()
  await first.closeProject()
  expect(await second.openProjectByDesktopPath('/w/Projects/Sunday')).not.toBeNull()
})
