import { assetPathFromSrc } from '../../services/projectFolder/assets/assetSources.ts'
import { fileNameForName, freeName } from '../../services/projectFolder/fileNames.ts'
import { withKeyLock } from '../../services/projectFolder/project/projectPathLock.ts'
import { isRecord } from '../../model/equality.ts'

export interface DestinationChoice {
  kind: 'heskproject' | 'zip' | 'json'
  /** "finder": the system's file manager handed it over. */
  via?: string
  explicitTargetPath?: string | null
  openProjectPath?: string | null
  libraryProjectPath?: string | null
}
export type LooseDestination = { kind: 'project'; projectPath: string } | { kind: 'newProject' } | null

/** Null: there is no place for it yet. */
export function pickLooseHeskDestination(choice: DestinationChoice): LooseDestination {
  const { kind, via, explicitTargetPath, openProjectPath, libraryProjectPath } = choice
  if (explicitTargetPath) return { kind: 'project', projectPath: explicitTargetPath }
  if (kind === 'heskproject') return { kind: 'newProject' }
  const isHandedOver = kind === 'json' && via === 'finder'
  const projectPath = isHandedOver ? libraryProjectPath || openProjectPath : openProjectPath || libraryProjectPath
  if (projectPath) return { kind: 'project', projectPath }
  return kind === 'zip' ? { kind: 'newProject' } : null
}

export interface AssetQuery {
  names: string[]
  hashes: string[]
}
export interface LocatedAsset {
  name: string
  /** Where it lies on the host's disk. */
  path?: string
  read(): Promise<Uint8Array | null>
}
export interface LocatedAssets {
  byName: ReadonlyMap<string, LocatedAsset>
  byHash: ReadonlyMap<string, LocatedAsset>
}
export interface LooseHeskSource {
  fileName: string
  json: Record<string, unknown>
  locate(query: AssetQuery): Promise<LocatedAssets>
  /** Asked for what didn't travel with it. */
  fromContentStore?: (name: string) => Promise<Uint8Array | null>
}
export interface StoredAsset {
  hash: string
  storedName: string
}
export interface LooseHeskTarget {
  projectPath: string
  /** Null when the project can't take it. */
  importAsset(name: string, bytes: Uint8Array): Promise<StoredAsset | null>
  /** For a film that is too large for the page to read. */
  copyAsset?(name: string, path: string): Promise<StoredAsset | null>
  takenFilenames(): Promise<string[]>
  writeText(path: string, text: string): Promise<void>
  newId(): string
}
export interface LooseImportResult {
  /** Below the project's `files`. */
  filename: string
  fileId: string
  fileType?: string
  /** Names or hashes of media that were not found. */
  missing: string[]
}

type MediaRecord = Record<string, unknown> & { src?: unknown; assetHash?: unknown }
const textOf = (value: unknown) => (typeof value === 'string' && value ? value : null)
const nameOf = ({ src }: MediaRecord) => assetPathFromSrc(textOf(src))
const hashOf = ({ assetHash }: MediaRecord) => textOf(assetHash)
/** Under which it is reported missing. */
export const keyOfMedium = (medium: MediaRecord): string | null => nameOf(medium) ?? hashOf(medium)

export function listMedia(value: unknown, found: MediaRecord[] = []): MediaRecord[] {
  if (Array.isArray(value)) for (const item of value) listMedia(item, found)
  else if (isRecord(value)) {
    if (typeof value['src'] === 'string' || typeof value['assetHash'] === 'string') found.push(value)
    for (const item of Object.values(value)) listMedia(item, found)
  }
  return found
}
const distinct = (values: (string | null)[]) => [...new Set(values.filter((value) => value !== null))]

export function looseAssetQuery(document: unknown): AssetQuery {
  const media = listMedia(document)
  return { names: distinct(media.map(nameOf)), hashes: distinct(media.map(hashOf)) }
}

const nothingLocated: LocatedAssets = { byName: new Map(), byHash: new Map() }

/** By the name or hash under which the document knows them. */
async function bringMedia(query: AssetQuery, source: LooseHeskSource, target: LooseHeskTarget) {
  const brought = new Map<string, StoredAsset>()
  if (!query.names.length && !query.hashes.length) return brought
  const located = await source.locate(query).catch(() => nothingLocated)
  const store = async (asset: LocatedAsset | undefined, name: string) => {
    const own = await asset?.read().catch(() => null)
    const copied = !own && asset?.path ? await target.copyAsset?.(name, asset.path).catch(() => null) : null
    if (copied) return copied
    const bytes = own ?? (await source.fromContentStore?.(name))
    return bytes?.length ? target.importAsset(name, bytes) : null
  }
  const bring = async (key: string, asset: LocatedAsset | undefined, name: string) => {
    const stored = await store(asset, name).catch(() => null)
    if (!stored) return
    brought.set(key, stored)
    brought.set(stored.hash, stored)
  }
  for (const name of query.names) await bring(name, located.byName.get(name), name)
  for (const hash of query.hashes) {
    const asset = located.byHash.get(hash)
    if (!brought.has(hash)) await bring(hash, asset, asset?.name ?? hash)
  }
  return brought
}

/** Answers what is missing. */
function pointAtCopies(document: unknown, brought: ReadonlyMap<string, StoredAsset>): string[] {
  const missing: string[] = []
  for (const record of listMedia(document)) {
    const [name, hash] = [nameOf(record), hashOf(record)]
    const stored = brought.get(name ?? '') ?? brought.get(hash ?? '')
    if (!stored) {
      const known = keyOfMedium(record)
      if (known) missing.push(known)
      continue
    }
    if (name) record.src = `../assets/${stored.storedName}`
    if (!hash) record.assetHash = stored.hash
  }
  return missing
}

/** Puts a document that travelled alone, with the media that can be found, into a project. */
export async function importLooseHesk(source: LooseHeskSource, target: LooseHeskTarget): Promise<LooseImportResult> {
  const document = structuredClone(source.json)
  const brought = await bringMedia(looseAssetQuery(document), source, target)
  const missing = pointAtCopies(document, brought)
  const fileId = target.newId()
  document['id'] = fileId
  const name = source.fileName.replace(/\.hesk$/i, '') || textOf(document['name']) || 'Untitled'
  // Two that come at once must not find the same name free.
  const filename = await withKeyLock(`new file in ${target.projectPath}`, async () => {
    const free = freeName(fileNameForName(name), await target.takenFilenames())
    await target.writeText(`${target.projectPath}/files/${free}`, JSON.stringify(document, null, 2))
    return free
  })
  const fileType = textOf(document['type'])
  return { filename, fileId, ...(fileType && { fileType }), missing }
}
