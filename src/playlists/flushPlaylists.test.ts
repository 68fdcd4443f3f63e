import { afterEach, expect, it, vi } from 'vitest'
import { changePlaylist } from '../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { isAnyWriteWaiting } from '../services/projectFolder/project/fileWriteChain.ts'
import { FakeHostFiles } from '../services/projectFolder/storage/fakeHostFiles.ts'
import { flushPlaylists } from './flushPlaylists.ts'

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

async function startWithPlaylist() {
  const disk = new FakeHostFiles()
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: disk.fs, getDocumentsPath: async () => '/home' })
  const { id } = await useEditorStore.getState().addPlaylist('', { name: 'Sunday', playlistType: 'hesk' })
  const rename = (name: string) => void changePlaylist(id, (playlist) => ({ ...playlist, name }))
  return { disk, rename }
}

it('counts a change as unsaved while a slow drive still reads the playlist', async () => {
  const { disk, rename } = await startWithPlaylist()
  const isUnsaved = (expected: boolean) => vi.waitFor(() => expect(isAnyWriteWaiting()).toBe(expected))
  await isUnsaved(false)
  const { readFile } = disk.fs
  let answer = () => {}
  const drive = new Promise<void>((resolve) => (answer = resolve))
  disk.fs.readFile = (path) => drive.then(() => readFile(path))
  rename('Easter')
  await isUnsaved(true)
  answer()
  await isUnsaved(false)
})

it('waits for the change that is being written, and says when it fails', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { disk, rename } = await startWithPlaylist()
  const nameOnDisk = () => [...disk.files.values()].map(({ bytes }) => new TextDecoder().decode(bytes)).join()
  rename('Easter')
  expect(await flushPlaylists()).toBeNull()
  expect(nameOnDisk()).toContain('"Easter"')
  disk.changesLeft = 0
  rename('Christmas')
  expect(await flushPlaylists()).toContain('could not be saved')
  expect(nameOnDisk()).toContain('"Easter"')
})
