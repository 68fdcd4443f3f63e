import { listHeskFilesRecursive } from '../projectListing.ts'
import { ProjectPaths } from '../project/projectLayout.ts'
import { readSwatches } from '../project/swatchesFile.ts'
import { readRecord } from '../storage/readRecord.ts'
import type { StorageBackend } from '../storage/storageBackend.ts'
import { assetPorts } from './assetPorts.ts'
import type { AssetManifest } from './assetRecords.ts'

async function textOf(project: StorageBackend, path: string): Promise<string> {
  const bytes = await project.readFile(path)
  if (!bytes) throw new Error(`${path} can't be read right now`)
  return new TextDecoder().decode(bytes)
}

/**
 * The keys of all media that the project's files, its own swatches or the editor mention in any way. It looks for the
 * keys in the files' text, so that no place in a record can be forgotten, and fails when one file can't be read: its
 * media would count as unused.
 */
export async function collectUsedAssets(project: StorageBackend): Promise<Set<string>> {
  const list = project.listDirectory?.bind(project)
  if (!list) throw new Error('This storage place can not list its files')
  const entriesOf = async (folder: string) =>
    (await list(folder)).map(({ name, type }) => ({ name, isDirectory: type === 'directory' }))
  const files = (await listHeskFilesRecursive(entriesOf, 'files')).map((name) => `files/${name}`)
  const swatches = Object.values((await readSwatches(project))?.swatches ?? {})
  // Every medium has a swatch of its own, which is no use of it.
  const texts = [JSON.stringify(swatches.filter((swatch) => swatch.kind !== 'media')), assetPorts.mentionedInEditor()]
  for (const path of [ProjectPaths.PROJECT_HESK, ...files]) texts.push(await textOf(project, path))

  const manifest = await readRecord<AssetManifest>(project, ProjectPaths.ASSET_MANIFEST)
  const entries = manifest.state === 'ok' ? Object.values(manifest.value.assets ?? {}) : []
  const isUsed = ({ hash, storedName }: (typeof entries)[number]) =>
    // Swatch ids hold the first ten digits.
    [hash.slice(0, 10), storedName, encodeURIComponent(storedName)].some((mark) =>
      texts.some((text) => text.includes(mark)),
    )
  return new Set(entries.filter(isUsed).map((entry) => entry.hash))
}
