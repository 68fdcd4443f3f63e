import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Swatch } from '../../../fills/swatchRef.ts'
import { changeSwatches } from '../project/swatchesFile.ts'
import { scopeStorageBackend } from '../storage/scopeBackend.ts'
import { TroubledBackend } from '../storage/troubledBackend.ts'
import { AssetService } from './AssetService.ts'
import type { AssetManifest } from './assetRecords.ts'

let disk: TroubledBackend
let service: AssetService
const picture = (name: string, content = name) => new File([content], name, { type: 'text/plain' })
const stored = () => disk.json<AssetManifest>('p/settings/assets.json')
beforeEach(() => {
  disk = new TroubledBackend({ ignoreCase: true })
  service = new AssetService('p/', disk)
})
afterEach(() => vi.unstubAllGlobals())

it('keeps equal bytes once, with one swatch, also when several services import at the same time', async () => {
  const others = [service, new AssetService('p', disk), new AssetService('', scopeStorageBackend(disk, 'p'))]
  const results = await Promise.all([
    ...others.map((one) => one.importAsset(picture('a.txt'))),
    service.importAsset(picture('b.txt')),
  ])
  expect(results.filter((result) => result.isDuplicate)).toHaveLength(2)
  expect(new Set(results.map((result) => result.swatchId)).size).toBe(2)
  expect(Object.keys((await stored()).assets)).toHaveLength(2)
  expect(Object.keys((await disk.json('p/settings/swatches.json')).swatches!)).toHaveLength(2)
})

it('brings back the file of a medium that was lost when it is imported again', async () => {
  const { hash } = await service.importAsset(picture('a.txt'))
  await disk.deleteFile('p/assets/a.txt')
  expect(await service.importAsset(picture('copy.txt', 'a.txt'))).toMatchObject({ hash, isDuplicate: true })
  expect(await (await service.getAssetBlob(hash))!.text()).toBe('a.txt')
})

it('leaves no file behind that it could not list', async () => {
  disk.failingWrites = ['p/settings/assets.json']
  await expect(service.importAsset(picture('film.txt'))).rejects.toThrow('write refused')
  expect(disk.getAllPaths()).toEqual([])
  disk.failingWrites = []
  const { hash } = await service.importAsset(picture('film.txt'))
  expect((await service.getAssetEntry(hash))!.storedName).toBe('film.txt')
})

it('never writes over a file of another content, whoever put it there and however it is spelled', async () => {
  await disk.text('p/assets/Lost.txt', 'nobody lists me')
  const names: string[] = []
  for (const [name, content] of [
    ['Photo.TXT', '1'],
    ['photo.txt', '2'],
    ['lost.txt', '3'],
    ['../../evil.txt', '4'],
  ] as const) {
    const { hash } = await service.importAsset(picture(name, content))
    names.push((await service.getAssetEntry(hash))!.storedName.replace(hash, 'KEY'))
    expect(await (await service.getAssetBlob(hash))!.text()).toBe(content)
  }
  expect(names).toEqual(['Photo.TXT', 'KEY.txt', 'KEY.txt', 'evil.txt'])
  expect(new TextDecoder().decode((await disk.readFile('p/assets/Lost.txt'))!)).toBe('nobody lists me')
})

it('loses no entry while the list can not be read, and adds the new ones when it can', async () => {
  const first = await service.importAsset(picture('a.txt'))
  const fresh = new AssetService('p', disk)
  disk.unreadable = ['p/settings/assets.json', 'p/settings/swatches.json']
  const second = await fresh.importAsset(picture('b.txt'))
  expect(await fresh.getAssetEntry(second.hash)).not.toBeNull()
  expect(Object.keys((await stored()).assets)).toEqual([first.hash])
  disk.unreadable = []
  await fresh.loadManifest()
  expect(Object.keys((await stored()).assets).sort()).toEqual([first.hash, second.hash].sort())
  expect(Object.keys((await disk.json('p/settings/swatches.json')).swatches!)).toHaveLength(1)
})

it('reads its list once for many questions, and keeps none that a change has outrun', async () => {
  const { hash } = await service.importAsset(picture('a.txt'))
  const fresh = new AssetService('p', disk)
  const readFile = disk.readFile.bind(disk)
  let reads = 0
  let goOn = () => {}
  const isSlow = new Promise<void>((resolve) => (goOn = resolve))
  vi.spyOn(disk, 'readFile').mockImplementation(async (path) => {
    const found = await readFile(path)
    if (path.endsWith('settings/assets.json') && reads++ === 0) await isSlow
    return found
  })
  const asked = Array.from({ length: 50 }, () => fresh.getAssetEntry(hash))
  const added = await fresh.importAsset(picture('b.txt'))
  goOn()
  expect((await Promise.all(asked)).every((entry) => entry?.hash === hash)).toBe(true)
  expect(await fresh.getAssetEntry(added.hash)).toMatchObject({ originalName: 'b.txt' })
  expect(reads).toBeLessThan(10)
})

