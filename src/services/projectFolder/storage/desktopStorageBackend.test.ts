/*
 * Runs the desktop back end against the host's real file handlers in a test folder and checks that
 * paths with parent segments leave a file beside the project untouched.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { expect, it, onTestFinished, vi } from 'vitest'
import { startInTestFolder } from '../../../../host/files/testFolders.ts'
import { registerFsHandlers } from '../../../../host/ipc/fsHandlers.ts'
import { DesktopStorageBackend } from './desktopStorageBackend.ts'

it("changes nothing outside its folder, whatever a project's files name", async () => {
  const host = startInTestFolder()
  registerFsHandlers(host)
  vi.stubGlobal('desktopAPI', host.page)
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  onTestFinished(async () => {
    vi.unstubAllGlobals()
    warn.mockRestore()
    await host.end()
  })
  const notes = host.at('home', 'notes.txt')
  writeFileSync(notes, 'mine')
  const project = new DesktopStorageBackend(host.at('home', 'project'))
  // Two dots inside a name are no parent segment, so this write has to go through.
  await project.writeFile('files/a..b.txt', new Uint8Array(1))
  // Both kinds of slash are tried. Writing rejects, while deleting resolves and does nothing, as
  // the unchanged notes show below.
  for (const path of ['files/../../notes.txt', 'files\\..\\..\\notes.txt']) {
    await expect(project.writeFile(path, new Uint8Array(1))).rejects.toThrow('leads out of its folder')
    await project.deleteFile(path)
  }
  await expect(project.createDirectory('../made')).rejects.toThrow('leads out of its folder')
  expect([readFileSync(notes, 'utf8'), existsSync(host.at('home', 'made'))]).toEqual(['mine', false])
  expect(await project.fileExists('files/a..b.txt')).toBe(true)
})
