import type { ProjectManifest } from '../../../model/records.ts'
import type { ProjectFileRecord } from '../../../../bridge/areas/project.ts'
import { digestBytes } from '../contentDigest.ts'
import { foldName, freeName } from '../fileNames.ts'
import { PROJECT_FOLDERS } from '../project/projectLayout.ts'
import { findManifestFilename, listHeskFilesRecursive } from '../projectListing.ts'
import {
  atomicWriteFile,
  listFileVersions,
  moveFileVersions,
  restoreFileVersion,
  stripNullAttrsReplacer,
  versionedWrite,
} from '../versionedFileWriter.ts'
import { currentStorageBackend } from './currentStorageBackend.ts'
import type { ProjectFileApi } from './projectFileApi.ts'
import { parseJson } from './readRecord.ts'
import {
  hasParentSegment,
  joinStoragePath,
  jsonText,
  normalizeStoragePath,
  type StorageBackend,
} from './storageBackend.ts'
import { toVersionedFs } from './versionedFs.ts'

const refusal = 'Access denied: path escapes the project'
const escapes = (...paths: string[]) => paths.some(hasParentSegment)
function refuseEscape(...paths: string[]): void {
  if (escapes(...paths)) throw new Error(refusal)
}

function makePlace(backend: StorageBackend) {
  const at = joinStoragePath
  const fs = toVersionedFs(backend)
  const list = async (folder: string) => (await backend.listDirectory?.(at(folder))) ?? []
  const fileNames = async (folder: string) =>
    (await list(folder)).filter((entry) => entry.type === 'file').map((entry) => entry.name)
  const read = async (...parts: string[]) => (escapes(...parts) ? null : backend.readFile(at(...parts)))
  const readJson = async <T>(...parts: string[]) =>
    parseJson<T>(await read(...parts).catch(() => null), parts.join('/'))
  return { backend, at, fs, list, fileNames, read, readJson }
}
type Place = ReturnType<typeof makePlace>

const projectArea = ({ backend, at, fs, list, fileNames, readJson }: Place): ProjectFileApi['project'] => ({
  async readManifest(projectPath) {
    const name = escapes(projectPath) ? undefined : findManifestFilename(await fileNames(projectPath).catch(() => []))
    return name ? readJson<ProjectManifest>(projectPath, name) : null
  },
  async writeManifest(projectPath, data) {
    refuseEscape(projectPath)
    const name = findManifestFilename(await fileNames(projectPath)) ?? 'project.hesk'
    await versionedWrite(fs, at(projectPath, name), jsonText(data))
  },
  async create(parentPath, name) {
    refuseEscape(parentPath, name)
    const folder = at(parentPath, name)
    for (const below of ['', ...PROJECT_FOLDERS]) await backend.createDirectory?.(at(folder, below))
    return folder
  },
  async listFiles(projectPath) {
    if (escapes(projectPath)) return []
    const entries = async (folder: string) =>
      (await list(folder)).map((entry) => ({ name: entry.name, isDirectory: entry.type === 'directory' }))
    return listHeskFilesRecursive(entries, at(projectPath, 'files'))
  },
})

const heskfileArea = ({ at, fs, readJson }: Place): ProjectFileApi['heskfile'] => ({
  read: (path) => readJson<ProjectFileRecord>(path),
  async write(path, data) {
    refuseEscape(path)
    const content = data instanceof Uint8Array ? data : JSON.stringify(data, stripNullAttrsReplacer, 2)
    await versionedWrite(fs, at(path), content)
  },
  async rename(from, to) {
    refuseEscape(from, to)
    if (foldName(at(from)) !== foldName(at(to)) && (await fs.fileExists(to)))
      throw new Error(`Cannot rename: "${to}" already exists`)
    await fs.rename(from, to)
    await moveFileVersions(fs, at(from), at(to)).catch(() => {})
  },
  async delete(path) {
    if (!escapes(path)) await fs.deleteFile(path)
  },
  listVersions: async (path) => (escapes(path) ? [] : listFileVersions(fs, at(path))),
  async restoreVersion(path, versionId) {
    refuseEscape(path, versionId)
    await restoreFileVersion(fs, at(path), versionId)
  },
})

const assetArea = ({ backend, at, read, fileNames }: Place): ProjectFileApi['asset'] => ({
  import: () => Promise.reject(new Error('Importing from a file path requires the desktop app')),
  async importBuffer(projectPath, fileName, data) {
    if (escapes(projectPath, fileName)) return ''
    const folder = at(projectPath, 'assets')
    await backend.createDirectory?.(folder)
    const wanted = normalizeStoragePath(fileName)
    const known = await backend.readFile(at(folder, wanted))
    if (known && (await digestBytes(known)) === (await digestBytes(data))) return `../assets/${wanted}`
    const taken = await fileNames(folder)
    const name = known || (await backend.fileExists(at(folder, wanted))) ? freeName(wanted, [wanted, ...taken]) : wanted
    await backend.writeFile(at(folder, name), data)
    return `../assets/${name}`
  },
  readAsBlob: (path) => read(path),
  list: async (projectPath) => (escapes(projectPath) ? [] : fileNames(at(projectPath, 'assets'))),
  exists: async (projectPath, fileName) =>
    !escapes(projectPath, fileName) && backend.fileExists(at(projectPath, 'assets', fileName)),
})

async function listBelow({ at, list }: Place, root: string, folder: string): Promise<string[]> {
  const found: string[] = []
  for (const { name, type } of await list(at(root, folder)).catch(() => [])) {
    const path = at(folder, name)
    if (type === 'file') found.push(path)
    else found.push(...(await listBelow({ at, list } as Place, root, path)))
  }
  return found
}

const previewArea = (place: Place): ProjectFileApi['preview'] => ({
  async write(projectPath, name, data) {
    refuseEscape(projectPath, name)
    await place.backend.writeFile(place.at(projectPath, 'previews', name), data)
  },
  read: (projectPath, name) => place.read(projectPath, 'previews', name).catch(() => null),
  async list(projectPath, subPath = '') {
    if (escapes(projectPath, subPath)) return []
    return listBelow(place, place.at(projectPath, 'previews'), normalizeStoragePath(subPath))
  },
  async delete(projectPath, target) {
    const name = normalizeStoragePath(target)
    if (!name || escapes(projectPath, name)) return false
    const { backend, at } = place
    const path = at(projectPath, 'previews', name)
    try {
      if (await backend.fileExists(path)) await backend.deleteFile(path)
      else if (backend.deleteDirectory) await backend.deleteDirectory(path)
      else return false
      return true
    } catch {
      return false
    }
  },
})

const settingsArea = ({ fs, at, readJson }: Place): ProjectFileApi['settings'] => ({
  read: (projectPath, name) => readJson(projectPath, 'settings', name),
  async write(projectPath, name, value) {
    refuseEscape(projectPath, name)
    await atomicWriteFile(fs, at(projectPath, 'settings', name), jsonText(value))
  },
})

/** The host's file areas over a page's own storage, for pages that run without the host or on another place. */
export function createWebProjectApi(backend: StorageBackend = currentStorageBackend()): ProjectFileApi {
  const place = makePlace(backend)
  return {
    project: projectArea(place),
    heskfile: heskfileArea(place),
    asset: assetArea(place),
    preview: previewArea(place),
    settings: settingsArea(place),
    backend,
  }
}
