import { dirname } from 'node:path'
import { pathToFileURL } from 'node:url'
import { findProgram } from '../../scripts/findPrograms.mjs'
import { runProgram } from './runProgram.ts'
import type { Shell } from './shell.ts'

/** Hands an address or a path to the program that the person chose for it; answers an empty text or the reason. */
async function openWithDefault(what: string): Promise<string> {
  const openers: Partial<Record<NodeJS.Platform, [string, ...string[]]>> = {
    darwin: ['/usr/bin/open'],
    // Not through the command line's "start", which would read an address as commands.
    win32: ['rundll32.exe', 'url.dll,FileProtocolHandler'],
  }
  const [program, ...values] = openers[process.platform] ?? [findProgram(['xdg-open']) ?? '']
  if (!program) return 'No program to open it was found on this system.'
  try {
    const { exitCode, errors } = await runProgram(program, [...values, what])
    return exitCode === 0 ? '' : errors.trim() || `${program} ended with code ${exitCode}.`
  } catch (error) {
    return error instanceof Error ? error.message : String(error)
  }
}

async function showInFolder(path: string): Promise<void> {
  const own: Partial<Record<NodeJS.Platform, [string, string[]]>> = {
    darwin: ['/usr/bin/open', ['-R', path]],
    win32: ['explorer.exe', [`/select,${path}`]],
  }
  const known = own[process.platform]
  if (known) {
    await runProgram(...known)
    return
  }
  const sender = findProgram(['dbus-send'])
  const asked =
    sender &&
    (await runProgram(sender, [
      '--session',
      '--print-reply',
      '--dest=org.freedesktop.FileManager1',
      '/org/freedesktop/FileManager1',
      'org.freedesktop.FileManager1.ShowItems',
      // Commas separate the items of a list.
      `array:string:${pathToFileURL(path).href.replaceAll(',', '%2C')}`,
      'string:',
    ]))
  if (asked && asked.exitCode === 0) return
  const problem = await openWithDefault(dirname(path))
  if (problem) throw new Error(problem)
}

export const desktopSystem: Shell['system'] = {
  async openAddress(address) {
    const problem = await openWithDefault(new URL(address).href)
    if (problem) throw new Error(problem)
  },
  openFile: openWithDefault,
  showInFolder,
}
