import { beforeEach, expect, it } from 'vitest'
import { TroubledBackend } from './troubledBackend.ts'
import { createWebProjectApi } from './webProjectApi.ts'

const bytes = (text: string) => new TextEncoder().encode(text)
let disk: TroubledBackend
let api: ReturnType<typeof createWebProjectApi>
beforeEach(() => {
  disk = new TroubledBackend({ ignoreCase: true })
  api = createWebProjectApi(disk)
})

it('stores equal bytes once and never writes over other ones, whatever the case of the name', async () => {
  const put = (name: string, text: string) => api.asset.importBuffer('/p/', name, bytes(text))
  expect([await put('a.png', '1'), await put('a.png', '1'), await put('A.PNG', '2')]).toEqual([
    '../assets/a.png',
    '../assets/a.png',
    '../assets/A (2).PNG',
  ])
  expect(await put('../x.png', '3')).toBe('')
  expect(await api.asset.list('p')).toEqual(['a.png', 'A (2).PNG'])
})

it('renames a file without losing it or another one', async () => {
  await api.heskfile.write('p/files/sunday.hesk', { name: '1' })
  for (const name of [2, 3]) await api.heskfile.write('p/files/b.hesk', { name })
  await expect(api.heskfile.rename('p/files/b.hesk', 'p/files/SUNDAY.hesk')).rejects.toThrow('already exists')
  for (const name of ['Sunday', 'Sunday']) await api.heskfile.rename('p/files/sunday.hesk', `p/files/${name}.hesk`)
  expect(await api.project.listFiles('p')).toEqual(['sunday.hesk', 'b.hesk'])
  expect(await api.heskfile.read('p/files/Sunday.hesk')).toEqual({ name: '1' })
  await api.heskfile.rename('p/files/b.hesk', 'p/files/c.hesk')
  expect(await api.heskfile.listVersions('p/files/c.hesk')).toHaveLength(1)
})

it('lets no path leave the project', async () => {
  await disk.text('secret.hesk', '{"a":1}')
  await expect(api.heskfile.write('p/../secret.hesk', {})).rejects.toThrow('Access denied: path escapes the project')
  await expect(api.heskfile.restoreVersion('p/a.hesk', '../b')).rejects.toThrow('Access denied')
  await api.heskfile.delete('p/../secret.hesk')
  expect(await api.heskfile.read('p/../secret.hesk')).toBeNull()
  expect(await api.preview.list!('p', '../x')).toEqual([])
  expect(await api.preview.delete!('p', '')).toBe(false)
  expect(await disk.fileExists('secret.hesk')).toBe(true)
})

it('keeps versions of files and finds the manifest', async () => {
  await api.heskfile.write('p/files/a.hesk', { name: '1' })
  await api.heskfile.write('p/files/a.hesk', { name: '2' })
  const [version] = await api.heskfile.listVersions('p/files/a.hesk')
  await api.heskfile.restoreVersion('p/files/a.hesk', version!.id)
  expect(await api.heskfile.read('p/files/a.hesk')).toEqual({ name: '1' })
  expect(await api.project.listFiles('p')).toEqual(['a.hesk'])
  await disk.text('p/Show.hesk', '{"name":"marker"}')
  expect(await api.project.readManifest('p')).toEqual({ name: 'marker' })
  await expect(api.asset.import('/x.png', 'p')).rejects.toThrow('requires the desktop app')
})
