import { isAbsolute, join } from 'node:path'
import { findProgram } from '../../scripts/findPrograms.mjs'
import { findSystemFolders } from '../systemFolders.ts'
import { ChromiumWindow } from './chromiumWindow.ts'
import { askInWindow, type WindowOpener } from './drawnDialog.ts'
import { chooseInOwnWindow } from './fileBrowser.ts'
import { runProgram } from './runProgram.ts'
import type { FileAsk, Shell } from './shell.ts'

type ChooseFiles = (ask: FileAsk, save: boolean) => Promise<string[]>

const lines = (text: string) => text.split(/\r?\n/).filter(Boolean)
const titleOf = (ask: FileAsk, save: boolean) => ask.title ?? (save ? 'Save' : 'Open')

const chooseByZenity =
  (program: string): ChooseFiles =>
  async (ask, save) => {
    const start = ask.defaultPath && ask.folders ? join(ask.defaultPath, '/') : ask.defaultPath
    const filters = (ask.filters ?? []).map(({ name, extensions }) => {
      // It tells capitals apart, and cameras write them.
      const endings = extensions.flatMap((extension) => [extension, extension.toUpperCase()])
      const patterns = [...new Set(endings)].map((ending) => (ending === '*' ? '*' : `*.${ending}`))
      return `--file-filter=${name} | ${patterns.join(' ')}`
    })
    const { exitCode, output, errors } = await runProgram(program, [
      '--file-selection',
      '--separator=\n',
      `--title=${titleOf(ask, save)}`,
      ...(start ? [`--filename=${start}`] : []),
      ...filters,
      ...(save ? ['--save', '--confirm-overwrite'] : []),
      ...(ask.folders ? ['--directory'] : []),
      ...(ask.multiple ? ['--multiple'] : []),
    ])
    // 0: chosen, 1: cancelled. Anything else never got as far as asking.
    if (exitCode !== 0 && exitCode !== 1) throw new Error(`The file dialog can't be shown: ${errors.trim()}`)
    return exitCode === 0 ? lines(output) : []
  }

const chooseByKdialog =
  (program: string): ChooseFiles =>
  async (ask, save) => {
    const kind = save ? '--getsavefilename' : ask.folders ? '--getexistingdirectory' : '--getopenfilename'
    const filters = (ask.filters ?? []).map(({ name, extensions }) => {
      return `${name} (${extensions.map((extension) => (extension === '*' ? '*' : `*.${extension}`)).join(' ')})`
    })
    const { exitCode, output } = await runProgram(program, [
      '--title',
      titleOf(ask, save),
      ...(ask.multiple && !save ? ['--multiple', '--separate-output'] : []),
      kind,
      ask.defaultPath ?? '.',
      ...(ask.folders ? [] : [filters.join('|')]),
    ])
    return exitCode === 0 ? lines(output) : []
  }

/** The script takes its texts as arguments, so that none of them can become a part of it. */
const chooseByAppleScript: ChooseFiles = async (ask, save) => {
  const types = (ask.filters ?? []).flatMap(({ extensions }) => extensions).filter((type) => type !== '*')
  const what = save
    ? 'choose file name default name (item 2 of values)'
    : ask.folders
      ? 'choose folder'
      : `choose file${types.length ? ' of type (items 3 thru -1 of values)' : ''}`
  const many = ask.multiple && !save ? ' with multiple selections allowed' : ''
  const script = `on run values
set picked to (${what} with prompt (item 1 of values)${many}) as list
set found to ""
repeat with one in picked
set found to found & POSIX path of one & linefeed
end repeat
return found
end run`
  const name = ask.defaultPath?.split('/').at(-1) ?? ''
  const { exitCode, output } = await runProgram('/usr/bin/osascript', [
    '-e',
    script,
    titleOf(ask, save),
    name,
    ...types,
  ])
  return exitCode === 0 ? lines(output) : []
}

/** The texts travel as data inside the script, never as its words. */
const chooseByPowerShell: ChooseFiles = async (ask, save) => {
  const values = {
    title: titleOf(ask, save),
    path: ask.defaultPath ?? '',
    multiple: Boolean(ask.multiple && !save),
    filter: (ask.filters ?? [])
      .map(({ name, extensions }) => `${name}|${extensions.map((type) => `*.${type}`).join(';')}`)
      .join('|'),
  }
  const data = Buffer.from(JSON.stringify(values)).toString('base64')
  const dialog = ask.folders
    ? `$d = New-Object System.Windows.Forms.FolderBrowserDialog; $d.Description = $v.title; $d.SelectedPath = $v.path
if ($d.ShowDialog() -eq 'OK') { $d.SelectedPath }`
    : `$d = New-Object System.Windows.Forms.${save ? 'SaveFileDialog' : 'OpenFileDialog'}
$d.Title = $v.title; $d.Filter = $v.filter; if ($v.multiple) { $d.Multiselect = $true }
if ($v.path) { $d.InitialDirectory = Split-Path $v.path; $d.FileName = Split-Path $v.path -Leaf }
if ($d.ShowDialog() -eq 'OK') { $d.FileNames }`
  const script = `Add-Type -AssemblyName System.Windows.Forms; [Console]::OutputEncoding = [Text.Encoding]::UTF8
$v = [Text.Encoding]::UTF8.GetString([Convert]::FromBase64String('${data}')) | ConvertFrom-Json
${dialog}`
  const encoded = Buffer.from(script, 'utf16le').toString('base64')
  return lines((await runProgram('powershell.exe', ['-NoProfile', '-STA', '-EncodedCommand', encoded])).output)
}

const chooseByBrowsing =
  (shell: WindowOpener): ChooseFiles =>
  (ask, save) =>
    chooseInOwnWindow(shell, { ...ask, title: titleOf(ask, save) }, save)

function findChooser(shell: WindowOpener, headless: boolean): ChooseFiles {
  if (headless) return chooseByBrowsing(shell)
  if (process.platform === 'darwin') return chooseByAppleScript
  if (process.platform === 'win32') return chooseByPowerShell
  const zenity = findProgram(['zenity'])
  if (zenity) return chooseByZenity(zenity)
  const kdialog = findProgram(['kdialog'])
  return kdialog ? chooseByKdialog(kdialog) : chooseByBrowsing(shell)
}

/** A suggested name comes with a folder: a bare one would be taken from wherever the program was started. */
const withFolder = (ask: FileAsk): FileAsk =>
  ask.defaultPath && !isAbsolute(ask.defaultPath)
    ? { ...ask, defaultPath: join(findSystemFolders().documents, ask.defaultPath) }
    : ask

export function createDialogs(shell: WindowOpener, headless: boolean): Shell['dialogs'] {
  const chooser = findChooser(shell, headless)
  const choose: ChooseFiles = (ask, save) => {
    const work = () => chooser(withFolder(ask), save)
    return ask.parent instanceof ChromiumWindow ? ask.parent.whileBlocked(work) : work()
  }
  return {
    open: (ask) => choose(ask, false),
    save: async (ask) => (await choose(ask, true))[0] ?? null,
    ask: (ask) => askInWindow(shell, ask),
  }
}