it('takes up the list of the older layout in place of an empty one', async () => {
  const entry = { hash: 'k', originalName: 'k.txt', storedName: 'k.txt', mimeType: 'text/plain', fileSize: 1 }
  await disk.text('p/assets/manifest.json', JSON.stringify({ assets: { k: entry } }))
  await service.importAsset(picture('a.txt'))
  expect(Object.keys((await stored()).assets)).toContain('k')
})

it('deletes only what no file, swatch or medium in use still needs', async () => {
  const imported = await Promise.all(
    ['used', 'loose', 'clip', 'swatch'].map((name) => service.importAsset(picture(name))),
  )
  const [used, loose, clip, inSwatch] = imported.map((result) => result.hash) as [string, string, string, string]
  const phone = await service.registerPhoneVideoRendition(clip, new TextEncoder().encode('small'))
  await disk.text('p/project.hesk', '{}')
  await disk.text('p/files/a.hesk', JSON.stringify({ slides: [{ assetHash: used, fill: `sw_${clip.slice(0, 10)}` }] }))
  const component = { id: 'c', kind: 'component', value: { src: '../assets/swatch' } } as unknown as Swatch
  await changeSwatches(scopeStorageBackend(disk, 'p'), (file) => ({ swatches: { ...file.swatches, c: component } }))

  disk.unreadable = ['p/files/a.hesk']
  await expect(service.deleteUnusedAssets()).rejects.toThrow("can't be read")
  disk.unreadable = []
  expect(await service.deleteUnusedAssets()).toBe(1)
  expect(await service.getAssetEntry(loose)).toBeNull()
  expect(Object.keys((await stored()).assets).sort()).toEqual([used, clip, inSwatch, phone].sort())
})

it('refuses to delete a medium in use unless forced', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { hash } = await service.importAsset(picture('a.txt'))
  await service.updateUsageCount(hash, 2)
  expect([await service.deleteAsset(hash), await service.deleteAsset(hash, true)]).toEqual([false, true])
  expect(await disk.fileExists('p/assets/a.txt')).toBe(false)
})

it.each([
  ['data:text/plain,a%20b', 'asset.txt', 'a b'],
  ['data:;base64,aGk=', 'asset.bin', 'hi'],
  ['data:image/png;charset=x;base64,aGk=', 'asset.png', 'hi'],
])('imports %s as %s', async (url, name, content) => {
  const result = await service.importFromDataUrl(url)
  expect(result.originalName).toBe(name)
  expect(await (await service.getAssetBlob(result.hash))!.text()).toBe(content)
})

it('finds a blob by its source, and none outside the folder', async () => {
  await service.importAsset(picture('a b.txt'))
  expect(await (await service.getAssetBlobBySrc('../assets/a%20b.txt'))?.text()).toBe('a b.txt')
  expect(await service.getAssetBlobBySrc('../assets/../settings/assets.json')).toBeNull()
})

it('takes a file from its place without reading it into the page', async () => {
  const copyFile = vi.fn(async () => {})
  const hex = `${(await service.importAsset(picture('v.mp4'))).hash}${'0'.repeat(48)}`
  vi.stubGlobal('desktopAPI', { fs: { copyFile, sha256File: async () => ({ hex, size: 5 }) } })
  const onDisk = Object.assign(disk, { getAbsolutePath: (path: string) => `/w/${path}` })
  const place = new AssetService('p', onDisk)
  expect(await place.importFileFromPath('/x/v.mp4', { name: 'v.mp4', type: 'video/mp4' })).toMatchObject({
    isDuplicate: true,
  })
  vi.stubGlobal('desktopAPI', { fs: { copyFile, sha256File: async () => ({ hex: 'a'.repeat(64), size: 5 }) } })
  const result = await place.importFileFromPath('/x/w.mp4', { name: 'w.mp4', type: 'video/mp4' })
  expect(result).toMatchObject({ hash: 'a'.repeat(16), fileSize: 5 })
  expect(copyFile.mock.calls).toEqual([['/x/w.mp4', '/w/p/assets/w.mp4']])
})
