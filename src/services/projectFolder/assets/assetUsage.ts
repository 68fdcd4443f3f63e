import type { Swatch } from '../../../fills/swatchRef.ts'
import { createBreather } from '../../app/pageTime.ts'
import { listHeskFilesRecursive } from '../projectListing.ts'
import { ProjectPaths } from '../project/projectLayout.ts'
import { readSwatches } from '../project/swatchesFile.ts'
import { parseJson, readRecord } from '../storage/readRecord.ts'
import type { StorageBackend } from '../storage/storageBackend.ts'
import { assetPorts } from './assetPorts.ts'
import type { AssetEntry, AssetManifest } from './assetRecords.ts'
import { assetHashOf } from './mediaSwatches.ts'

export interface AssetCensus {
  usedHashes: Set<string>
  /** Below `files/`. */
  filesScanned: string[]
}
/** A census that can't be sure. Its message is a sentence for the user. */
export class AssetCensusAbort extends Error {
  override name = 'AssetCensusAbort'
}

async function textOf(project: StorageBackend, path: string, whenMissing: string): Promise<string> {
  const bytes = await project.readFile(path)
  // A file of a cloud folder that has not arrived can stand there empty.
  if (bytes?.length) return new TextDecoder().decode(bytes)
  throw new AssetCensusAbort(
    (await project.fileExists(path)) ? `${path} can't be read right now.` : `${path} ${whenMissing}`,
  )
}

async function listFiles(project: StorageBackend, manifestText: string): Promise<string[]> {
  const list = project.listDirectory?.bind(project)
  if (!list) throw new AssetCensusAbort('This storage place can not list its files.')
  const entriesOf = async (folder: string) =>
    (await list(folder)).map(({ name, type }) => ({ name, isDirectory: type === 'directory' }))
  const { files } = (parseJson(new TextEncoder().encode(manifestText)) ?? {}) as { files?: { filename?: unknown }[] }
  const listed = (Array.isArray(files) ? files : []).map((entry) => entry?.filename)
  const isPlain = (name: unknown): name is string => typeof name === 'string' && name !== '' && !/\\|\.\./.test(name)
  return [...new Set([...listed.filter(isPlain), ...(await listHeskFilesRecursive(entriesOf, 'files'))])]
}

/** Whatever can stand for the medium in a record. The ids of its own swatches hold the key's first ten digits. */
function marksOf({ hash, storedName, originalName }: AssetEntry, swatches: readonly Swatch[]): string[] {
  const names = [storedName, originalName && `assets/${originalName}`].filter(Boolean)
  const ids = swatches.filter((swatch) => assetHashOf(swatch) === hash).map(({ id }) => id)
  const marks = new Set([
    hash.slice(0, 10),
    ...ids,
    ...names.flatMap((name) => [name, encodeURI(name), encodeURIComponent(name)]),
  ])
  // Where a longer one stands, the shorter one in it is found too.
  return [...marks].filter((mark) => ![...marks].some((other) => other !== mark && mark.includes(other)))
}

/**
 * The keys of all media that the project's files, its own swatches, the editor or the texts given mention in any way.
 * It looks for them in the files' text, so that no place in a record can be forgotten, and fails when one file can't be
 * read: its media would count as unused.
 */
export async function takeAssetCensus(
  project: StorageBackend,
  elsewhere: readonly string[] = [],
): Promise<AssetCensus> {
  const noManifest = 'not found — aborting the asset cleanup rather than assume this project has no files.'
  const noFile = 'is listed but missing on disk — aborting the asset cleanup rather than risk an incomplete census.'
  const manifestText = await textOf(project, ProjectPaths.PROJECT_HESK, noManifest)
  const filesScanned = await listFiles(project, manifestText)
  const swatches = Object.values((await readSwatches(project))?.swatches ?? {})
  // Every medium has a swatch of its own, which is no use of it.
  const kept = swatches.filter(({ kind, pinned }) => kind !== 'media' || pinned)
  const texts = [manifestText, JSON.stringify(kept), assetPorts.mentionedInEditor(), ...elsewhere]
  for (const name of filesScanned) texts.push(await textOf(project, `files/${name}`, noFile))

  const manifest = await readRecord<AssetManifest>(project, ProjectPaths.ASSET_MANIFEST)
  if (manifest.state === 'unreadable')
    throw new AssetCensusAbort(`${ProjectPaths.ASSET_MANIFEST} can't be read right now.`)
  const entries = manifest.state === 'ok' ? Object.values(manifest.value.assets ?? {}) : []
  const isMentioned = (entry: AssetEntry, where: readonly string[]) =>
    marksOf(entry, swatches).some((mark) => where.some((text) => text.includes(mark)))
  // Thousands of media in hundreds of files take many seconds.
  const breathe = createBreather()
  const used = new Set<AssetEntry>()
  for (const entry of entries) {
    if (entry.mirroredFromBrandId || isMentioned(entry, texts)) used.add(entry)
    await breathe()
  }
  const sinceThen = [assetPorts.mentionedInEditor()]
  for (const entry of entries) if (!used.has(entry) && isMentioned(entry, sinceThen)) used.add(entry)
  return { usedHashes: new Set(Array.from(used, ({ hash }) => hash)), filesScanned }
}

export const collectUsedAssets = async (project: StorageBackend): Promise<Set<string>> =>
  (await takeAssetCensus(project)).usedHashes
