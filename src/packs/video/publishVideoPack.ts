import { makePackSlug } from '../../services/packs/packLayout.ts'
import { prepareSubmissionManifest } from '../../services/packs/submission/projectContents.ts'
import { jsonFile, type ProjectFolderFile } from '../../services/packs/submission/submissionRecords.ts'
import { submitPack, type SubmissionWork } from '../../services/packs/submission/submitPack.ts'
import { sizeOnDisk, type VideoPackResult } from '../../services/packs/video/encodeVideoPack.ts'
import { packFileEntry, type PackFileEntry } from '../../services/packs/video/videoPackLayout.ts'
import { buildPublishedDownloads } from '../../services/packs/video/videoPackRecords.ts'
import { generateUuid } from '../../model/ids.ts'
import { packFiles } from '../../services/projectFolder/packages/archive.ts'
import { renderPackCover } from './packCover.ts'

interface Publication {
  processResult: VideoPackResult
  packName: string
  description: string
  highResPoster: boolean
}

async function renderCover({
  processResult: { outputDir },
  highResPoster,
}: Publication): Promise<PackFileEntry | null> {
  try {
    return packFileEntry(outputDir, await renderPackCover(outputDir, { highRes: highResPoster }))
  } catch (error) {
    console.warn('[VideoPackPublisher] Cover render skipped:', error)
    return null
  }
}

async function filesOnDisk(
  entries: readonly PackFileEntry[],
  { onProgress }: SubmissionWork,
): Promise<ProjectFolderFile[]> {
  const kept: ProjectFolderFile[] = []
  for (const { relativePath: path, absolutePath, mimeType } of entries) {
    const size = await sizeOnDisk(absolutePath)
    if (size) kept.push({ path, absolutePath, mimeType, size })
    else console.warn(`[VideoPackPublisher] Skipping missing/empty file: ${absolutePath}`)
    onProgress(`Preparing files... ${kept.length}/${entries.length}`, Math.round((kept.length / entries.length) * 5))
  }
  return kept
}

const pickVideoPackPoster = (cover: PackFileEntry | null, files: readonly ProjectFolderFile[]): string | undefined =>
  cover?.relativePath ?? files.find(({ path }) => path.startsWith('previews/thumbs/'))?.path

/** Each run publishes under a new name. */
export async function publishVideoPack(publication: Publication, work: SubmissionWork): Promise<void> {
  const { processResult, packName: title, description } = publication
  work.onProgress('Rendering cover design...', 0)
  const cover = await renderCover(publication)
  const madeHere = ['project.hesk', 'downloads.json']
  const entries = processResult.fileList.filter(({ relativePath }) => !madeHere.includes(relativePath))
  const kept = await filesOnDisk(cover ? [...entries, cover] : entries, work)
  const poster = pickVideoPackPoster(cover, kept)
  const slug = makePackSlug(title, generateUuid())
  // The manifest on the disk also lists the cover's design, which stays here.
  const manifest = prepareSubmissionManifest({
    ...processResult.projectJson,
    slug,
    featuredImages: { primary: poster },
  })
  const submission = {
    files: [
      jsonFile('project.hesk', manifest),
      ...kept,
      jsonFile('downloads.json', buildPublishedDownloads(title, slug, kept)),
    ],
    metadata: { title, description, categoryIds: [], tags: [], packName: slug },
    sourceBlob: await packFiles({}),
    selectedPosterPath: poster,
    fonts: [],
    contentHints: ['motions'],
  }
  const answer = await submitPack(submission, work)
  if (!answer.success) throw new Error(answer.error)
}
