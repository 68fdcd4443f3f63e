import { beforeEach, expect, it, vi } from 'vitest'
import type { Swatch } from '../../../fills/swatchRef.ts'
import { joinExportNaming, type ExportNaming } from '../previews/exportNaming.ts'
import { TroubledBackend } from '../storage/troubledBackend.ts'
import { createNewProjectFolder } from './createNewProjectFolder.ts'
import type { ProjectService } from './ProjectService.ts'
import { ProjectService as Service } from './ProjectService.ts'

let disk: TroubledBackend
let service: ProjectService
const manifest = () => disk.json<Record<string, unknown>>('w/easter/project.hesk')
const swatch = (id: string, kind: Swatch['kind'], value: unknown = {}) => ({ id, kind, name: id, value }) as Swatch
beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  disk = new TroubledBackend()
  service = await createNewProjectFolder(disk, 'w', { name: 'Easter!' })
})

it('creates a second project of one name beside the first, both complete', async () => {
  const second = await createNewProjectFolder(disk, 'w', { name: 'Easter!' })
  expect([service.getProjectPath(), second.getProjectPath()]).toEqual(['w/easter', 'w/easter-2'])
  expect(await manifest()).toMatchObject({
    type: 'project',
    heskVersion: 1,
    files: [],
    slug: 'easter',
    schemaVersion: 5,
  })
  await expect(createNewProjectFolder(disk, 'w', { name: '***' })).resolves.toBeTruthy()
})

it('raises an old manifest once and answers the copy afterwards', async () => {
  await disk.text('old/project.hesk', '{"id":"o","name":"Old"}')
  const old = new Service('old', disk)
  await old.loadProject()
  expect(await disk.json('old/project.hesk')).toMatchObject({ id: 'o', schemaVersion: 5, slug: 'old' })
  disk.unreadable = [/./]
  expect(await old.loadProject()).toMatchObject({ schemaVersion: 5 })
})

it('counts saves, joins fonts and keeps what another service of the folder wrote', async () => {
  const other = new Service('', service.getScopedBackend())
  const copy = (await other.loadProject())!
  await service.addFont({ family: 'Inter', weights: [400] })
  await service.addFont({ family: 'Inter', weights: [700, 400] })
  await other.saveProject({ ...copy, name: 'Renamed' })
  expect(await manifest()).toMatchObject({
    name: 'Renamed',
    version: 4,
    fonts: [{ family: 'Inter', weights: [400, 700] }],
  })
  expect(await service.loadProject()).toMatchObject({ name: 'Renamed' })
  await expect(new Service('none', disk).updateProject({})).rejects.toThrow('Project not found')
})

it('reads its stamps back', async () => {
  const shipped = { slug: 's', submittedAt: 'now' }
  await service.stampShipped(shipped)
  expect(await manifest()).toMatchObject({ settings: { shipped, defaultLanguage: 'en' } })
  await expect(new Service('none', disk).stampSubmissionIdentity('s', {})).rejects.toThrow(
    'project.hesk not readable at "none/project.hesk" (storage: TroubledBackend)',
  )
})

it('drops the swatches of lost media, but none while the media list can not be read', async () => {
  const { swatchId } = await service.assetService.importAsset(new File(['a'], 'a.txt'))
  const color = swatch('c', 'color')
  await service.saveSwatchesForStore({ c: color, lost: swatch('lost', 'media', { assetHash: 'gone' }) })
  const stored = async () => Object.keys((await disk.json('w/easter/settings/swatches.json')).swatches!).sort()
  const all = ['c', 'lost', swatchId].sort()
  expect(await stored()).toEqual(all)

  const path = 'w/easter/settings/assets.json'
  disk.unreadable = [path]
  const later = new Service('w/easter', disk)
  later.assetService.invalidateManifest()
  expect(Object.keys((await later.loadSwatchesForStore()).swatches).sort()).toEqual(all)
  disk.unreadable = []
  expect(Object.keys((await later.loadSwatchesForStore()).swatches).sort()).toEqual(['c', swatchId].sort())
  expect(await stored()).toEqual(['c', swatchId].sort())

  disk.unreadable = ['w/easter/settings/swatches.json']
  const blind = new Service('w/easter', disk)
  await blind.loadSwatchesForStore()
  await expect(blind.saveSwatchesForStore({})).rejects.toThrow("can't be read")
  disk.unreadable = []
  await blind.saveSwatchesForStore({ n: swatch('n', 'color') })
  expect(await stored()).toEqual(['c', 'n', swatchId].sort())
})

it('deletes only exports of formats that are gone', async () => {
  joinExportNaming({ isExportName: (name) => /^Easter_Grace_\w\w01(_thumb)?\.\w+$/.test(name) } as ExportNaming)
  await service.updateSettings({ availableFormats: [{ id: 'hd', label: '', width: 1, height: 1 }] })
  const kept = [
    'previews/hd/a.webp',
    'previews/files/a_thumb.webp',
    'previews/.cache/a',
    'exports/hd-1x1/x.png',
    'exports/mine/plan.pdf',
    'exports/_live/a.png',
    'exports/old/Easter_Grace_SQ01_retouched.jpg',
  ]
  const gone = ['previews/en/Easter_Grace_HD01_thumb.webp', 'exports/old-format/hd/Easter_Grace_SQ01.jpg']
  for (const path of [...kept, ...gone]) await disk.text(`w/easter/${path}`, 'x')
  expect(await service.cleanupStaleFolders()).toEqual(['w/easter/previews/en', 'w/easter/exports/old-format'])
  const left = disk.getAllPaths().filter((path) => /(previews|exports)\//.test(path))
  expect(left.sort()).toEqual(kept.map((path) => `w/easter/${path}`).sort())
})
