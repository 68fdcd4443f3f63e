import { afterEach, expect, it, vi } from 'vitest'
import { createDraftPresentation } from '../../hooks/saving/fileActions.ts'
import {
  canvas,
  fileOnDisk,
  forgetEverything,
  getState,
  openProject,
  projectPath,
  setState,
  storedFile,
  wordsOf,
} from '../../hooks/saving/savingFixture.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import type { Playlist } from '../../services/playlists/records.ts'
import { resolveFileNameConflict, useFileNameConflict } from './fileNameConflict.ts'
import { savePresentation } from './savePresentation.ts'

afterEach(() => {
  forgetEverything()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('removes the file that makes room only once the new one is on the disk', async () => {
  for (const name of ['log', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  const disk = new TroubledBackend()
  await openProject(disk, [storedFile('Sunday', { s: 'old words' }), storedFile('b', { b1: 'three' })])
  vi.stubGlobal('desktopAPI', { fs: { readdir: (folder: string) => disk.listDirectory(folder) } })
  const fileId = createDraftPresentation({ set: setState, get: getState }, 'Draft', canvas)
  const save = async () => {
    const saved = savePresentation({ fileId, name: 'Sunday', location: { kind: 'project', folderPath: projectPath } })
    await vi.waitFor(() => expect(useFileNameConflict.getState().pending).not.toBeNull())
    resolveFileNameConflict({ action: 'replace' })
    return saved
  }
  disk.failingWrites = [/Sunday \(2\)/]
  expect(await save()).toBe(false)
  expect(wordsOf(await fileOnDisk(disk, 'Sunday'))).toEqual({ s: 'old words' })
  disk.failingWrites = []
  const row = (id: string) => ({ kind: 'item', id, ref: { source: 'hesk', projectId: 'p', fileId: id } }) as never
  let playlist = { id: 'easter', items: [row('Sunday'), row('b')] } as unknown as Playlist
  setState({
    playlists: [playlist],
    refreshPlaylists: async () => {},
    mutatePlaylist: async (_root, _id, change) => (playlist = change(playlist)),
  })
  expect(await save()).toBe(true)
  expect(playlist.items).toMatchObject([{ id: 'Sunday', ref: { projectId: 'p', fileId } }, { ref: { fileId: 'b' } }])
  expect(await fileOnDisk(disk, 'Sunday')).toMatchObject({ id: fileId })
})
