import { vi } from 'vitest'
import type { LibraryWatchEvent, SharedProject, SharedProjectsState } from '../../../../bridge/areas/files.ts'
import { FakeHostFiles } from '../storage/fakeHostFiles.ts'
import { createLibraryFsAdapters } from './libraryReady.ts'
import { LibraryService } from './LibraryService.ts'

type Listener<T> = (value: T) => void

/** For tests: a workspace at /w whose watchers and shared projects the test plays itself. */
export function createLibraryFixture() {
  const disk = new FakeHostFiles()
  const watched = new Set<string>()
  const watchListeners = new Set<Listener<LibraryWatchEvent>>()
  const sharedListeners = new Set<Listener<SharedProjectsState>>()
  const shared: SharedProjectsState = { projects: [], registryLost: false, availability: {} }
  const reachable = new Map<string, boolean>()
  const listen =
    <T>(listeners: Set<Listener<T>>) =>
    (listener: Listener<T>) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    }
  const share = (path: string, more: Partial<SharedProject> = {}) => {
    const project = { id: `shared ${path}`, path, label: path.slice(1), addedAt: 0, lastSeenAt: 0, ...more }
    shared.projects = [...shared.projects, project]
    return project
  }
  const register = vi.fn(async (path: string, parentFolder?: string) => {
    const project = share(path, { parentFolder })
    shared.availability[project.id] = true
    return { ok: true as const, project, state: structuredClone(shared) }
  })
  vi.stubGlobal('desktopAPI', {
    getDocumentsPath: async () => '/nowhere',
    isDesktopHost: true,
    fs: disk.fs,
    libraryWatcher: {
      start: async ({ rootId }: { rootId: string }) => void watched.add(rootId),
      stop: async ({ rootId }: { rootId: string }) => void watched.delete(rootId),
      onEvent: listen(watchListeners),
    },
    sharedProjects: {
      list: async () => structuredClone(shared),
      refresh: async () => {
        for (const { id, path } of shared.projects) shared.availability[id] = reachable.get(path) ?? true
        return structuredClone(shared)
      },
      register,
      onAvailability: listen(sharedListeners),
    },
  })
  const start = async (service = new LibraryService()) => {
    await service.initialize({ workspaceRoot: '/w', ...createLibraryFsAdapters(disk.fs as never) })
    return service
  }
  return {
    disk,
    watched,
    shared,
    reachable,
    share,
    register,
    start,
    putProject(folder: string, id: string, files: Record<string, object> = {}) {
      disk.put(`${folder}/project.hesk`, { type: 'project', id, name: id })
      for (const [name, file] of Object.entries(files)) disk.put(`${folder}/files/${name}.hesk`, file)
    },
    emit(kind: LibraryWatchEvent['kind'], path: string, rootId = '') {
      for (const listener of watchListeners) listener({ rootId, kind, path })
    },
    pushShared() {
      for (const listener of sharedListeners) listener(structuredClone(shared))
    },
  }
}
export const presentation = (id: string, more: object = {}) => ({ id, name: id, type: 'presentation', ...more })
