import { afterEach, expect, it, vi } from 'vitest'
import type { AssetManifest } from '../assets/assetRecords.ts'
import { DesktopStorageBackend } from '../storage/desktopStorageBackend.ts'
import { FakeHostFiles } from '../storage/fakeHostFiles.ts'
import { createNewProjectFolder } from './createNewProjectFolder.ts'
import { ProjectFileService } from './ProjectFileService.ts'
import { ProjectService } from './ProjectService.ts'

afterEach(() => vi.unstubAllGlobals())

function seededRandom(seed: number) {
  let state = seed
  return (below: number) => {
    state = (state * 1103515245 + 12345) % 2147483648
    return Math.floor((state / 2147483648) * below)
  }
}

it('finds all that was reported as saved, and no half file, after the power failed at any moment', async () => {
  for (const name of ['log', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  const host = new FakeHostFiles()
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: host.fs })
  const random = seededRandom(7)
  const folder = (await createNewProjectFolder(new DesktopStorageBackend(''), '/w', { name: 'Show' })).getProjectPath()
  let slides = 1
  const saved = { slides: 0, fonts: 0, media: new Set<string>() }

  for (let round = 0; round < 300; round++) {
    const place = new DesktopStorageBackend(folder)
    const [files, project] = [new ProjectFileService(), new ProjectService('', place)]
    project.clearCache()
    await files.openProject('.', place)
    host.changesLeft = random(25)
    try {
      const content = { id: 'f', slides: Array.from({ length: ++slides }, (_, id) => ({ id })) }
      await files.writeFile('a.hesk', content)
      saved.slides = slides
      await project.addFont({ family: `font ${round}`, weights: [400] })
      saved.fonts++
      saved.media.add((await project.assetService.importAsset(new File([`${round}`], 'clip.txt'))).hash)
    } catch {
      // The power failed.
    }
    files.closeProject()
    host.changesLeft = Infinity

    const [manifest, assets] = [
      host.json(`${folder}/project.hesk`),
      host.json<AssetManifest>(`${folder}/settings/assets.json`),
    ]
    expect((manifest.fonts as []).length).toBeGreaterThanOrEqual(saved.fonts)
    if (saved.slides) {
      expect(host.json<{ slides: [] }>(`${folder}/files/a.hesk`).slides.length).toBeGreaterThanOrEqual(saved.slides)
    }
    for (const hash of saved.media)
      expect(host.files.has(`${folder}/assets/${assets.assets[hash]?.storedName}`)).toBe(true)
  }
  expect(saved.media.size).toBeGreaterThan(20)
  expect(saved.media.size).toBeLessThan(280)
})
