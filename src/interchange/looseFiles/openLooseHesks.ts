import { getAssetServiceForProjectPath } from '../../services/projectFolder/assets/assetServices.ts'
import { getMimeTypeFromFilename } from '../../services/projectFolder/assets/mediaTypes.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { lastSegment } from '../../services/projectFolder/library/folderPaths.ts'
import { isRecord } from '../../services/projectFolder/model/equality.ts'
import { generateUuid } from '../../services/projectFolder/model/ids.ts'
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
} from './looseHeskImport.ts'

const folderOf = (path: string) => path.replace(/[\\/][^\\/]*$/, '') || '/'

function host() {
  const api = globalThis.desktopAPI
  if (!api?.fs.readDroppedFile) throw new Error('Opening a .hesk needs the desktop app.')
  return api
}
export const readLooseHesk = (path: string): Promise<Uint8Array | null> => host().fs.readDroppedFile(path)
export const isZipBytes = isZip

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
        { name: lastSegment(at), read: () => api.fs.readDroppedFile(at) },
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
  return {
    projectPath: folder,
    async importAsset(name, bytes) {
      const assets = getAssetServiceForProjectPath(folder)
      if (!assets) return null
      const file = new File([bytes as Uint8Array<ArrayBuffer>], name, { type: getMimeTypeFromFilename(name) })
      const { hash, extension } = await assets.importAsset(file, {
        sourceOrigin: getLibraryService().sharedProjectForPath(looseFolder) ? 'shared' : 'workspace',
        sourceProjectId: lastSegment(looseFolder),
        sourcePath: `assets/${name}`,
        copiedAt: Date.now(),
      })
      const entry = await assets.getAssetEntry(hash)
      return { hash, storedName: entry?.storedName ?? `${hash}.${extension}` }
    },
    takenFilenames: async () => ((await fs.readdir(`${folder}/files`)) ?? []).map((entry) => entry.name),
    async writeText(path, text) {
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
): Promise<LooseImportResult[]> {
  const target = looseHeskTargetFor(projectPath, folderOf(path))
  const sources = isZip(bytes)
    ? await looseHeskSourcesFromZip(bytes)
    : [looseHeskSourceFromDisk(path, new TextDecoder().decode(bytes))]
  if (!sources.length) throw new Error(`"${lastSegment(path)}" has no files in it`)
  const results: LooseImportResult[] = []
  for (const source of sources) results.push(await importLooseHesk(source, target))
  return results
}
