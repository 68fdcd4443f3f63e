import { expect, it, onTestFinished } from 'vitest'
import { startInTestFolder } from '../files/testFolders.ts'
import { registerProPresenterHandlers } from '../ipc/proPresenterHandlers.ts'
import { findProPresenterPort } from './findPort.ts'

const lsof = `rapportd   410 ann 4u IPv4 0x1 0t0 TCP *:49152 (LISTEN)
ProPresen  733 ann 9u IPv6 0x2 0t0 TCP *:50001 (LISTEN)
ProPresen  733 ann 10u IPv4 0x3 0t0 TCP 127.0.0.1:50123 (LISTEN)`
const tasklist = '"svchost.exe","4","Services","0","8 K"\r\n"ProPresenter.exe","912","Console","1","9 K"\r\n'
const netstat = `  TCP    0.0.0.0:135    0.0.0.0:0    ABHÖREN    4\r
  TCP    10.0.0.2:61000    10.0.0.9:443    HERGESTELLT    912\r
  TCP    0.0.0.0:1025    0.0.0.0:0    ABHÖREN    912\r\n`

it.each<[NodeJS.Platform, Record<string, string>, object | null]>([
  ['darwin', { lsof }, { host: 'localhost', port: 50123 }],
  ['darwin', { defaults: 'networkEnabled = 1;\nnetworkPort = 1026;' }, { host: 'localhost', port: 1026 }],
  ['darwin', { defaults: 'networkEnabled = 0;\nnetworkPort = 1026;' }, { skippedReason: 'network API off' }],
  ['win32', { tasklist, netstat }, { host: 'localhost', port: 1025 }],
  ['win32', { netstat }, { skippedReason: 'no preferences-file port fallback on Windows' }],
  ['linux', {}, null],
])('finds the port on %s, case %#', async (platform, printed, expected) => {
  const run = async (program: string) => printed[program] ?? ''
  expect(await findProPresenterPort({ platform, run, answers: async (port) => port === 50123 })).toEqual(expected)
})

it('works on the files of the libraries, and on none outside the allowed folders', async () => {
  const folders = startInTestFolder()
  onTestFinished(() => folders.end())
  registerProPresenterHandlers(folders)
  const { proPresenter } = folders.page
  const at = (name: string) => folders.at('home/Documents/ProPresenter/Libraries', name)
  expect(await proPresenter.detectLibraries()).toEqual([])
  for (const name of ['Songs/A.pro', 'Songs/B.PRO', 'Notes/a.txt'])
    await proPresenter.writeFile(at(name), Uint8Array.of(1))
  expect(await proPresenter.detectLibraries()).toEqual([{ path: at('Songs'), name: 'Songs', proCount: 2 }])
  await proPresenter.deleteFile(at('Songs/A.pro'))
  await proPresenter.deleteFile(at('Songs/A.pro'))
  expect(await proPresenter.pathExists(at('Songs/A.pro'))).toBe(false)

  const outside = folders.at('elsewhere/A.pro')
  await expect(proPresenter.writeFile(outside, Uint8Array.of(1))).rejects.toThrow('Access denied')
  await expect(proPresenter.readFile(outside)).rejects.toThrow('Access denied')
  await expect(proPresenter.deleteFile(outside)).rejects.toThrow('Access denied')
})
