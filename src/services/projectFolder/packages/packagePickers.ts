import { download } from '../../app/download.ts'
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
const isCancelled = (error: unknown) => error instanceof DOMException && error.name === 'AbortError'

let remembered: FileHandle | null = null
/** The file that the project was last saved to or opened from. */
export const getRememberedPackageFile = (): FileHandle | null => remembered
export const forgetPackageFile = (): void => void (remembered = null)
export const canPickPackageFiles = (): boolean => Boolean(pickers().showSaveFilePicker && pickers().showOpenFilePicker)

const suggestedName = (name: string) => {
  const safe = (name || 'project').replace(/[<>:"/\\|?*]/g, '_')
  return safe.endsWith('.hesk') ? safe : `${safe}.hesk`
}
/** Loaded when it is needed: the editor starts without it. */
async function build(data: PackageProjectData, progress?: PackageProgress): Promise<Uint8Array<ArrayBuffer>> {
  const { buildProjectPackage } = await import('./singleFilePackage.ts')
  return (await buildProjectPackage(data, progress)) as Uint8Array<ArrayBuffer>
}
async function write(handle: FileHandle, data: PackageProjectData, progress?: PackageProgress): Promise<void> {
  const bytes = await build(data, progress)
  progress?.(95, 'Writing file...')
  const stream = await handle.createWritable()
  try {
    await stream.write(bytes)
    // Until here the old content stays.
    await stream.close()
  } catch (error) {
    await stream.abort().catch(() => {})
    throw error
  }
  progress?.(100, 'Saved!')
}
async function downloadPackage(data: PackageProjectData, name: string, progress?: PackageProgress): Promise<void> {
  const bytes = await build(data, progress)
  download(new Blob([bytes], { type: 'application/x-hesk' }), name)
}

/** The dialog opens first: browsers allow it only right after the user's click. Null when cancelled. */
export async function saveProjectPackageWithPicker(
  data: PackageProjectData,
  name?: string,
  progress?: PackageProgress,
): Promise<FileHandle | null> {
  const wanted = suggestedName(name ?? data.name)
  const pick = pickers().showSaveFilePicker
  if (!pick || !canPickPackageFiles()) {
    await downloadPackage(data, wanted, progress)
    return null
  }
  progress?.(0, 'Opening save dialog...')
  try {
    const handle = await pick({ suggestedName: wanted, types })
    await write(handle, data, progress)
    remembered = handle
    return handle
  } catch (error) {
    if (isCancelled(error)) return null
    throw error
  }
}

export async function saveProjectPackageToHandle(
  data: PackageProjectData,
  handle: FileHandle,
  progress?: PackageProgress,
): Promise<boolean> {
  try {
    const wanted: Permission = { mode: 'readwrite' }
    const isAllowed =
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
    input.addEventListener('cancel', () => resolve(null))
    input.click()
  })
}
/** Null when cancelled. */
export async function pickProjectPackageFile(): Promise<{ file: File; handle: FileHandle | null } | null> {
  const pick = pickers().showOpenFilePicker
  try {
    const handle = pick && (await pick({ types, multiple: false }))[0]
    if (handle) {
      remembered = handle
      return { file: await handle.getFile(), handle }
    }
  } catch (error) {
    if (isCancelled(error)) return null
    console.warn('File System Access API failed, falling back to input element:', error)
  }
  const file = await chooseFile()
  return file && { file, handle: null }
}
