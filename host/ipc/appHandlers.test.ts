import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { recordMainProcessFailure } from '../crashRecords.ts'
import { startInTestFolder } from '../files/testFolders.ts'
import { MemoryShell } from '../shell/memoryShell.ts'
import { NOT_OPENABLE, registerAppHandlers } from './appHandlers.ts'

let folders: ReturnType<typeof startInTestFolder>
let shell: MemoryShell
const put = (...names: string[]) => {
  const path = folders.at(...names)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, 'x')
  return path
}

beforeEach(() => {
  folders = startInTestFolder()
  shell = new MemoryShell()
  const userDataFolder = folders.at('data')
  registerAppHandlers({ ...folders, shell, userDataFolder, reloadMainWindow: async () => {} })
})
afterEach(() => folders.end())

it('opens to pages what the person picked, and saves the list once', async () => {
  const { page, files } = folders
  const persist = vi.spyOn(files.allowedPaths, 'persistAllowedPaths')
  const [one, two, other] = [put('stick/a.mp4'), put('stick/b.mp4'), put('other/c.mp4')]
  const allowed = () =>
    [one, other, folders.at('share/x'), folders.at('out/x')].map((path) => files.allowedPaths.isPathAllowed(path))
  shell.answers.open.push([other], [one, two], [folders.at('share')])
  mkdirSync(folders.at('share'))

  expect(await page.showOpenDialog({ allowlistPickedPath: false })).toEqual({ canceled: false, filePaths: [other] })
  expect([allowed(), persist.mock.calls.length]).toEqual([[false, false, false, false], 0])
  await page.showOpenDialog({ title: 'Media', properties: ['openFile', 'multiSelections'] })
  expect([allowed(), persist.mock.calls.length]).toEqual([[true, false, false, false], 1])
  await page.showOpenDialog({ properties: ['openDirectory'] })
  expect(await page.showOpenDialog({})).toEqual({ canceled: true, filePaths: [] })
  expect(shell.asked).toMatchObject([{}, { title: 'Media', multiple: true, folders: false }, { folders: true }, {}])

  expect(await page.showSaveDialog({})).toEqual({ canceled: true })
  shell.answers.save.push(folders.at('out/new.pdf'))
  expect(await page.showSaveDialog({})).toEqual({ canceled: false, filePath: folders.at('out/new.pdf') })
  expect(allowed()).toEqual([true, false, true, true])
})

it('hands only web addresses, media and documents to the system', async () => {
  const { page } = folders
  for (const address of ['HTTPS://example.org', 'mailto:a@b.c', 'file:///etc/passwd']) await page.openExternal(address)
  const picture = put('home/a.png')
  const answers = [picture, put('home/run.sh'), '/opt/a.png'].map((path) => page.openPath(path))
  expect(await Promise.all(answers)).toEqual(['', NOT_OPENABLE, 'Access denied: path is outside allowed directories'])
  expect(shell.handedOver).toEqual(['HTTPS://example.org', picture])
})

it('tells of a crash once', async () => {
  const { page } = folders
  expect(await page.takeCrashMarker()).toBeNull()
  mkdirSync(folders.at('data'), { recursive: true })
  recordMainProcessFailure(folders.at('data'), 'uncaught-exception', new Error('broken'), true)
  expect(await page.takeCrashMarker()).toMatchObject({ kind: 'uncaught-exception', message: 'broken' })
  expect(await page.takeCrashMarker()).toBeNull()
})

it('forgets sign-ins, settings and the chosen workspace on a full reset, and no project', async () => {
  const { page, files } = folders
  const [config, project] = [put('work/app-config.json'), put('work/Show/project.hesk')]
  await files.workspaceRoot.setWorkspaceRootMain(folders.at('work'))
  files.secrets.change('auth', { token: 'x' })
  const clear = vi.spyOn(shell, 'clearOwnStorage')
  expect(await page.resetAll()).toEqual({ success: true })
  expect(clear).toHaveBeenCalled()
  expect([existsSync(config), existsSync(project), files.secrets.read()]).toEqual([false, true, {}])
  expect(files.workspaceRoot.getWorkspaceRootMain()).toBe(folders.at('home/Documents/Hesk Editor'))
  expect(existsSync(await page.getProjectsPath())).toBe(true)
  const { version } = JSON.parse(readFileSync('package.json', 'utf8')) as { version: string }
  expect(await page.getVersion()).toBe(version)
})
