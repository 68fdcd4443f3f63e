import { deleteCollabSidecar, moveCollabSidecar } from '../../services/collabDocument/sidecar.ts'
import { freeName, storeFileFilename } from '../../services/projectFolder/fileNames.ts'
import type { DocumentFile, HeskFile, StoreFile } from '../../services/projectFolder/model/records.ts'
import {
  getProjectFileService,
  type ProjectFileService,
} from '../../services/projectFolder/project/ProjectFileService.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import type { StorageBackend } from '../../services/projectFolder/storage/storageBackend.ts'
import type { EditorGet, EditorSet } from '../editorStore/state.ts'
import { holdFileWrites, inTurnOfPath } from './fileTurns.ts'
import { refuseGoneFolder } from './goneFolder.ts'
import { projectInstance } from './loadedFiles.ts'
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
  /** The file's name on disk now. The store may give it one that is another file's, until the move has found it taken. */
  filename: string
  jobs: number
}
const places = new Map<string, Place>()

/** Runs a change of the file's place after those that were asked for before, in the project that is open now. */
function changePlace(file: StoreFile, filename: string, job: (place: Place) => Promise<void>): Promise<void> {
  const service = getProjectFileService()
  const project = projectInstance(service)
  const place = places.get(file.id) ?? { filename, jobs: 0 }
  places.set(file.id, place)
  place.jobs++
  return inNameOrder(async () => {
    try {
      if (projectInstance(service) !== project) throw new Error('The project was closed before the file was written')
      await job(place)
    } finally {
      place.jobs--
      if (!place.jobs) places.delete(file.id)
    }
  })
}
/** A newer name in the store is the next job's. */
const showPlace = (store: Store, fileId: string, place: Place) => {
  if (place.jobs === 1) setFilename(store, fileId, place.filename)
}

/** Puts a new file into the project's folder and list, under a name that nothing has. Its first save waits for it. */
export function createOnDisk(store: Store, file: StoreFile, readContent: () => Promise<HeskFile | DocumentFile>): void {
  const service = getProjectFileService()
  if (service.projectPath === null) return
  const project = projectInstance(service)
  const work = changePlace(file, file.filename, async (place) => {
    await refuseGoneFolder(service)
    const filename = (place.filename = await findFreeFilename(store.get, service, file))
    if (filename !== file.filename) showPlace(store, file.id, place)
    const content = await readContent()
    if (projectInstance(service) !== project) throw new Error('The project was closed before the file was written')
    await inTurnOfPath(service, filename, () => service.writeFile(filename, content, { newIdentity: true }))
    service.addFileToManifest(filename, file.fileType, undefined, file.id)
    await service.saveManifest()
  })
  holdFileWrites(file.id, work)
  work.catch((error: unknown) => {
    // The next save writes it whole; opening the project lists it.
    recordAutoSaveError(file.id, error, `Creating "${file.name}"`)
    saveState.markDirty(file.id)
    store.get().triggerAutoSave()
  })
}

/** Moves a file to the name that the store gives it already. When that fails, the store takes the old name back. */
export function renameOnDisk(store: Store, file: StoreFile, oldFilename: string): void {
  const service = getProjectFileService()
  if (service.projectPath === null || file.isDraft) return
  const work = changePlace(file, oldFilename, async (place) => {
    const from = place.filename
    try {
      const filename = await findFreeFilename(store.get, service, file, from)
      await inTurnOfPath(service, from, () => service.renameFile(from, filename))
      place.filename = filename
    } catch (error) {
      console.warn(`[renameFile] "${from}" keeps its name on disk:`, error)
      return showPlace(store, file.id, place)
    }
    const { filename } = place
    if (filename !== file.filename) showPlace(store, file.id, place)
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
  const work = changePlace(file, storeFileFilename(file), ({ filename }) =>
    inTurnOfPath(service, filename, async () => {
      await service.deleteFile(filename)
      await deleteCollabSidecar(service.getProjectBackend(), `files/${filename}`).catch(() => {})
      service.removeFileFromManifest(filename)
      await service.saveManifest()
      await savingPorts.media.sweepExportCaches(getCurrentProjectService())
    }),
  )
  holdFileWrites(file.id, work)
  work.catch((error: unknown) => console.warn(`[deleteFile] "${file.name}" is still on disk:`, error))
}
