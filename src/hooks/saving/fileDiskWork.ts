import { deleteCollabSidecar, moveCollabSidecar } from '../../services/collabDocument/sidecar.ts'
import { freeName, storeFileFilename } from '../../services/projectFolder/fileNames.ts'
import type { DocumentFile, HeskFile, StoreFile } from '../../model/records.ts'
import { fileWriteKey } from '../../services/projectFolder/project/fileWriteChain.ts'
import {
  getProjectFileService,
  type ProjectFileService,
} from '../../services/projectFolder/project/ProjectFileService.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import type { StorageBackend } from '../../services/projectFolder/storage/storageBackend.ts'
import type { EditorGet, EditorSet } from '../editorStore/state.ts'
import { filePlaced, forgetFileTurns, holdFileWrites, inTurnOfPath } from './fileTurns.ts'
import { refuseGoneFolder } from './goneFolder.ts'
import { isFileContentConfirmed } from './loadedFiles.ts'
import { recordAutoSaveError, saveState } from './saveState.ts'
import { savingPorts } from './savingPorts.ts'

type Store = { set: EditorSet; get: EditorGet }

const folderOf = (filename: string) => filename.slice(0, filename.lastIndexOf('/') + 1)
async function namesOnDisk(project: StorageBackend, filename: string): Promise<string[]> {
  const folder = folderOf(filename)
  const entries = await project.listDirectory?.(`files/${folder}`.replace(/\/$/, '')).catch(() => [])
  return (entries ?? []).map((entry) => folder + entry.name)
}

/**
 * A file name that neither the project's list nor the store nor the disk knows, whatever its letter case. `own` is the
 * name that the file has there: it may take it again with other capitals.
 */
async function findFreeFilename(
  get: EditorGet,
  service: ProjectFileService,
  file: StoreFile,
  own?: string,
): Promise<string> {
  const others = get().files.filter((one) => one.id !== file.id)
  const listed = service.manifest?.files.filter((entry) => entry.id !== file.id) ?? []
  const taken = [
    ...others.map(storeFileFilename),
    ...listed.map((entry) => entry.filename),
    ...(await namesOnDisk(service.getProjectBackend(), file.filename)),
  ]
  return freeName(
    file.filename,
    taken.filter((name) => name !== own),
  )
}

const setFilename = ({ set }: Store, fileId: string, filename: string) =>
  set((state) => ({ files: state.files.map((file) => (file.id === fileId ? { ...file, filename } : file)) }))

/** Names are given one at a time: two new files must not find the same one free. */
let naming: Promise<unknown> = Promise.resolve()
function inNameOrder<T>(job: () => Promise<T>): Promise<T> {
  const turn = naming.then(job)
  naming = turn.catch(() => {})
  return turn
}

interface Place {
  /**
   * The file's name on disk now; null while it has none. The store may give it one that is another file's, until the
   * move has found it taken.
   */
  filename: string | null
  jobs: number
}
const places = new Map<string, Place>()
/** New files that are on no disk yet, with how to put them there. */
const creations = new Map<string, () => Promise<unknown>>()
/** When the project closes: on a silent drive its work never ends, and the next project would wait for it. */
export function forgetDiskWork(): void {
  creations.clear()
  places.clear()
  naming = Promise.resolve()
  forgetFileTurns()
}

/** Runs a change of the file's place after those that were asked for before, in the project that is open now. */
function changePlace<T>(file: StoreFile, filename: string, job: (place: Place) => Promise<T>): Promise<T> {
  const service = getProjectFileService()
  const { session } = service
  const place = places.get(file.id) ?? { filename: creations.has(file.id) ? null : filename, jobs: 0 }
  places.set(file.id, place)
  place.jobs++
  return inNameOrder(async () => {
    try {
      if (service.session !== session) throw new Error('The project was closed before the file was written')
      return await job(place)
    } finally {
      place.jobs--
      if (!place.jobs) places.delete(file.id)
    }
  })
}
/** A newer name in the store is the next job's. */
const showName = (store: Store, fileId: string, place: Place, filename: string) => {
  if (place.jobs === 1) setFilename(store, fileId, filename)
}

/** There the service passes over every write without a word, and the file would count as saved. */
function refuseReadOnly(service: ProjectFileService): void {
  if (service.isReadOnly()) throw new Error('This project can only be read')
}

