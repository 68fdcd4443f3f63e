import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { Refusal, startMakerService, type Call } from '../../../tests/services/makerService.ts'
import { makerSettings } from '../../services/app/makerServices.ts'
import { toastService } from '../../services/app/toastService.ts'
import { notifyWorkspaceRootChanged } from '../../services/app/workspaceRoot.ts'
import { catalogFavourites, toggleFavourite } from '../../services/packs/favourites.ts'
import { packProjectId } from '../../services/packs/packFolder.ts'
import { hasPackUpdate } from '../../services/packs/packRegistry.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { findCatalogPack, loadCatalog, refreshInstalledPacks } from './catalog.ts'
import { ensurePackItems, hydratePack, installPackFromDeepLink, removePack } from './packHydration.ts'
import { downloadPackUpdateCopy, runPackUpdate } from './packUpdates.ts'

const { getState } = useEditorStore
const [root, remote] = ['/d/Hesk Editor', '/vty-content/easter']
const folder = `${root}/Downloads/easter`
const picture = Buffer.from('picture')
const catalog = (updatedAt: string) => [{ slug: 'easter', name: 'Easter', updatedAt }]

async function publishedPack() {
  const service = await startMakerService({
    '/wp-json/vty/v1/catalog': catalog('2026-01-01'),
    [`${remote}/project.hesk`]: {
      type: 'project',
      id: 'abc',
      name: 'Easter',
      cover: 'abc/1',
      files: [{ filename: 'abc 1.hesk', type: 'presentation', order: 0 }],
    },
    [`${remote}/files/abc 1.hesk`]: { slides: ['first'] },
    [`${remote}/assets/manifest.json`]: { assets: { a: { hash: 'a', storedName: 'a.png', fileSize: picture.length } } },
    [`${remote}/assets/a.png`]: picture,
    [`${remote}/previews/manifest.json`]: {
      formats: { hd: { slides: [{ title: 'hd/1.webp', hero: '../../../evil.webp' }] } },
    },
    [`${remote}/previews/hd/1.webp`]: picture,
    [`${remote}/exports/hd/a #1.jpg`]: picture,
    '/evil.webp': picture,
  })
  const urls = [
    `${service.address}${remote}/exports/hd/a%20%231.jpg`,
    `https://elsewhere.example${remote}/exports/2.jpg`,
  ]
  service.answers[`${remote}/downloads.json`] = {
    downloads: { hd: urls.map((url) => ({ url, size: picture.length })) },
  }
  Object.assign(makerSettings, service.settings)
  const disk = new FakeHostFiles()
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: disk.fs, getDocumentsPath: async () => '/d' })
  useEditorStore.setState({ catalogPacks: [], catalogFetchedAt: null, installedPacks: {}, activeTasks: {} })
  const toasts: string[] = []
  onTestFinished(toastService.subscribe(({ message }) => toasts.push(message)))
  const copied = (below = folder) =>
    [...disk.files.keys()]
      .filter((path) => path.startsWith(`${below}/`) && !path.includes('/.'))
      .map((path) => path.slice(below.length + 1))
      .sort()
  const registered = () => disk.json<{ packs: Record<string, object> }>(`${root}/Settings/packs.json`).packs['easter']
  return { service, disk, toasts, copied, registered }
}
afterEach(() => void vi.unstubAllGlobals())

const wholePack = [
  'assets/a.png',
  'downloads.json',
  'exports/hd/a #1.jpg',
  'files/abc 1.hesk',
  'previews/hd/1.webp',
  'previews/manifest.json',
  'project.hesk',
  'settings/assets.json',
]

it('installs a whole pack as a project of its own, nothing outside its folder, and nothing twice', async () => {
  const { service, disk, toasts, copied, registered } = await publishedPack()
  await installPackFromDeepLink('easter')
  await installPackFromDeepLink('../Projects')
  expect(toasts).toEqual(['Pack saved to your Library.', '"../Projects" is not the name of a pack.'])
  expect(copied()).toEqual(wholePack)
  expect([...disk.files.keys()].join()).not.toContain('evil')
  const id = packProjectId('easter')
  expect(disk.json(`${folder}/project.hesk`)).toMatchObject({
    id,
    sourceProjectId: 'abc',
    cover: `${id}/1`,
    files: [{ filename: 'abc 1.hesk' }],
    packOrigin: { packSlug: 'easter', originVersion: '2026-01-01' },
  })
  await hydratePack('easter', 'full')
  await hydratePack('easter', 'previews')
  expect(service.callsTo(`${remote}/assets/a.png`)).toHaveLength(1)
  expect(registered()).toMatchObject({ name: 'Easter', hydration: 'full', versions: { local: '2026-01-01' } })

  await removePack('easter')
  expect([copied(), registered(), getState().installedPacks]).toEqual([[], undefined, {}])
})

