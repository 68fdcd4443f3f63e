import type { AssetImportResult, AssetProvenance } from '../../services/projectFolder/assets/assetRecords.ts'
import type { AssetService } from '../../services/projectFolder/assets/AssetService.ts'
import { getAssetServiceForProjectPath } from '../../services/projectFolder/assets/assetServices.ts'
import { getMimeTypeFromFilename } from '../../services/projectFolder/assets/mediaTypes.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { lastSegment } from '../../services/projectFolder/library/folderPaths.ts'
import { isRecord } from '../../model/equality.ts'
import { generateUuid } from '../../model/ids.ts'
import {
  isJunkEntryPath,
  isZip,
  openArchive,
  stripCommonRoot,
  type Archive,
} from '../../services/projectFolder/packages/archive.ts'
import { registerEmbeddedFonts } from '../../services/projectFolder/packages/embeddedFontFiles.ts'
import {
  importLooseHesk,
  type AssetQuery,
  type LocatedAsset,
  type LocatedAssets,
  type LooseHeskSource,
  type LooseHeskTarget,
  type LooseImportResult,
  type StoredAsset,
} from './looseHeskImport.ts'
import type { ServiceAccess } from '../../services/orvane/client/request.ts'
import { readFromContentStore } from './contentStore.ts'

const folderOf = (path: string) => path.replace(/[\\/][^\\/]*$/, '') || '/'

function host() {
  const api = globalThis.desktopAPI
  if (!api?.fs.readDroppedFile) throw new Error('Opening a .hesk needs the desktop app.')
  return api
}
export const readLooseHesk = (path: string): Promise<Uint8Array | null> => host().fs.readDroppedFile(path)
export { isZip }

function parseDocument(fileName: string, text: string): Record<string, unknown> {
  try {
    const json: unknown = JSON.parse(text)
    if (isRecord(json)) return json
  } catch {
    // Told below.
  }
  throw new Error(`"${fileName}" isn't a Hesk file we can read`)
}

export function looseHeskSourceFromDisk(path: string, text: string): LooseHeskSource {
  const api = host()
  const readable = (found: Record<string, string>): Map<string, LocatedAsset> =>
    new Map(
      Object.entries(found).map(([key, at]) => [
        key,
        { name: lastSegment(at), path: at, read: () => api.fs.readDroppedFile(at) },
      ]),
    )
  return {
    fileName: lastSegment(path),
    json: parseDocument(lastSegment(path), text),
    async locate(query) {
      const { byName, byHash } = await api.locateLooseHeskAssets(path, query)
      return { byName: readable(byName), byHash: readable(byHash) }
    },
  }
}

async function storedNames(archive: Archive, entry: string | undefined): Promise<Map<string, string>> {
  try {
    const bytes = entry ? await archive.read(entry) : null
    const { assets = {} } = JSON.parse(new TextDecoder().decode(bytes ?? new Uint8Array())) as {
      assets?: Record<string, { storedName?: unknown }>
    }
    return new Map(Object.entries(assets).map(([hash, { storedName }]) => [hash, String(storedName)]))
  } catch {
    return new Map()
  }
}

export async function looseHeskSourcesFromZip(bytes: Uint8Array): Promise<LooseHeskSource[]> {
  const archive = await openArchive(bytes)
  const names = archive.names.filter((name) => !isJunkEntryPath(name))
  const strip = stripCommonRoot(names)
  await registerEmbeddedFonts(archive, names, strip).catch((error: unknown) => {
    console.warn('[openLooseHesks] embedded font registration failed:', error)
  })
  const entries = new Map(names.map((name) => [strip(name), name]))
  const storedNameOf = await storedNames(archive, entries.get('settings/assets.json'))
  const find = (path: string | undefined): LocatedAsset | null => {
    const entry = path && entries.get(path)
    return entry ? { name: lastSegment(path), read: () => archive.read(entry) } : null
  }
  const byHash = (hash: string) =>
    find(`assets/${storedNameOf.get(hash)}`) ??
    find([...entries.keys()].find((path) => path.startsWith(`assets/${hash}.`)))
  const collect = (keys: string[], findOne: (key: string) => LocatedAsset | null) =>
    new Map(keys.flatMap((key) => [findOne(key)].flatMap((asset) => (asset ? [[key, asset] as const] : []))))
  const locate = async (query: AssetQuery): Promise<LocatedAssets> => ({
    byName: collect(query.names, (name) => find(`assets/${name}`)),
    byHash: collect(query.hashes, byHash),
  })
  const documents = [...entries].filter(([path]) => /^files\/.+\.hesk$/i.test(path))
  return Promise.all(
    documents.map(async ([path, entry]) => {
      const text = new TextDecoder().decode((await archive.read(entry)) ?? new Uint8Array())
      return { fileName: lastSegment(path), json: parseDocument(lastSegment(path), text), locate }
    }),
  )
}

export function looseHeskTargetFor(projectPath: string, looseFolder: string): LooseHeskTarget {
  const { fs } = host()
  const folder = projectPath.replace(/[\\/]+$/, '')
  type Import = (assets: AssetService, provenance: AssetProvenance) => Promise<AssetImportResult | null>
  const store = async (name: string, bring: Import): Promise<StoredAsset | null> => {
    const assets = getAssetServiceForProjectPath(folder)
    const stored =
      assets &&
      (await bring(assets, {
        sourceOrigin: getLibraryService().sharedProjectForPath(looseFolder) ? 'shared' : 'workspace',
        sourceProjectId: lastSegment(looseFolder),
        sourcePath: `assets/${name}`,
        copiedAt: Date.now(),
      }))
    if (!stored) return null
    const { hash, extension } = stored
    return { hash, storedName: (await assets.getAssetEntry(hash))?.storedName ?? `${hash}.${extension}` }
  }
  return {
    projectPath: folder,
    importAsset(name, bytes) {
      const file = new File([bytes as Uint8Array<ArrayBuffer>], name, { type: getMimeTypeFromFilename(name) })
      return store(name, (assets, provenance) => assets.importAsset(file, provenance))
    },
    copyAsset: (name, path) =>
      store(name, (assets, provenance) => assets.importFileFromPath(path, { name, type: '' }, provenance)),
    takenFilenames: async () => ((await fs.readdir(`${folder}/files`)) ?? []).map((entry) => entry.name),
    async writeText(path, text) {
      // The list of taken names lacks links that lead out of the project, and is empty when the drive stumbles.
      if (await fs.exists(path)) throw new Error(`The project has a file "${lastSegment(path)}" already`)
      await fs.writeFile(path, new TextEncoder().encode(text))
    },
    newId: generateUuid,
  }
}

/** One answer for each document that it held. */
export async function importLooseHeskBytes(
  path: string,
  bytes: Uint8Array,
  projectPath: string,
  organisation?: ServiceAccess,
): Promise<LooseImportResult[]> {
  const fromContentStore = organisation && ((name: string) => readFromContentStore(organisation, name))
  const target = looseHeskTargetFor(projectPath, folderOf(path))
  const sources = isZip(bytes)
    ? await looseHeskSourcesFromZip(bytes)
    : [looseHeskSourceFromDisk(path, new TextDecoder().decode(bytes))]
  if (!sources.length) throw new Error(`"${lastSegment(path)}" has no files in it`)
  const results: LooseImportResult[] = []
  for (const source of sources) results.push(await importLooseHesk({ ...source, fromContentStore }, target))
  return results
}
