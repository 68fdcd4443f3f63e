import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { _resetCache, isConfigPathFor, loadConfig, setConfigPath, updateConfig } from './config.ts'
import { findWorkspace, readWorkspaceSettingsFile } from './workspaceRoot.ts'

const files = new Map<string, Uint8Array>()
const stored = new Map<string, string>()
beforeEach(() => {
  files.clear()
  stored.clear()
  _resetCache()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
  })
  vi.stubGlobal('desktopAPI', {
    isDesktopHost: true,
    fs: {
      exists: async () => true,
      readFile: async (path: string) => files.get(path) ?? null,
      writeFile: async (path: string, data: Uint8Array) => void files.set(path, data),
    },
  })
})
afterEach(() => vi.unstubAllGlobals())

it('finds the file through the local copy and completes what it lacks', async () => {
  stored.set('vty_app_config', '{"libraryPath":"/w"}')
  files.set('/w/app-config.json', new TextEncoder().encode('{"libraryPath":"/w","lastOpenedProject":"p"}'))
  expect(await loadConfig()).toMatchObject({ motionsFolder: '/w/Motions', lastOpenedProject: 'p' })
})

it('keeps to its own folder when another computer shares the workspace', async () => {
  stored.set('vty_app_config', '{"libraryPath":"/home/anna/Dropbox/Church"}')
  const ofBen = { libraryPath: '/Users/ben/Dropbox/Church', motionsFolder: '/Users/ben/Dropbox/Church/Motions' }
  files.set('/home/anna/Dropbox/Church/app-config.json', new TextEncoder().encode(JSON.stringify(ofBen)))
  const ofAnna = { libraryPath: '/home/anna/Dropbox/Church', motionsFolder: '/home/anna/Dropbox/Church/Motions' }
  expect(await loadConfig()).toMatchObject(ofAnna)
})

it('leaves what another computer has changed meanwhile', async () => {
  const store = (config: object) => files.set('/w/app-config.json', new TextEncoder().encode(JSON.stringify(config)))
  setConfigPath('/w')
  store({ activeBrandId: 'old' })
  await loadConfig()
  store({ activeBrandId: 'new' })
  await updateConfig({ lastEditorMode: 'design' })
  expect(await loadConfig()).toMatchObject({ activeBrandId: 'new', lastEditorMode: 'design' })
})

it('keeps what a full disk has refused', async () => {
  setConfigPath('/w')
  await updateConfig({ activeBrandId: 'old' })
  const { fs } = globalThis.desktopAPI!
  const writeFile = async () => Promise.reject(new Error('ENOSPC'))
  Object.assign(globalThis.desktopAPI!, { fs: { ...fs, writeFile } })
  await updateConfig({ activeBrandId: 'new' })
  await updateConfig({ lastEditorMode: 'design' })
  expect(await loadConfig()).toMatchObject({ activeBrandId: 'new', lastEditorMode: 'design' })
})

it('survives a damaged file and keeps every one of several updates', async () => {
  setConfigPath('/w/')
  expect(isConfigPathFor('/w')).toBe(true)
  files.set('/w/app-config.json', new TextEncoder().encode('{"libra'))
  await Promise.all([updateConfig({ lastOpenedProject: 'a' }), updateConfig({ lastEditorMode: 'design' })])
  expect(JSON.parse(new TextDecoder().decode(files.get('/w/app-config.json')))).toMatchObject({
    lastOpenedProject: 'a',
    lastEditorMode: 'design',
  })
})

it('stays in the usual workspace when the desktop gives its documents another name', async () => {
  const exists = async (path: string) => path === '/home/anna/Documents/Hesk Editor'
  Object.assign(globalThis.desktopAPI!, {
    fs: { ...globalThis.desktopAPI!.fs, exists },
    getDocumentsPath: async () => '/home/anna/Dokumente',
    workspace: { getRoot: async () => '/home/anna/Documents/Hesk Editor' },
  })
  expect(await findWorkspace()).toBe('/home/anna/Documents/Hesk Editor')
})

it('reads settings from the older folder and says so once', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const read = async (path: string) => (path === '/w/settings/a.json' ? 'old' : null)
  expect([
    await readWorkspaceSettingsFile(read, '/w', 'a.json'),
    await readWorkspaceSettingsFile(read, '/w', 'a.json'),
  ]).toEqual(['old', 'old'])
  expect(warn).toHaveBeenCalledTimes(1)
})

it.each([
  ['/drive/Church', '{"libraryPath":"/drive/Church","lastEditorMode":"control"}', '/drive/Church'],
  ['/unplugged/Church', null, '/unplugged/Church'],
  ['/home/Documents/Hesk Editor', null, ''],
])('takes the workspace %s from the host when local storage was emptied', async (root, file, libraryPath) => {
  Object.assign(globalThis.desktopAPI!, { workspace: { getRoot: async () => root } })
  if (file) files.set(`${root}/app-config.json`, new TextEncoder().encode(file))
  expect(await loadConfig()).toMatchObject({ ...JSON.parse(file ?? '{}'), libraryPath })
})
