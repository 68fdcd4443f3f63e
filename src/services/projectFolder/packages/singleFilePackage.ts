import { toDataUrl } from '../assets/assetSources.ts'
import { getExtensionFromMimeType, getMimeTypeFromFilename } from '../assets/mediaTypes.ts'
import { isRecord } from '../../../model/equality.ts'
import { createPackageProjectId } from '../../../model/ids.ts'
import { openArchive, packFiles, type Archive } from './archive.ts'
import {
  addressAt,
  collectProjectImages,
  fetchImageBlob,
  forgetOriginalPictures,
  type ImagePlace,
} from './packageImages.ts'

/** The editor's whole state of a project, as one record. */
export interface PackageProjectData {
  id: string
  name: string
  createdAt: number
  updatedAt: number
  [field: string]: unknown
}
interface PackageManifest {
  version: number
  type: 'hesk-project'
  createdAt: number
  exportedFrom: string
}
/** The path of each picture, by the place that shows it. */
type ImageMapping = Record<string, string>
export type PackageProgress = (percent: number, message: string) => void
const formatVersion = 1
/** The package is built in the editor's memory. */
const mostMediaBytes = 2 ** 30
const mappingPath = 'assets/image-mapping.json'
const encode = (value: unknown) => new TextEncoder().encode(JSON.stringify(value, null, 2))

function typeOf(blob: Blob, address: string): string {
  if (blob.type && blob.type !== 'application/octet-stream') return blob.type
  return /^data:([^;,]+)/.exec(address)?.[1] ?? 'image/png'
}

/** Stores each picture once and answers where the picture of each place went. */
async function storeImages(places: ImagePlace[], entries: Record<string, Uint8Array>, progress?: PackageProgress) {
  const paths = new Map<string, string | null>()
  const mapping: ImageMapping = {}
  let stored = 0
  let bytes = 0
  for (const [index, place] of places.entries()) {
    const address = addressAt(place)!
    if (!paths.has(address)) {
      const blob = await fetchImageBlob(address)
      const path = blob && `assets/images/asset_${stored}.${getExtensionFromMimeType(typeOf(blob, address))}`
      bytes += blob?.size ?? 0
      if (bytes > mostMediaBytes)
        throw new Error('This project has more than 1 GB of media. Use "Export Package..." to make one file of it.')
      if (path) {
        entries[path] = new Uint8Array(await blob.arrayBuffer())
        stored++
      }
      paths.set(address, path)
    }
    const path = paths.get(address)
    if (path) mapping[place.key] = path
    else console.warn(`Failed to save image: ${place.key}`)
    const done = index + 1
    if (done % 10 === 0)
      progress?.(15 + (40 * done) / places.length, `Processing images (${done}/${places.length}, ${stored} unique)...`)
  }
  return mapping
}

/** One file that holds the project and all of its pictures. */
export async function buildProjectPackage(data: PackageProjectData, progress?: PackageProgress): Promise<Uint8Array> {
  progress?.(0, 'Preparing project data...')
  const manifest: PackageManifest = {
    version: formatVersion,
    type: 'hesk-project',
    createdAt: Date.now(),
    exportedFrom: 'hesk-editor',
  }
  const entries: Record<string, Uint8Array> = { 'manifest.json': encode(manifest) }
  progress?.(5, 'Extracting images from layers...')
  const copy = JSON.parse(JSON.stringify(data)) as PackageProjectData
  const places = collectProjectImages(copy)
  progress?.(15, 'Collecting unique images...')
  const mapping = await storeImages(places, entries, progress)
  progress?.(55, 'Creating project data...')
  for (const { key, holder, field } of places) if (mapping[key]) holder[field] = `file://${mapping[key]}`
  forgetOriginalPictures(copy)
  progress?.(70, 'Saving project data...')
  Object.assign(entries, { 'project.hesk': encode(copy), [mappingPath]: encode(mapping) })
  progress?.(80, 'Compressing file...')
  const bytes = new Uint8Array(await (await packFiles(entries)).arrayBuffer())
  progress?.(100, 'Complete!')
  return bytes
}

async function readJson<T>(archive: Archive, name: string): Promise<T | null> {
  const bytes = archive.names.includes(name) ? await archive.read(name) : null
  return bytes && (JSON.parse(new TextDecoder().decode(bytes)) as T)
}
async function checkManifest(archive: Archive): Promise<void> {
  const manifest = await readJson<Partial<PackageManifest>>(archive, 'manifest.json')
  if (!manifest) throw new Error('Invalid .hesk file: missing manifest.json')
  const { type, version = 0 } = manifest
  if (type !== 'hesk-project') throw new Error(`Invalid file type: expected 'hesk-project', got '${type}'`)
  if (version > formatVersion)
    console.warn(
      `File version ${version} is newer than supported version ${formatVersion}. Some features may not work.`,
    )
}

/** A picture's address outlives the window, so that the next save still has the bytes. A film is too long for one. */
const toAddress = (bytes: Uint8Array, type: string): string =>
  type.startsWith('video/')
    ? URL.createObjectURL(new Blob([bytes as Uint8Array<ArrayBuffer>], { type }))
    : toDataUrl(bytes, type)

async function restoreImages(archive: Archive, progress?: PackageProgress): Promise<Map<string, string>> {
  const paths = Object.values((await readJson<ImageMapping>(archive, mappingPath)) ?? {})
  const addresses = new Map<string, string>()
  for (const [index, path] of paths.entries()) {
    const bytes = archive.names.includes(path) && !addresses.has(`file://${path}`) ? await archive.read(path) : null
    if (bytes) {
      const type = path.includes('.') ? getMimeTypeFromFilename(path) : 'image/png'
      addresses.set(`file://${path}`, toAddress(bytes, type))
    }
    if (index % 10 === 0)
      progress?.(30 + (50 * index) / paths.length, `Loading images (${index + 1}/${paths.length})...`)
  }
  return addresses
}
function replaceAddresses(value: unknown, addresses: ReadonlyMap<string, string>): unknown {
  if (typeof value === 'string') return addresses.get(value) ?? value
  if (Array.isArray(value)) return value.map((item) => replaceAddresses(item, addresses))
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, replaceAddresses(item, addresses)]))
}

export async function readProjectPackage(file: Blob, progress?: PackageProgress): Promise<PackageProjectData> {
  progress?.(0, 'Reading file...')
  const archive = await openArchive(new Uint8Array(await file.arrayBuffer()))
  progress?.(10, 'Checking file format...')
  await checkManifest(archive)
  progress?.(20, 'Loading project data...')
  const data = await readJson<PackageProjectData>(archive, 'project.hesk')
  if (!data) throw new Error('Invalid .hesk file: missing project.hesk')
  progress?.(30, 'Loading images...')
  const addresses = await restoreImages(archive, progress)
  progress?.(80, 'Restoring image references...')
  const restored = replaceAddresses(data, addresses) as PackageProjectData
  progress?.(90, 'Finalizing...')
  const now = Date.now()
  const project = { ...restored, id: createPackageProjectId(), createdAt: now, updatedAt: now }
  progress?.(100, 'Complete!')
  return project
}
