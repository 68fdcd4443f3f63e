import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { createAllowedPaths } from './allowedPaths.ts'
import { createSecretsFile } from './secretsFile.ts'
import { createWorkspaceRoot } from './workspaceRoot.ts'
import { createSealer } from './sealer.ts'
import { MemoryShell } from './shell/memoryShell.ts'
import type { Shell } from './shell/shell.ts'

let folder = ''
const at = (name: string) => join(folder, name)
const json = (name: string) => JSON.parse(readFileSync(at(name), 'utf8')) as unknown

beforeEach(() => {
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'hesk-state-')))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

it('remembers added folders and survives a damaged list', () => {
  const open = () =>
    createAllowedPaths({
      userDataFolder: at('data'),
      systemFolders: { home: '/home/me', documents: '/home/me/Documents', downloads: '/dl', temp: '/t' },
    })
  mkdirSync(at('data'))
  writeFileSync(at('data/allowed-paths.json'), '{broken')
  const paths = open()
  expect(['/home/me/x', '/home/media/x', '/home/me/../you', '/t/a\0'].map((path) => paths.isPathAllowed(path))).toEqual(
    [true, false, false, false],
  )
  expect([paths.registerAllowedPath('/nas/show/'), paths.registerAllowedPath('/nas/show')]).toEqual([true, false])
  paths.persistAllowedPaths()
  expect(json('data/allowed-paths.json')).toEqual(['/nas/show'])
  const next = open()
  expect(next.isPathAllowed('/nas/show/a.hesk')).toBe(true)
  expect([next.unregisterAllowedPath('/nas/show'), next.isPathAllowed('/nas/show')]).toEqual([true, false])
})

it('follows the workspace root that a page sets, and forgets it on reset', async () => {
  const create = () => createWorkspaceRoot({ userDataFolder: at('data'), documentsFolder: '/docs' })
  const root = create()
  expect(root.getWorkspaceRootMain()).toBe('/docs/Hesk Editor')
  mkdirSync(at('real'))
  symlinkSync(at('real'), at('link'))
  await root.setWorkspaceRootMain(at('link'))
  expect(root.workspaceRootSpellings()).toEqual([at('real'), at('link')])
  expect(json('data/workspace-root.json')).toEqual({ root: at('real') })
  expect(create().getWorkspaceRootMain()).toBe(at('real'))
  root.clearWorkspaceRootMainOverride()
  expect(root.getWorkspaceRootMain()).toBe('/docs/Hesk Editor')
  writeFileSync(at('data/workspace-root.json'), '{"root":""}')
  expect(create().getWorkspaceRootMain()).toBe('/docs/Hesk Editor')
})

async function secretsWith(keyring: Shell['secrets']) {
  const sealer = createSealer(keyring)
  await sealer.ready()
  return createSecretsFile({ userDataFolder: at('data'), sealer })
}

it('keeps every secret when pages and the host write in turns', async () => {
  const secrets = await secretsWith(new MemoryShell().secrets)
  const [one, other] = [{}, {}]
  expect(secrets.readFor(one)).toEqual({})
  secrets.readFor(other)
  secrets.change('stream_keys', { main: 'sealed' })
  secrets.writeFrom(one, { auth: { token: 't', expires_at: 100 }, stream_keys: {} })
  secrets.writeFrom(other, { dropbox: { id: 1 } })
  expect(secrets.read()).toEqual({
    auth: { token: 't', expires_at: 100 },
    dropbox: { id: 1 },
    stream_keys: { main: 'sealed' },
  })
  expect(statSync(secrets.path).mode & 0o777).toBe(0o600)
  expect([secrets.getWordPressBearerToken(99_999), secrets.getWordPressBearerToken(100_000)]).toEqual(['t', null])

  const { auth: _signedOut, ...rest } = secrets.readFor(one)
  secrets.writeFrom(one, rest)
  expect(Object.keys(secrets.read()).sort()).toEqual(['dropbox', 'stream_keys'])
  secrets.writeFrom(one, { ...rest, auth: { token: 'again' } })
  secrets.writeFrom(one, rest)
  expect(Object.keys(secrets.read()).sort()).toEqual(['dropbox', 'stream_keys'])
  secrets.reset()
  expect([readFileSync(secrets.path, 'utf8'), statSync(secrets.path).mode & 0o777]).toEqual(['{}', 0o600])
})

it('never replaces secrets that it can not read', async () => {
  const secrets = await secretsWith(new MemoryShell().secrets)
  mkdirSync(secrets.path, { recursive: true })
  expect(secrets.read()).toEqual({})
  expect(() => secrets.writeFrom({}, { auth: {} })).toThrow('EISDIR')
})

it('seals older records once there is a keyring, and keeps them through a start without it', async () => {
  const { secrets: keyring } = new MemoryShell()
  const without = await secretsWith({ sealingKey: async () => null })
  const text = () => readFileSync(without.path, 'utf8')
  without.writeFrom({}, { auth: { token: 'first-token' } })
  expect(text()).toContain('first-token')
  expect((await secretsWith(keyring)).getWordPressBearerToken()).toBe('first-token')
  expect(text()).not.toContain('first-token')

  const page = {}
  expect(without.readFor(page)).toEqual({})
  without.writeFrom(page, { pco: { token: 'second-token' } })
  expect((await secretsWith(keyring)).read()).toEqual({
    auth: { token: 'first-token' },
    pco: { token: 'second-token' },
  })
  expect(text()).not.toContain('-token')
  expect((await secretsWith(new MemoryShell().secrets)).read()).toEqual({})
})

it('loses no byte of a file that is cut off', async () => {
  const secrets = await secretsWith(new MemoryShell().secrets)
  const cutOff = '{"stream_keys": {"main": "sealed"}, "au'
  mkdirSync(at('data'), { recursive: true })
  writeFileSync(secrets.path, cutOff)
  expect(secrets.read()).toEqual({})
  expect(() => secrets.change('stream_keys', {})).toThrow('damaged')
  expect(readFileSync(secrets.path, 'utf8')).toBe(cutOff)
  secrets.writeFrom({}, { auth: { token: 't' } })
  const aside = readdirSync(at('data')).find((name) => name.endsWith('.damaged'))
  expect([secrets.getWordPressBearerToken(), readFileSync(at(`data/${aside}`), 'utf8')]).toEqual(['t', cutOff])
})
