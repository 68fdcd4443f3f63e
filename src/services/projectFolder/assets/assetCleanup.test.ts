import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Swatch } from '../../../fills/swatchRef.ts'
import { getLibraryService } from '../library/LibraryService.ts'
import { changeSwatches } from '../project/swatchesFile.ts'
import { DesktopStorageBackend } from '../storage/desktopStorageBackend.ts'
import { FakeHostFiles } from '../storage/fakeHostFiles.ts'
import { deleteScannedAssets, scanUnusedAssets } from './assetCleanup.ts'
import { AssetService } from './AssetService.ts'

const projects = '/d/Hesk Editor/Projects'
const own = `${projects}/Easter`
let disk: FakeHostFiles
let assets: AssetService
const bring = async (name: string) => (await assets.importAsset(new File([name], name, { type: 'text/plain' }))).hash
function putProject(folder: string, id: string, content: unknown) {
  disk.put(`${folder}/project.hesk`, {
    type: 'project',
    id,
    name: id,
    files: [{ filename: 'a.hesk', type: 'presentation' }],
  })
  disk.put(`${folder}/files/a.hesk`, { id: `${id}-file`, name: 'a', type: 'presentation', slides: [{ content }] })
}
beforeEach(() => {
  disk = new FakeHostFiles()
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: disk.fs, getDocumentsPath: async () => '/d' })
  assets = new AssetService(own, new DesktopStorageBackend(''))
})
afterEach(async () => {
  await getLibraryService().shutdown()
  vi.unstubAllGlobals()
})

it('offers only what nothing in the workspace shows, and deletes only what is still so', async () => {
  const names = ['shown', 'pinned', 'swatched', 'lent.png', 'pasted elsewhere.png', 'loose', 'wanted later']
  const [shown, pinned, swatched, , , loose, later] = await Promise.all(names.map(bring))
  await assets.registerVideoRendition(shown!, new TextEncoder().encode('kept'))
  await assets.registerVideoRendition(loose!, new TextEncoder().encode('goes'))
  const swatch = (id: string, assetHash?: string) =>
    ({ id, kind: 'media', value: { assetHash }, pinned: id === 'logo' }) as Swatch
  const swatches = { logo: swatch('logo', pinned), photo1: swatch('photo1', swatched), idle: swatch('idle', loose) }
  await changeSwatches(new DesktopStorageBackend(own), () => ({ swatches }))
  putProject(own, 'easter-id', [shown, { swatchId: 'photo1' }])
  putProject(`${projects}/Advent`, 'advent-id', { library: { projectId: 'easter-id', relPath: 'assets/lent.png' } })
  const src = 'hesk-asset://local/d/Hesk%20Editor/Projects/Easter/assets/pasted%20elsewhere.png'
  putProject(`${projects}/Lent`, 'lent-id', { src })

  const { unused, scannedFiles, totalBytes } = await scanUnusedAssets(assets)
  expect(unused.map(({ originalName }) => originalName).toSorted()).toEqual(['loose', 'wanted later'])
  expect([scannedFiles, totalBytes]).toEqual([1, 'loose goes wanted later'.length - 2])
  putProject(own, 'easter-id', [shown, { swatchId: 'photo1' }, later])
  await bring('just imported')
  expect(await deleteScannedAssets(assets, unused)).toEqual({ deletedCount: 1, freedBytes: 9 })
  const left = (await assets.getAllAssets()).map(({ originalName }) => originalName)
  expect(left.toSorted()).toEqual(
    [...names.filter((name) => name !== 'loose'), 'shown (H.264)', 'just imported'].toSorted(),
  )
})

it.each([
  ['project.hesk not found', () => disk.files.delete(`${own}/project.hesk`)],
  ['files/a.hesk is listed but missing on disk', () => disk.files.delete(`${own}/files/a.hesk`)],
  ["files/a.hesk can't be read", () => disk.put(`${own}/files/a.hesk`, '')],
  ['zero asset references across 1 file(s)', () => putProject(own, 'easter-id', 'nothing')],
])('refuses to guess: %s', async (sentence, damage) => {
  putProject(own, 'easter-id', await bring('shown'))
  damage()
  await expect(scanUnusedAssets(assets)).rejects.toThrow(sentence)
})