it("updates a pack in place and keeps the person's own files, media and name", async () => {
  const { service, disk, toasts, registered } = await publishedPack()
  await installPackFromDeepLink('easter')
  disk.put(`${folder}/files/Mine.hesk`, { type: 'design' })
  disk.put(`${folder}/settings/assets.json`, { assets: { mine: { hash: 'mine' } } })
  disk.put(`${folder}/project.hesk`, {
    ...disk.json<object>(`${folder}/project.hesk`),
    name: 'Ours',
    packNameOverride: true,
  })
  service.answers['/wp-json/vty/v1/catalog'] = catalog('2026-02-01')
  service.answers[`${remote}/files/abc 1.hesk`] = { slides: ['second'] }
  const isOutdated = () => hasPackUpdate(getState().installedPacks['easter']!, findCatalogPack('easter')!)
  await loadCatalog({ force: true })
  expect(isOutdated()).toBe(true)

  await runPackUpdate('easter')
  expect([toasts.at(-1), isOutdated()]).toEqual(['"Ours" updated.', false])
  expect(disk.json(`${folder}/files/abc 1.hesk`)).toEqual({ slides: ['second'] })
  expect(Object.keys(disk.json<{ assets: object }>(`${folder}/settings/assets.json`).assets)).toEqual(['mine', 'a'])
  expect(disk.json(`${folder}/project.hesk`)).toMatchObject({
    files: [{ filename: 'abc 1.hesk' }, { filename: 'Mine.hesk', origin: 'user', order: 1 }],
    packOrigin: { originVersion: '2026-02-01' },
  })

  service.answers['/wp-json/vty/v1/catalog'] = []
  await runPackUpdate('easter')
  expect(toasts.at(-1)).toBe('Pack "easter" is no longer available on Vantry.')
  expect(registered()).toMatchObject({ versions: { local: '2026-02-01' } })
})

it('puts an updated copy into the first free folder, with its slides and an id of its own', async () => {
  const { disk, copied } = await publishedPack()
  for (const name of ['updated', 'updated-2']) disk.put(`${folder}-${name}/project.hesk`, {})
  const { projectPath, projectId } = await downloadPackUpdateCopy('easter')
  expect([projectPath, copied(projectPath)]).toEqual([`${folder}-updated-3`, wholePack])
  expect(disk.json(`${projectPath}/project.hesk`)['id']).toBe(projectId)
})

it.each([
  ['fails', () => new Refusal(500), 'failed', 1],
  ['is cancelled', () => (getState().cancelTask(Object.keys(getState().activeTasks)[0]!), picture), 'cancelled', 0],
])(
  'does not take a download that %s for an installed pack',
  async (_name, answer: (call: Call) => unknown, status, toastCount) => {
    const { service, toasts } = await publishedPack()
    service.answers[`${remote}/final/abc_1/abc_1.pptx`] = answer
    await installPackFromDeepLink('easter')
    await refreshInstalledPacks()
    expect(Object.values(getState().activeTasks)).toMatchObject([{ status }])
    expect([toasts.length, getState().installedPacks['easter']!.hydration]).toEqual([toastCount, 'previews'])
  },
)

it('fetches single files, says when the pack lacks one, and never replaces a registry that it cannot read', async () => {
  const { disk, registered } = await publishedPack()
  const item = (relPath: string) => [{ projectId: 'p', relPath }]
  await ensurePackItems('easter', item('assets/a.png'))
  await expect(ensurePackItems('easter', item('gone.png'))).rejects.toThrow('no longer has one')
  expect(registered()).toMatchObject({ hydration: 'partial', items: { 'assets/a.png': { size: 0 } } })

  disk.put(`${root}/Settings/packs.json`, '{"packs": {"half')
  await expect(hydratePack('easter', 'full')).rejects.toThrow('packs.json')
  expect(() => registered()).toThrow('JSON')
})

it('shows after a change of workspace the packs and favourites of the new one', async () => {
  const { disk } = await publishedPack()
  await hydratePack('easter', 'full')
  await toggleFavourite('easter')
  expect([Object.keys(getState().installedPacks), catalogFavourites.get()]).toEqual([['easter'], ['easter']])
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: disk.fs, getDocumentsPath: async () => '/other' })
  notifyWorkspaceRootChanged()
  await vi.waitFor(() => expect([getState().installedPacks, catalogFavourites.get()]).toEqual([{}, []]))
})
