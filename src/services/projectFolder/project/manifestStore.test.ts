import { beforeEach, expect, it } from 'vitest'
import { scopeStorageBackend } from '../storage/scopeBackend.ts'
import { TroubledBackend } from '../storage/troubledBackend.ts'
import { getManifestStore, manifestPlace } from './manifestStore.ts'
import { buildProjectManifest, seedProjectFolder } from './projectLayout.ts'
import { withProjectPathLock } from './projectPathLock.ts'

let disk: TroubledBackend
const store = () => getManifestStore(manifestPlace(disk, 'p'))
beforeEach(async () => {
  disk = new TroubledBackend()
  const manifest = buildProjectManifest('Easter', { files: [{ filename: 'a.hesk', type: 'design', order: 0 }] })
  await seedProjectFolder(scopeStorageBackend(disk, 'p'), { manifest })
})

it('serves one folder with one store, whichever way it is reached', () => {
  expect(getManifestStore(manifestPlace(scopeStorageBackend(disk, 'p')))).toBe(store())
  expect(getManifestStore(manifestPlace(disk, 'P'))).not.toBe(store())
})

it('keeps what two holders of old copies changed', async () => {
  const [files, settings] = [(await store().read())!, (await store().read())!]
  const mine = structuredClone(files)
  mine.files.push({ filename: 'b.hesk', type: 'presentation', order: 1 })
  const theirs = structuredClone(settings)
  theirs.fonts.push({ family: 'Inter' })
  theirs.settings.defaultLanguage = 'es'
  theirs.files = []
  await Promise.all([store().save(files, mine), store().save(settings, theirs, { raiseVersion: true })])
  expect(await store().read()).toMatchObject({
    files: [{ filename: 'b.hesk' }],
    fonts: [{ family: 'Inter' }],
    settings: { defaultLanguage: 'es', autoSave: { enabled: true } },
    version: 2,
  })
})

it('never replaces a manifest that can not be read now', async () => {
  const mine = (await store().read())!
  disk.unreadable = ['p/project.hesk']
  await expect(store().save(mine, { ...mine, name: 'x' })).rejects.toThrow("can't be read")
  await expect(store().change((fresh) => void (fresh.name = 'x'))).rejects.toThrow("can't be read")
  disk.unreadable = []
  await disk.text('p/project.hesk', '{"type":"proj')
  await expect(store().save(mine, mine)).rejects.toThrow("can't be read")
  expect(await disk.fileExists('p/project.hesk')).toBe(true)
})

it('lets work on one folder wait for its turn, also after a failure', async () => {
  const done: number[] = []
  const failing = withProjectPathLock('/w/Easter', async () => {
    await Promise.resolve()
    done.push(1)
    throw new Error('no')
  })
  const next = withProjectPathLock('\\w\\easter\\', () => void done.push(2))
  await expect(failing).rejects.toThrow('no')
  await next
  expect(done).toEqual([1, 2])
})
