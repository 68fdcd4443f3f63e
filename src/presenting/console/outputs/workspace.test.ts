import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { OutputDestination } from '../../../hooks/editorStore/consoleRecords.ts'

const path = '/home/Hesk Editor/Settings/presenting.json'
const files = new Map<string, string>()
let isOutOfReach = false
const fs = {
  readFile: async (name: string) =>
    files.has(name) && !isOutOfReach ? new TextEncoder().encode(files.get(name)) : null,
  exists: async (name: string) => files.has(name),
  writeFile: async (name: string, bytes: Uint8Array) => void files.set(name, new TextDecoder().decode(bytes)),
}
/** As at a new start of the program. */
async function start() {
  vi.resetModules()
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs, getDocumentsPath: async () => '/home' })
  const workspace = await import('./workspace.ts')
  const { useEditorStore } = await import('../../../hooks/useEditorStore.ts')
  await workspace.startWorkspace()
  return { ...workspace, getState: useEditorStore.getState }
}
beforeEach(() => {
  files.clear()
  isOutOfReach = false
})
afterEach(() => vi.unstubAllGlobals())

it('has its outputs again at the next start, all off, and no public one to be turned on', async () => {
  const output = (id: string, kind: OutputDestination['kind']): OutputDestination => ({
    id,
    kind,
    label: id,
    opts: {},
    status: 'armed',
    armedIntent: true,
  })
  const first = await start()
  first.changeWorkspace(() => ({ destinations: [output('room', 'native-display'), output('stream', 'rtmp')] }))
  await first.saveWorkspace()
  const { ovcWorkspace, ovcRestoredPublicDisarmed } = (await start()).getState()
  expect(ovcWorkspace!.destinations).toMatchObject([
    { id: 'room', status: 'not-armed', armedIntent: true },
    { id: 'stream', status: 'not-armed', armedIntent: false },
  ])
  expect(ovcWorkspace!.programRenderSourceId).toBe(first.getState().ovcWorkspace!.programRenderSourceId)
  expect(ovcRestoredPublicDisarmed).toEqual(['stream'])
})

it('never writes over outputs that it could not read', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  files.set(path, 'torn {')
  isOutOfReach = true
  const blind = await start()
  blind.ovcSetWorkspaceUi({ showButtonRow: false })
  await blind.saveWorkspace()
  expect(files.get(path)).toBe('torn {')
  isOutOfReach = false
  await start()
  expect(files.get(`${path}.damaged`)).toBe('torn {')
})
