import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { _resetCache, setConfigPath } from '../../services/app/config.ts'
import { initLibraryFolder } from '../../services/projectFolder/project/libraryFolderService.ts'
import type { HeskFile } from '../../model/records.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { createPresentationFromMedia } from './createPresentationFromMedia.ts'

let host: FakeHostFiles
beforeEach(async () => {
  host = new FakeHostFiles()
  const fs = { ...host.fs, readDroppedFile: host.fs.readFile }
  const locateLooseHeskAssets = async () => ({ byName: {}, byHash: {} })
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs, locateLooseHeskAssets })
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} })
  vi.stubGlobal('Image', undefined)
  _resetCache()
  setConfigPath('/w')
  host.put('/w/app-config.json', { libraryPath: '/w' })
  await initLibraryFolder('/w')
})
afterEach(() => vi.unstubAllGlobals())

const picture = (name: string) => ({
  kind: 'image' as const,
  src: `data:image/png;base64,${btoa(name)}`,
  name,
})

it('makes a slide of each picture in the library, which keeps the pictures', async () => {
  const made = await createPresentationFromMedia({ medias: [picture('Sunrise'), picture('Hills')], name: ' ' })
  const file = host.json<HeskFile>('/w/Library/files/New Presentation.hesk')
  expect(file).toMatchObject({ id: made!.fileId, type: 'presentation', name: 'New Presentation' })
  expect(file.slides.map(({ name }) => name)).toEqual(['Sunrise', 'Hills'])
  const stored = Array.from(host.files.keys()).filter((path) => path.startsWith('/w/Library/assets/'))
  expect(stored).toHaveLength(2)
  for (const path of stored) expect(JSON.stringify(file.slides)).toContain(`../assets/${path.split('/').at(-1)}`)
})

it('takes the name of a single picture, and refuses a project that is gone', async () => {
  expect(await createPresentationFromMedia({ medias: [], name: 'A' })).toBeNull()
  await createPresentationFromMedia({ medias: [picture('Sunrise')], name: '' })
  expect(host.json('/w/Library/files/Sunrise.hesk').name).toBe('Sunrise')
  const saveLocation = { kind: 'project' as const, projectId: 'gone' }
  await expect(createPresentationFromMedia({ medias: [picture('A')], name: 'A', saveLocation })).rejects.toThrow(
    'Could not find the selected project',
  )
})
