import { toSlug } from '../../projectFolder/fileNames.ts'
import { generateUuid } from '../../../model/ids.ts'
import { ALL_RIGHTS_RESERVED, type ProjectSharingTerms } from '../../../model/sharingTerms.ts'
import { jsonBlob } from '../../projectFolder/storage/storageBackend.ts'

export interface SubmissionMetadata extends Partial<ProjectSharingTerms> {
  title: string
  description: string | undefined
  categoryIds: number[]
  tags: string[]
  /** The pack's slug in the catalogue. */
  packName: string
  mode?: 'create' | 'update'
  /** The form was filled from the published pack. */
  curationPrefetched?: boolean
  notifyDownloaders?: boolean
}

/** One file to upload: on the host's disk, which streams it, or in memory. */
export type ProjectFolderFile = { path: string; mimeType: string; size: number } & (
  | { absolutePath: string }
  | { data: Blob }
)

export const fileInMemory = (path: string, data: Blob): ProjectFolderFile => ({
  path,
  mimeType: data.type || 'application/octet-stream',
  size: data.size,
  data,
})
export const jsonFile = (path: string, content: unknown): ProjectFolderFile => fileInMemory(path, jsonBlob(content))

export interface SubmissionPackage {
  files: ProjectFolderFile[]
  metadata: SubmissionMetadata
  /** The project as one archive. */
  sourceBlob: Blob
  selectedPosterPath?: string | undefined
  fonts: { family: string }[]
  contentHints: string[]
}

export function resolveSubmissionPackName({
  title,
  mode,
  packName,
}: Pick<SubmissionMetadata, 'title' | 'mode'> & { packName?: string | undefined }): string {
  if (packName) return packName
  if (mode === 'update') throw new Error('Updating a pack requires the existing pack slug (metadata.packName).')
  return `${toSlug(title).slice(0, 50)}-${generateUuid().slice(0, 8)}`
}

function posterOf({ selectedPosterPath, files }: SubmissionPackage): string {
  const previews = files
    .map(({ path }) => path)
    .filter((path) => path.includes('previews/') && !path.includes('_notext'))
  const ofSize = (size: string) => previews.find((path) => path.endsWith(`_${size}.webp`))
  return selectedPosterPath || ofSize('preview') || ofSize('hero') || ''
}

/** What staff review. An update from a form that never saw the published words leaves those as they are. */
export function buildSubmissionRecord(submission: SubmissionPackage, source: string) {
  const { metadata, fonts, contentHints } = submission
  const { title, description, categoryIds, tags, packName, mode = 'create' } = metadata
  return {
    ...((mode === 'create' || metadata.curationPrefetched) && { title, description, categoryIds, tags }),
    packName,
    thumbnailPath: posterOf(submission),
    fonts,
    source,
    sourceFilename: `${packName}.hesk`,
    contentHints,
    usagePolicy: metadata.usagePolicy,
    license: metadata.license || ALL_RIGHTS_RESERVED,
    attributionText: metadata.attributionText,
    rightsStatement: metadata.rightsStatement,
    contact: metadata.contact,
    consentAffirmedAt: metadata.consentAffirmedAt,
    sourceUrl: metadata.sourceUrl,
    showAttributionOnOutput: metadata.showAttributionOnOutput ?? false,
    mode,
    notifyDownloaders: metadata.notifyDownloaders,
  }
}
