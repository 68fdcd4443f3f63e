import { mkdir, readdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, extname, join, resolve } from 'node:path'
import { findSystemFolders } from '../systemFolders.ts'
import { askIn, drawIn, inDialogWindow, type WindowOpener } from './drawnDialog.ts'
import { drawFileBrowser, fileBrowserStyles, type FolderEntry, type Place } from './fileBrowserPage.ts'
import type { FileAsk, Win } from './shell.ts'

/** What the browser shows between two actions of the person. */
interface Position {
  folder: string
  text: string
  problem?: string
}
interface Task extends FileAsk {
  title: string
  save: boolean
}

const statOf = (path: string) => stat(path).catch(() => null)
const namesIn = (folder: string) => readdir(folder).catch(() => [])
const byName = new Intl.Collator(undefined, { numeric: true }).compare
const changedText = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium' })

async function listPlaces(): Promise<Place[]> {
  const { home, documents, downloads } = findSystemFolders()
  const own = [documents, downloads, ...['Desktop', 'Pictures', 'Videos'].map((name) => join(home, name))]
  const found = await Promise.all(own.map(async (path) => ((await statOf(path))?.isDirectory() ? [path] : [])))
  // Drives are only listed: one that is asleep would keep the dialog waiting.
  const mounts = [`/media/${basename(home)}`, `/run/media/${basename(home)}`, '/mnt']
  const drives = await Promise.all(mounts.map(async (at) => (await namesIn(at)).map((name) => join(at, name))))
  const named = [...new Set([...found.flat(), ...drives.flat()])].map((path) => ({ name: basename(path), path }))
  return [{ name: 'Home', path: home }, ...named.filter(({ path }) => path !== home), { name: 'Computer', path: '/' }]
}

const trailTo = (path: string): Place[] =>
  dirname(path) === path ? [{ name: path, path }] : [...trailTo(dirname(path)), { name: basename(path), path }]

async function listFolder(folder: string, { folders, filters = [] }: Task): Promise<FolderEntry[]> {
  const endings = filters.flatMap(({ extensions }) => extensions.map((ending) => `.${ending.toLowerCase()}`))
  const isOffered = (name: string) =>
    !folders && (!endings.length || endings.includes('.*') || endings.includes(extname(name).toLowerCase()))
  const names = (await readdir(folder)).filter((name) => !name.startsWith('.')).sort(byName)
  const entries = await Promise.all(
    names.map(async (name) => {
      const found = await statOf(join(folder, name))
      if (!found || !(found.isDirectory() || isOffered(name))) return []
      return [{ name, isFolder: found.isDirectory(), changed: changedText.format(found.mtime) }]
    }),
  )
  return entries.flat().sort((one, other) => Number(other.isFolder) - Number(one.isFolder))
}

async function firstPosition({ defaultPath = '', save }: Task): Promise<Position> {
  const wanted = resolve(findSystemFolders().documents, defaultPath)
  let folder = wanted
  while (folder !== dirname(folder) && !(await statOf(folder))?.isDirectory()) folder = dirname(folder)
  return { folder, text: save && defaultPath && folder !== wanted ? basename(wanted) : '' }
}

/** A name, a whole path, or one from the home folder on. */
const pathOf = (folder: string, text: string) => resolve(folder, text.trim().replace(/^~(?=\/|$)/, homedir()))

/** The chosen paths, or what to show next. */
async function judge(win: Win, task: Task, at: Position, names: string[]): Promise<string[] | Position> {
  if (names.length > 1) return names.map((name) => join(at.folder, name))
  const path = names[0] ? join(at.folder, names[0]) : pathOf(at.folder, at.text)
  const found = await statOf(path)
  if (task.folders) return found?.isDirectory() ? [path] : { ...at, problem: 'There is no such folder.' }
  if (path === at.folder) return { ...at, problem: task.save ? 'Give the file a name.' : 'Choose a file.' }
  if (found?.isDirectory()) return { folder: path, text: '' }
  if (!task.save) return found ? [path] : { ...at, problem: 'There is no such file.' }
  const replace = { title: task.title, message: 'Replace this file?', detail: path, buttons: ['Replace', 'Cancel'] }
  return !found || (await askIn(win, { ...replace, defaultButton: 1 })) === 0 ? [path] : at
}

async function browse(win: Win, task: Task): Promise<string[]> {
  const { title, save, folders = false, multiple = false } = task
  const fixed = {
    title,
    mainButton: task.buttonLabel ?? (save ? 'Save' : 'Open'),
    fieldLabel: folders ? 'Folder' : 'Name',
    places: await listPlaces(),
    choosesFolder: folders,
    choosesSeveral: multiple && !save,
    makesFolders: save || folders,
  }
  for (let at = await firstPosition(task); ;) {
    const entries = await listFolder(at.folder, task).catch(() => null)
    const problem = at.problem ?? (entries ? '' : "This folder can't be read.")
    const view = { ...fixed, trail: trailTo(at.folder), entries: entries ?? [], text: at.text, problem }
    const action = await drawIn(win, { title, styles: fileBrowserStyles, draw: drawFileBrowser }, view)
    if (action.kind === 'cancel') return []
    if (action.kind === 'choose') {
      const next = await judge(win, task, { folder: at.folder, text: action.text }, action.names)
      if (Array.isArray(next)) return next
      at = next
      continue
    }
    const [folder, text] = [resolve(at.folder, action.to), save ? action.text : '']
    const isThere =
      action.kind === 'go' ||
      (await mkdir(folder, { recursive: true }).then(
        () => true,
        () => false,
      ))
    at = isThere ? { folder, text } : { folder: at.folder, text, problem: "The folder can't be made here." }
  }
}

/** For a desktop that has no file dialog to lend. */
export async function chooseInOwnWindow(shell: WindowOpener, ask: FileAsk & { title: string }, save: boolean) {
  const where = { size: { width: 760, height: 500 }, ...(ask.parent && { parent: ask.parent }) }
  return (await inDialogWindow(shell, where, (win) => browse(win, { ...ask, save }))) ?? []
}
