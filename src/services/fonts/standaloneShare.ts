import { loadMediaSwatchAssetPaths } from '../projectFolder/assets/assetRefs.ts'
import type { AssetRef } from '../../fills/swatchRef.ts'
import { resolveAssetRelPath, type AssetEntry } from '../projectFolder/assets/assetRecords.ts'
import { assetPathFromSrc } from '../projectFolder/assets/assetSources.ts'
import type { HeskFile } from '../../model/records.ts'
import { collectSubsetFontsForFile, type EmbeddedFont, type ResolveProjectionFont } from './sharedFileFonts.ts'

export interface SharedAssetReference {
  assetHash?: string
  assetRef?: AssetRef
  src?: string
}
export interface AssetBytes {
  bytes: Uint8Array
  ext: string
  mimeType?: string
}
export type ReadSharedAsset = (reference: SharedAssetReference) => Promise<AssetBytes | null>
type ReadSettings = (fileName: string) => Promise<unknown>

interface AssetsFile {
  assets?: Record<string, AssetEntry>
}
const isInside = (path: string): boolean =>
  !!path && !/^([/\\]|[a-z]:)/i.test(path) && !path.split(/[\\/]/).includes('..')
const withoutFolder = (path: string): string => path.replace(/^(\.\.\/)?assets\//, '')

/** Reads the media of a project's `assets` folder for a package, and nothing outside it. */
export function createProjectAssetReader(options: {
  projectPath: string | null | undefined
  readSettings: ReadSettings
}): ReadSharedAsset {
  const { projectPath, readSettings } = options
  const once = <T>(load: () => Promise<T>) => {
    let value: Promise<T> | undefined
    return () => (value ??= load())
  }
  const readAssets = once(async () => ((await readSettings('assets.json')) as AssetsFile | null)?.assets ?? {})
  const readSwatchPaths = once(() => loadMediaSwatchAssetPaths({ readSettings }))
  return async (reference) => {
    if (!projectPath) return null
    const { assetHash, assetRef, src } = reference
    const entry = assetHash ? (await readAssets())[assetHash] : undefined
    const swatchId = assetRef && 'swatchId' in assetRef ? assetRef.swatchId : undefined
    const stored = entry ? resolveAssetRelPath(entry) : swatchId && (await readSwatchPaths()).get(swatchId)
    const path = stored ? withoutFolder(stored) : assetPathFromSrc(src, projectPath)
    if (!path || !isInside(path)) return null
    const bytes = await globalThis.desktopAPI?.asset?.readAsBlob(`${projectPath}/assets/${path}`)
    if (!bytes?.length) return null
    const ext = /\.([^./\\]+)$/.exec(path)?.[1] ?? 'bin'
    return { bytes, ext, ...(entry?.mimeType && { mimeType: entry.mimeType }) }
  }
}

export interface StandalonePackageInput {
  file: HeskFile
  readAsset: ReadSharedAsset
  fonts: EmbeddedFont[]
  preview?: Blob | null
}
/** The file with everything that its text needs on a computer without the project. */
export async function packageStandaloneFileWithFonts(
  { resolveFont, ...input }: Omit<StandalonePackageInput, 'fonts'> & { resolveFont: ResolveProjectionFont },
  buildStandaloneSharePackage: (input: StandalonePackageInput) => Promise<Blob>,
): Promise<Blob> {
  const fonts = await collectSubsetFontsForFile(input.file, resolveFont)
  return buildStandaloneSharePackage({ ...input, fonts })
}
