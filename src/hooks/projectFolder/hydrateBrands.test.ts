import { afterEach, expect, it, vi } from 'vitest'
import { forgetBrandSubscriptions } from '../../services/brands/brandSubscriptions.ts'
import { DesktopStorageBackend } from '../../services/projectFolder/storage/desktopStorageBackend.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { createWebProjectApi } from '../../services/projectFolder/storage/webProjectApi.ts'
import { buildResolverContext } from '../editorStore/resolverContext.ts'
import { forgetEverything, getState } from '../saving/savingFixture.ts'
import { projectFolderOperations as folder } from './useProjectFolderV2.tsx'

afterEach(async () => {
  await folder.closeProject()
  forgetEverything()
  forgetBrandSubscriptions()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('brings the brands of the workspace in with a project, and takes them away with it', async () => {
  for (const name of ['log', 'info', 'warn'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  const host = new FakeHostFiles()
  const api = { isDesktopHost: true, fs: host.fs, getDocumentsPath: async () => '/documents' }
  vi.stubGlobal('desktopAPI', api)
  const { backend: _place, ...areas } = createWebProjectApi(new DesktopStorageBackend('/'))
  vi.stubGlobal('desktopAPI', { ...api, ...areas })
  host.put('/w/Sunday/project.hesk', { type: 'project', id: 'p', name: 'Sunday', files: [], settings: {} })
  host.put('/w/Grace/project.hesk', { type: 'project', id: 'b', files: [], brandMeta: { version: '2.0.0' } })
  const red = { id: 'red', kind: 'color', name: 'Red', value: '#ff0000', pinned: true }
  host.put('/w/Grace/settings/swatches.json', { swatches: { red } })
  const workspace = '/documents/Hesk Editor'
  host.put(`${workspace}/Projects/Renamed/project.hesk`, { type: 'project', id: 'r', files: [], brandMeta: {} })
  const list = `${workspace}/Settings/brands.json`
  const brandAt = (brandId: string, brandPath: string) => ({ brandId, brandPath, addedAt: 1 })
  host.put(list, {
    brands: [brandAt('b', '/w/Grace'), brandAt('gone', '/w/Gone'), brandAt('r', `${workspace}/Projects/Hope`)],
  })

  await folder.openProjectByDesktopPath('/w/Sunday')
  await vi.waitFor(() => expect(getState().brandSnapshots.map((one) => one.isOffline)).toEqual([false, true, false]))
  expect(getState().brandSnapshots[2]!.brandPath).toBe(`${workspace}/Projects/Renamed`)
  expect(buildResolverContext(getState()).brandSwatches).toEqual({ b: { red }, gone: {}, r: {} })
  await vi.waitFor(() =>
    expect(host.json(list)).toMatchObject({
      brands: [{ lastSeenVersion: '2.0.0' }, { brandId: 'gone' }, { brandId: 'r' }],
    }),
  )
  // Its drive went away: the colours stay.
  getState().hydrate(getState().brandSnapshots.map((one) => ({ ...one, isOffline: true, swatches: {} })))
  expect(getState().brandSwatches().b).toEqual({ red })
  await folder.closeProject()
  expect(getState().brandSnapshots).toEqual([])
})