async function createFile(store: Store, fileId: string, place: Place, readContent: ReadContent): Promise<void> {
  const service = getProjectFileService()
  const { session } = service
  const file = store.get().files.find((one) => one.id === fileId)
  if (!file) return
  await refuseGoneFolder(service)
  refuseReadOnly(service)
  const filename = await findFreeFilename(store.get, service, file)
  if (filename !== file.filename) showName(store, fileId, place, filename)
  const content = await readContent()
  if (service.session !== session) throw new Error('The project was closed before the file was written')
  await inTurnOfPath(service, filename, () => service.writeFile(filename, content, { newIdentity: true }))
  place.filename = filename
  creations.delete(fileId)
  service.addFileToManifest(filename, file.fileType, undefined, fileId)
  await service.saveManifest()
}

type ReadContent = () => Promise<HeskFile | DocumentFile>
/** Puts a new file into the project's folder and list, under a name that nothing has. Its first save waits for it. */
export function createOnDisk(store: Store, file: StoreFile, readContent: ReadContent): void {
  const service = getProjectFileService()
  const { session } = service
  if (service.projectPath === null) return
  const create = ({ isRetry = true } = {}) => {
    const write = async (place: Place) => {
      await createFile(store, file.id, place, readContent)
      // Edits since the first attempt are not in this content.
      if (isRetry && isFileContentConfirmed(file.id)) saveState.markDirty(file.id)
      return true
    }
    const work = saveState.save(file.id, () => changePlace(file, file.filename, write), '')
    holdFileWrites(file.id, work)
    return work
  }
  creations.set(file.id, create)
  // Until it is on disk nobody may be told that everything is saved.
  saveState.markDirty(file.id)
  create({ isRetry: false }).catch((error: unknown) => {
    if (service.session !== session) return
    recordAutoSaveError(file.id, error, `Creating "${file.name}"`)
    store.get().triggerAutoSave()
  })
}

/** Before a save: written under the name that it only wants, a new file could replace another one. */
export async function createIfMissing(fileId: string): Promise<void> {
  await filePlaced(fileId)
  await creations.get(fileId)?.()
}

/** What the operator changes in a presentation that the console has loaded is saved by its path. */
function followInConsole({ get, set }: Store, folder: string, from: string, to: string): void {
  const { ovcActivePresentationFilePath: path } = get()
  if (path && fileWriteKey(path) === fileWriteKey(folder + from)) set({ ovcActivePresentationFilePath: folder + to })
}

/** Moves a file to the name that the store gives it already. When that fails, the store takes the old name back. */
export function renameOnDisk(store: Store, file: StoreFile, oldFilename: string): void {
  const service = getProjectFileService()
  if (service.projectPath === null || file.isDraft) return
  const work = changePlace(file, oldFilename, async (place) => {
    const from = place.filename
    if (from === null) return
    let filename = from
    try {
      refuseReadOnly(service)
      filename = await findFreeFilename(store.get, service, file, from)
      await inTurnOfPath(service, from, () => service.renameFile(from, filename))
      place.filename = filename
      followInConsole(store, `${service.projectPath}/files/`, from, filename)
    } catch (error) {
      console.warn(`[renameFile] "${from}" keeps its name on disk:`, error)
      return showName(store, file.id, place, from)
    }
    if (filename !== file.filename) showName(store, file.id, place, filename)
    await moveCollabSidecar(service.getProjectBackend(), `files/${from}`, `files/${filename}`).catch(() => {})
    service.removeFileFromManifest(from)
    service.addFileToManifest(filename, file.fileType, undefined, file.id)
    await service.saveManifest()
  })
  holdFileWrites(
    file.id,
    work.catch((error: unknown) => console.warn('[renameFile] file list not saved:', error)),
  )
}

export function deleteOnDisk(file: StoreFile): void {
  const service = getProjectFileService()
  if (service.projectPath === null || file.isDraft) return
  const work = changePlace(file, storeFileFilename(file), async ({ filename }) => {
    creations.delete(file.id)
    if (filename === null) return
    refuseReadOnly(service)
    await inTurnOfPath(service, filename, async () => {
      // First: a file that the list lacks comes back with the next opening, one that only the list has can't be opened.
      service.removeFileFromManifest(filename)
      await service.saveManifest()
      await service.deleteFile(filename)
      await deleteCollabSidecar(service.getProjectBackend(), `files/${filename}`).catch(() => {})
      await savingPorts.media.sweepExportCaches(getCurrentProjectService())
    })
  })
  holdFileWrites(file.id, work)
  work.catch((error: unknown) => console.warn(`[deleteFile] "${file.name}" is still on disk:`, error))
}
