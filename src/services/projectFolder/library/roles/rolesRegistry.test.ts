import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { _resetCache, updateConfig } from '../../../app/config.ts'
import { notifyWorkspaceRootChanged } from '../../../app/workspaceRoot.ts'
import { FakeHostFiles } from '../../storage/fakeHostFiles.ts'
import { createRolesSeed, dedupeRoles, type RoleRecord } from './roleRecords.ts'
import * as registry from './rolesRegistry.ts'

const path = '/w/Settings/roles.json'
let disk: FakeHostFiles
const stored = () => disk.json<{ roles: RoleRecord[] }>(path).roles
const role = (id: string, more: Partial<RoleRecord> = {}): RoleRecord => {
  return { id, kind: 'slide', label: id, builtIn: false, order: 0, ...more }
}
beforeEach(async () => {
  disk = new FakeHostFiles()
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: disk.fs })
  vi.stubGlobal('localStorage', { getItem: () => null, setItem() {} })
  _resetCache()
  disk.folders.add('/w')
  await updateConfig({ libraryPath: '/w' })
  notifyWorkspaceRootChanged()
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  _resetCache()
  notifyWorkspaceRootChanged()
})

it('seeds a new workspace, and leaves a file that it can’t use as it is', async () => {
  const seed = createRolesSeed()
  expect(await registry.loadRolesRegistry()).toEqual(seed)
  expect(stored()).toEqual(seed.roles)

  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  disk.put(path, { roles: 3 })
  notifyWorkspaceRootChanged()
  expect(await registry.loadRolesRegistry()).toEqual(seed)
  const notice = `[rolesRegistry] ${path} is malformed — using the in-memory seed without overwriting it.`
  expect(warn).toHaveBeenCalledWith(notice, expect.objectContaining({ message: 'invalid registry shape' }))
  expect(disk.json(path)).toEqual({ roles: 3 })

  disk.put(path, { roles: [role('ours')] })
  notifyWorkspaceRootChanged()
  vi.spyOn(disk.fs, 'readFile').mockResolvedValue(null)
  await expect(registry.updateRegistryRole('title', 'slide', { label: 'x' })).rejects.toThrow(path)
  expect(stored()).toEqual([role('ours')])
})

it('brings layer roles of older registries to their current ids and slots', async () => {
  const old = role('headline', { kind: 'layer', slot: 'nowhere', aliases: ['headline'] })
  disk.put(path, { version: 1, roles: [old, role('headline')] })
  const { roles } = await registry.loadRolesRegistry()
  const { slot: _slot, ...rest } = old
  expect(roles).toEqual([{ ...rest, id: 'heading' }, role('headline')])
})

it('clears a parent that would make a role pour like itself', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await registry.updateRegistryRole('quote', 'slide', { pourLike: 'lyrics' })
  const looped = await registry.updateRegistryRole('lyrics', 'slide', { pourLike: 'quote', label: 'Songs' })
  expect([looped?.pourLike, looped?.label]).toEqual([undefined, 'Songs'])
  expect(await registry.updateRegistryRole('quote', 'slide', { pourLike: 'quote' })).not.toHaveProperty('pourLike')
  expect(stored().find(({ id }) => id === 'lyrics')).toMatchObject({ label: 'Songs' })
  expect(await registry.resetRole('lyrics', 'slide')).toMatchObject({ label: 'Lyrics' })
})

it('learns the roles of a theme once', async () => {
  const definitions = [
    { id: 'vows' },
    { id: 'vows', label: 'Again' },
    { id: '' },
    { id: 'vows', kind: 'layer' as const },
  ]
  expect(await registry.importRoleDefinitions(definitions)).toEqual(['vows', 'vows'])
  expect(await registry.importRoleDefinitions(definitions)).toEqual([])
  const last = createRolesSeed().roles.filter(({ kind }) => kind === 'slide').length
  const vows = { kind: 'slide', label: 'Vows', imported: true, builtIn: false, order: last }
  expect(stored().find(({ id }) => id === 'vows')).toMatchObject(vows)
  expect(registry.buildRoleDefinitions(['vows', 'unknown'])).toMatchObject([{ id: 'vows' }])
  expect(registry.listDesignRoles().at(-1)).toEqual({ id: 'vows', label: 'Vows' })
  expect([await registry.deleteRole('vows', 'slide'), await registry.deleteRole('title', 'slide')]).toEqual([
    true,
    false,
  ])
})

it('keeps what another computer has added to the same workspace meanwhile', async () => {
  const { roles } = await registry.loadRolesRegistry()
  disk.put(path, { version: 1, roles: [...roles, role('theirs')] })
  await Promise.all(['Ours', 'More'].map((label) => registry.addRole({ kind: 'slide', label })))
  expect(new Set(stored().map(({ id }) => id))).toEqual(
    new Set([...roles.map(({ id }) => id), 'theirs', 'ours', 'more']),
  )
  await registry.deleteRole('theirs', 'slide')
  expect(stored().some(({ id }) => id === 'theirs')).toBe(false)
})

it("keeps the user's role in the place of a built-in one with the same name", () => {
  const own = role('mine', { label: ' TITLE ' })
  const builtIn = role('title', { label: 'Title', builtIn: true })
  expect(dedupeRoles([builtIn, role('b'), own, role('B', { label: 'other' })])).toEqual([own, role('b')])
})
