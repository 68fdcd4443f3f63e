import type { AssetRef } from '../../../fills/swatchRef.ts'
import type { Size } from '../../../layers/mask.ts'

export interface AssetProvenance {
  sourceOrigin: 'shared' | 'workspace'
  sourceProjectId?: string
  sourcePath: string
  /** Milliseconds since the epoch. */
  copiedAt: number
}
export interface AssetOrigin {
  kind: string
  [field: string]: unknown
}
export interface AssetRenditions {
  h264?: string
  phone?: string
  phoneHasAudio?: boolean
  /** From an edit's key to the key of its rendition. */
  tvBaked?: Record<string, string>
}
export interface AssetDropDefaults {
  fit?: string
  playbackMode?: string
  muted?: boolean
  volume?: number
}

/** One medium of a project, stored once under `assets/`. */
export interface AssetEntry {
  /** The first 16 hexadecimal digits of the SHA-256 of its bytes. */
  hash: string
  originalName: string
  storedName: string
  mimeType: string
  dimensions?: Size
  /** Seconds. */
  duration?: number
  fileSize: number
  importedAt: string
  usageCount?: number
  compressed?: boolean
  provenance?: AssetProvenance
  /** The imported file's own format, when it had to be converted. */
  sourceFormat?: string
  origin?: AssetOrigin
  renditions?: AssetRenditions
  dropDefaults?: AssetDropDefaults
  mirroredFromBrandId?: string
}
/** `settings/assets.json`. */
export interface AssetManifest {
  assets: Record<string, AssetEntry>
  [field: string]: unknown
}

export interface AssetImportResult {
  hash: string
  extension: string
  originalName: string
  mimeType: string
  dimensions?: Size
  fileSize: number
  isDuplicate: boolean
  /** The medium's swatch. */
  swatchId: string
  /** By which a layer points at it. */
  ref: AssetRef
}

/** Entries of shared packages name no stored file; and no name of a foreign package may lead out of the folder. */
export function resolveAssetRelPath(entry: Partial<Pick<AssetEntry, 'storedName' | 'originalName'>>): string {
  const name = entry.storedName || entry.originalName || ''
  const segments = name.split(/[\\/]/).filter((segment) => segment && segment !== '.' && segment !== '..')
  return `assets/${segments.join('/')}`
}
/** As files under `files/` write it. */
export const storedAssetSource = (entry: Pick<AssetEntry, 'storedName' | 'originalName'>): string =>
  `../${resolveAssetRelPath(entry)}`
