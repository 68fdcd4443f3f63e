import type { ProjectManifest } from '../../../model/records.ts'

/** A card of a project listing. */
export interface ProjectSummary {
  name: string
  path: string
  /** Milliseconds since the epoch. */
  lastModified: number
  hasThumbnail: boolean
  size: number
  designCount: number
  presentationCount?: number
  documentCount: number
  assetCount: number
  createdAt?: string
  designThumbnailPaths: string[]
  pack?: true
  id?: string
  isBrand?: true
  brandMeta?: unknown
  /** The rest only on cards of shared projects. */
  origin?: 'workspace' | 'shared'
  sharedLabel?: string
  /** False while the folder can't be reached. */
  available?: false
  readOnly?: true
  conflicts?: string[]
}

export function countFiles(
  manifest: ProjectManifest | null,
): Pick<ProjectSummary, 'designCount' | 'documentCount' | 'presentationCount'> {
  const files = Array.isArray(manifest?.files) ? manifest.files : []
  const count = (type: string) => files.filter((entry) => entry?.type === type).length
  return { designCount: count('design'), documentCount: count('document'), presentationCount: count('presentation') }
}
