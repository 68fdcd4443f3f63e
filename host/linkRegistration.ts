import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { findProgram } from '../scripts/findPrograms.mjs'
import { PROTOCOL } from './deepLinks.ts'
import type { Launch } from './launch.ts'
import { runProgram } from './shell/runProgram.ts'

/** Starts the program as its start command does; the link comes behind it. */
const startCommand = (programFolder: string) => [
  process.execPath,
  '--require',
  join(programFolder, 'scripts/threads.cjs'),
  join(programFolder, 'scripts/run.mjs'),
  'start',
]

/** Quoted twice, as such a file wants it: once for the command line and once for the value of a key. */
const quote = (text: string) =>
  `"${text
    .replace(/["`$\\]/g, '\\$&')
    .replaceAll('\\', '\\\\')
    .replaceAll('%', '%%')}"`

export const desktopEntry = (command: string[]): string =>
  `[Desktop Entry]
Type=Application
Name=Hesk Editor
Exec=${command.map(quote).join(' ')} %u
MimeType=x-scheme-handler/${PROTOCOL};
NoDisplay=true
`

async function registerOnLinux(command: string[], variables = process.env): Promise<void> {
  const folder = join(variables.XDG_DATA_HOME || join(homedir(), '.local/share'), 'applications')
  const [name, text] = ['hesk-editor-links.desktop', desktopEntry(command)]
  const known = await readFile(join(folder, name), 'utf8').catch(() => null)
  const chooser = findProgram(['xdg-mime'])
  if (known === text || !chooser) return
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, name), text)
  await runProgram(chooser, ['default', name, `x-scheme-handler/${PROTOCOL}`])
}

async function registerOnWindows(command: string[]): Promise<void> {
  const key = `HKCU\\Software\\Classes\\${PROTOCOL}`
  const opener = [...command, '%1'].map((part) => `"${part}"`).join(' ')
  const values = [
    [key, '/ve', '/d', 'URL:Hesk Editor'],
    [key, '/v', 'URL Protocol', '/d', ''],
    [`${key}\\shell\\open\\command`, '/ve', '/d', opener],
  ]
  for (const value of values) await runProgram('reg.exe', ['add', ...value, '/f'])
}

/** Makes the system hand our links to this program. A Mac learns it only from an installed application. */
export function registerProtocol({ isTest, programFolder }: Launch): void {
  // A test must not become the machine's own program for links.
  if (isTest) return
  const command = startCommand(programFolder)
  const register = { linux: registerOnLinux, win32: registerOnWindows }[process.platform as string]
  register?.(command).catch((error) => console.error('[links] The system does not know our links:', error))
}
