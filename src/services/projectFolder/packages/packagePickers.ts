/*
 * Finds out where a package is saved or opened, and falls back to a download or a file input where
 * the browser has no pickers. A save gets its target first, then build gathers the data and makes
 * the bytes, and write puts them into a host's path or a browser's handle. The file last chosen is
 * kept in one variable of the module, from which a caller can take it to save again without a
 * dialog.
 */
import { download } from '../../app/download.ts'
import { hasHost } from '../../app/hasHost.ts'
import { askWhereToSave, rememberFolderOf } from '../../app/saveLocation.ts'
import type { PackageProgress, PackageProjectData } from './singleFilePackage.ts'

type Permission = { mode: 'readwrite' }
/** Not every browser can ask. */
type FileHandle = FileSystemFileHandle & {
  queryPermission?(wanted: Permission): Promise<PermissionState>
  requestPermission?(wanted: Permission): Promise<PermissionState>
}
interface PickerOptions {
  suggestedName?: string
  types: { description: string; accept: Record<string, string[]> }[]
  multiple?: boolean
}
type Pickers = {
  showSaveFilePicker?: (options: PickerOptions) => Promise<FileHandle>
  showOpenFilePicker?: (options: PickerOptions) => Promise<FileHandle[]>
}
const pickers = () => globalThis as Pickers
const types = [{ description: 'Hesk Project', accept: { 'application/x-hesk': ['.hesk'] } }]
/**
 * A browser's picker rejects with an AbortError when the user closes it.
 */
const isCancelled = (error: unknown) => error instanceof DOMException && error.name === 'AbortError'

/** A path that the host's dialog answered, or a browser's handle. */
type PackageFile = FileHandle | string
/** The data, or the work that gathers them once the place is chosen. */
type PackageSource = PackageProjectData | (() => Promise<PackageProjectData>)

/**
 * Set by a save dialog whose file was written and by the open picker. Saving straight to a handle
 * leaves it as it is.
 */
let remembered: PackageFile | null = null
/** The file that the project was last saved to or opened from. */
export const getRememberedPackageFile = (): PackageFile | null => remembered
export const forgetPackageFile = (): void => void (remembered = null)
/**
 * With a host the browser's pickers don't matter for saving, since pickTarget asks the host's
 * dialog.
 */
export const canPickPackageFiles = (): boolean =>
  hasHost() || Boolean(pickers().showSaveFilePicker && pickers().showOpenFilePicker)

/**
 * "Easter: 2026" becomes "Easter_ 2026.hesk", an empty name "project.hesk", and "a.hesk" stays as
 * it is.
 */
const suggestedName = (name: string) => {
  const safe = (name || 'project').replace(/[<>:"/\\|?*]/g, '_')
  return safe.endsWith('.hesk') ? safe : `${safe}.hesk`
}
/** Loaded when it is needed: the editor starts without it. */
async function build(source: PackageSource, progress?: PackageProgress): Promise<Uint8Array<ArrayBuffer>> {
  const { buildProjectPackage } = await import('./singleFilePackage.ts')
  const data = typeof source === 'function' ? await source() : source
  return (await buildProjectPackage(data, progress)) as Uint8Array<ArrayBuffer>
}
async function writeToHandle(handle: FileHandle, bytes: Uint8Array<ArrayBuffer>): Promise<void> {
  const stream = await handle.createWritable()
  try {
    await stream.write(bytes)
    // Until here the old content stays.
    await stream.close()
  } catch (error) {
    // Throws away what was written so far. An error of abort itself is swallowed, so that the
    // caller gets the first one.
    await stream.abort().catch(() => {})
    throw error
  }
}
async function write(file: PackageFile, data: PackageSource, progress?: PackageProgress): Promise<void> {
  // The whole package is in memory before anything is written, so a failure in gathering or
  // packing opens no stream.
  const bytes = await build(data, progress)
  progress?.(95, 'Writing file...')
  if (typeof file === 'string') await globalThis.desktopAPI!.fs.writeFile(file, bytes)
  else await writeToHandle(file, bytes)
  progress?.(100, 'Saved!')
}
async function pickTarget(name: string): Promise<PackageFile | null> {
  // Without a host this counts on the caller having asked canPickPackageFiles first.
  if (!hasHost()) return pickers().showSaveFilePicker!({ suggestedName: name, types })
  const path = await askWhereToSave({ title: 'Save As', name, kind: 'Hesk Project', ending: 'hesk' })
  if (path) rememberFolderOf(path)
  return path
}
async function downloadPackage(data: PackageSource, name: string, progress?: PackageProgress): Promise<void> {
  const bytes = await build(data, progress)
  download(new Blob([bytes], { type: 'application/x-hesk' }), name)
}

/** The dialog opens first: browsers allow it only right after the user's click. Null when cancelled. */
export async function saveProjectPackageWithPicker(
  data: PackageSource,
  name?: string,
  progress?: PackageProgress,
): Promise<PackageFile | null> {
  // Work that is still to run has no name yet, so without a given one the dialog suggests
  // "project.hesk".
  const wanted = suggestedName(name ?? (typeof data === 'function' ? '' : data.name))
  if (!canPickPackageFiles()) {
    await downloadPackage(data, wanted, progress)
    // The download left no handle to return, so null does not prove that the user cancelled.
    return null
  }
  progress?.(0, 'Opening save dialog...')
  try {
    const handle = await pickTarget(wanted)
    if (!handle) return null
    await write(handle, data, progress)
    // Only after the write: a save that fails keeps the file remembered before.
    remembered = handle
    return handle
  } catch (error) {
    // The try also spans gathering and writing, so an AbortError from there ends as null too.
    if (isCancelled(error)) return null
    throw error
  }
}

/**
 * Answers false for a refused permission as well as for a failed write, where the save with a
 * dialog throws.
 */
export async function saveProjectPackageToHandle(
  data: PackageSource,
  handle: PackageFile,
  progress?: PackageProgress,
): Promise<boolean> {
  try {
    const wanted: Permission = { mode: 'readwrite' }
    // A path needs no permission, and a browser that can't be asked is simply tried. Otherwise the
    // user is asked only if the permission isn't granted already.
    const isAllowed =
      typeof handle === 'string' ||
      !handle.queryPermission ||
      (await handle.queryPermission(wanted)) === 'granted' ||
      (await handle.requestPermission?.(wanted)) === 'granted'
    if (!isAllowed) return false
    await write(handle, data, progress)
    return true
  } catch (error) {
    console.error('Failed to save to file handle:', error)
    return false
  }
}

function chooseFile(): Promise<File | null> {
  return new Promise((resolve) => {
    const input = Object.assign(document.createElement('input'), { type: 'file', accept: '.hesk' })
    input.addEventListener('change', () => resolve(input.files?.[0] ?? null))
    // Without this the promise would stay open after the user closes the dialog, and the caller
    // would wait forever.
    input.addEventListener('cancel', () => resolve(null))
    input.click()
  })
}
/** Null when cancelled. */
export async function pickProjectPackageFile(): Promise<{ file: File; handle: FileHandle | null } | null> {
  const pick = pickers().showOpenFilePicker
  try {
    // Without the picker this is undefined, and the file input below takes over.
    const handle = pick && (await pick({ types, multiple: false }))[0]
    if (handle) {
      remembered = handle
      return { file: await handle.getFile(), handle }
    }
  } catch (error) {
    // Must end here: going on would open a second dialog right after the user closed the first.
    if (isCancelled(error)) return null
    console.warn('File System Access API failed, falling back to input element:', error)
  }
  const file = await chooseFile()
  return file && { file, handle: null }
}
