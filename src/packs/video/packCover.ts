import { renderSlideToBlob } from '../../exports/index.ts'
import { coverLayouts, generateCoverLayers, type CoverClip } from '../../services/packs/video/coverLayouts.ts'
import { coverFileName } from '../../services/packs/video/videoPackLayout.ts'
import type { ClipMeta } from '../../services/packs/video/videoPackRecords.ts'
import { storedAssetSource } from '../../services/projectFolder/assets/assetRecords.ts'
import { getAssetService } from '../../services/projectFolder/assets/assetServices.ts'
import { getMimeTypeFromFilename } from '../../services/projectFolder/assets/mediaTypes.ts'
import { DEFAULT_CANVAS_SIZE } from '../../model/canvasFormats.ts'
import { createEmptyDesignManifest } from '../../model/fileBuilders.ts'
import type { HeskFile } from '../../model/records.ts'
import { loadFileSlides } from '../../model/slideConversion.ts'
import { getManifestStore, manifestPlace } from '../../services/projectFolder/project/manifestStore.ts'
import { projectPorts } from '../../services/projectFolder/project/projectPorts.ts'
import { DesktopStorageBackend } from '../../services/projectFolder/storage/desktopStorageBackend.ts'
import type { StorageBackend } from '../../services/projectFolder/storage/storageBackend.ts'

export const coverPath = `files/${coverFileName}`
type ClipFile = { name: string; clipMeta?: ClipMeta }

/** Null when there is none with a slide. */
export async function readCover(folder: string): Promise<HeskFile | null> {
  const file = await new DesktopStorageBackend(folder).readJSON<HeskFile>(coverPath)
  return file?.slides?.length ? file : null
}

/** With the project closed: open, it would save the cover that it shows over this one. */
export const writeCover = (folder: string, cover: HeskFile): Promise<void> =>
  projectPorts.whileReleased(folder, async () => {
    const project = new DesktopStorageBackend(folder)
    await project.writeJSON(coverPath, cover)
    await getManifestStore(manifestPlace(project)).change((manifest) => {
      const others = manifest.files.filter(({ filename }) => filename !== coverFileName)
      const order = Math.max(-1, ...others.map((entry) => entry.order ?? 0)) + 1
      return { ...manifest, files: [...others, { filename: coverFileName, type: 'design', order, id: cover.id }] }
    })
    return folder
  })

/** A picture of the pack becomes a medium of its project. Null for one that isn't there. */
async function ingestImage(project: StorageBackend, path: string): Promise<CoverClip['image'] | null> {
  const bytes = await project.readFile(path)
  if (!bytes) return null
  const assets = getAssetService(project)
  const { hash } = await assets.importBlob(
    new Blob([bytes], { type: getMimeTypeFromFilename(path) }),
    path.split('/').at(-1)!,
  )
  return { src: storedAssetSource((await assets.getAssetEntry(hash))!), assetHash: hash }
}

/** By its still, so that the cover can be edited like any design. */
async function ingestClip(project: StorageBackend, filename: string): Promise<CoverClip[]> {
  const clip = await project.readJSON<ClipFile>(`files/${filename}`)
  const path = clip?.clipMeta?.stills?.[0] ?? clip?.clipMeta?.preview?.thumb
  const image = path && (await ingestImage(project, path))
  return clip && image ? [{ name: clip.name, image }] : []
}

/** From the clips that can be read. It replaces the cover that is there, edits and all. */
export async function generatePackCover(folder: string, layoutId: string): Promise<void> {
  const project = new DesktopStorageBackend(folder)
  const manifest = await getManifestStore(manifestPlace(project)).read()
  if (!Array.isArray(manifest?.files)) throw new Error('Cover generation failed: project manifest has no files array.')
  const layout = coverLayouts.find(({ id }) => id === layoutId) ?? coverLayouts[0]!
  const entries = manifest.files.filter(({ type }) => type === 'clip')
  const wanted = layout.places(entries.length).length
  const clips: CoverClip[] = []
  for (const { filename } of entries) {
    if (clips.length >= wanted) break
    try {
      clips.push(...(await ingestClip(project, filename)))
    } catch (error) {
      console.warn(`Cover generator: failed to read clip ${filename}, skipping.`, error)
    }
  }
  if (clips.length < wanted)
    console.warn(`[cover] generated with ${clips.length}/${entries.length} clips — some stills failed to ingest`)
  const cover = createEmptyDesignManifest('Cover', DEFAULT_CANVAS_SIZE)
  const [slide] = cover.slides
  slide!.name = 'Cover'
  Object.values(slide!.variants)[0]!.layers = generateCoverLayers(layout, clips, DEFAULT_CANVAS_SIZE, manifest.name)
  await writeCover(folder, cover)
}

export async function drawCover(folder: string, imageFormat: 'png' | 'webp', scale: number): Promise<Blob> {
  const cover = await readCover(folder)
  if (!cover) throw new Error('cover.hesk not found in project')
  const [slide] = loadFileSlides(cover, coverFileName).slides
  const { canvasSize = DEFAULT_CANVAS_SIZE, backgroundColor = '#000000' } = Object.values(slide!.variants)[0] ?? {}
  const assets = getAssetService(new DesktopStorageBackend(folder))
  const options = { imageFormat, quality: 92, scale, backgroundColor, backgroundEnabled: true }
  return renderSlideToBlob(slide!.layers, canvasSize.width, canvasSize.height, options, (hash) =>
    assets.getAssetUrl(hash),
  )
}

/** The poster that the catalogue shows. Answers its path in the pack. */
export async function renderPackCover(folder: string, { highRes }: { highRes: boolean }): Promise<string> {
  const format = highRes ? 'png' : 'webp'
  const outputRelative = `previews/cover.${format}`
  await new DesktopStorageBackend(folder).writeFile(outputRelative, await drawCover(folder, format, highRes ? 2 : 1))
  return outputRelative
}
