import type { Size } from '../layers/mask.ts'
import { formatIdAliases, normalizeFormatId } from '../model/canvasFormats.ts'
import type { HeskFile, HeskSlideVariant } from '../model/records.ts'
import { rendererPorts, type SlideRef } from '../renderer/ports.ts'
import { resolveMediaRefUrl } from '../services/projectFolder/assets/mediaRefUrls.ts'
import { getCurrentProjectService } from '../services/projectFolder/project/ProjectService.ts'
import { getProjectFileService } from '../services/projectFolder/project/ProjectFileService.ts'
import { drawStill, livePreviewRevision, saveLivePreviewTile, storeStill } from './drawStill.ts'
import { loadSlideThumbnailHit, type StillHit } from './olderStills.ts'
import { previewPorts, type SlideSource } from './previewPorts.ts'
import { enqueueThumbnailRender } from './renderQueue.ts'
import { previewFilesOf, stillKey, stillPath, webpBlob, type StillAddress, type StillKind } from './stillFiles.ts'
import { livePreviewStampForVariant, readLivePreviewStamp, stampOfSlide } from './stillStamps.ts'
import { findStillVariant } from './stillVariant.ts'

/** For slides that the editor doesn't hold. */
export interface DisplayPreviewOptions {
  getSlide?: (slideId: string) => SlideSource['slide'] | null | undefined
  getPresentationBackgroundEnabled?: (fileId: string) => boolean | undefined
  getFileThemeId?: (fileId: string) => string | undefined
}
const running = new Map<string, Promise<boolean>>()

function findSource({ fileId, slideId }: StillAddress, options: DisplayPreviewOptions): SlideSource | null {
  const { projectPath } = getProjectFileService()
  const open = options.getSlide ? null : previewPorts.findSlide(fileId, slideId)
  const slide = options.getSlide ? options.getSlide(slideId) : open?.slide
  if (!projectPath || !slide) return null
  const isOn = options.getPresentationBackgroundEnabled?.(fileId) ?? open?.presentationBackgroundEnabled
  const themeId = options.getFileThemeId?.(fileId) ?? open?.fileThemeId
  return {
    projectPath,
    slide,
    ...(isOn !== undefined && { presentationBackgroundEnabled: isOn }),
    ...(themeId && { fileThemeId: themeId }),
  }
}

async function ensure(address: StillAddress, options: DisplayPreviewOptions): Promise<boolean> {
  const source = findSource(address, options)
  const found = source && findStillVariant(source.slide, address.formatId)
  if (!source || !found) return false
  const { projectPath } = source
  const stamp = stampOfSlide(source, found.variant)
  const files = await previewFilesOf(projectPath)
  const isStored = Boolean((await files?.read(stillPath(address, 'display')))?.length)
  if (isStored && (await readLivePreviewStamp(projectPath, address)) === stamp) return false
  const image = await enqueueThumbnailRender(() => drawStill(found.variant, 'display', source))
  await storeStill({ projectPath, address, kind: 'display', image, stamp })
  await saveLivePreviewTile({ projectPath, ...address, master: image, canvasSize: found.variant.canvasSize, stamp })
  return true
}

/** Makes the large still of a slide unless the stored one still shows it; true when one was written. */
export function ensureSlideDisplayPreview(
  fileId: string,
  slideId: string,
  formatId: string,
  options: DisplayPreviewOptions = {},
): Promise<boolean> {
  if (!fileId || !slideId || !formatId) return Promise.resolve(false)
  const address = { fileId, slideId, formatId }
  const key = stillKey(address)
  const known = running.get(key)
  if (known) return known
  const job = ensure(address, options).finally(() => running.delete(key))
  running.set(key, job)
  return job
}

const addressOf = ({ fileId, slideId, formatId = 'hd' }: SlideRef): StillAddress => ({ fileId, slideId, formatId })
const lent = new Map<string, { url: string; revision: number }>()
/** One address for each picture: textures of many slides may ask for the same one. */
async function storedPreview(ref: SlideRef): Promise<string | null> {
  const address = addressOf(ref)
  const { projectPath } = getProjectFileService()
  const [key, revision] = [`${projectPath}\0${stillKey(address)}`, livePreviewRevision(address)]
  const known = lent.get(key)
  if (known?.revision === revision) return known.url
  const files = projectPath ? await previewFilesOf(projectPath) : null
  const bytes = await files?.read(stillPath(address, 'display'))
  if (!bytes?.length) return null
  if (known) URL.revokeObjectURL(known.url)
  const url = URL.createObjectURL(webpBlob(bytes))
  lent.set(key, { url, revision })
  return url
}
async function proxyUrl(address: string): Promise<string | null> {
  const assets = getCurrentProjectService()?.assetService
  const hash = assets?.lookupHashForUrl(address)
  return hash ? assets!.getAssetProxyUrl(hash) : null
}
/** Slides that show other slides: their pictures are the stored ones. Media come from the project's own. */
Object.assign(rendererPorts.slidePictures, {
  storedPreview,
  proxyUrl,
  resolveMediaRef: (reference: unknown, projectPath: string | null) => resolveMediaRefUrl(reference, { projectPath }),
  previewRevision: (ref: SlideRef) => livePreviewRevision(addressOf(ref)),
  async ensurePreview(ref: SlideRef) {
    const { fileId, slideId, formatId } = addressOf(ref)
    await ensureSlideDisplayPreview(fileId, slideId, formatId)
  },
})

interface Expected {
  variant: HeskSlideVariant
  defaultSize: Size
  themeStamp: string
  presentationBackgroundEnabled?: boolean
}
export interface DisplayPreviewRequest {
  size?: StillKind
  expectedStamp?: string | null
  expectedFor?: Expected
}
export interface DisplayPreview extends StillHit {
  /** The caller revokes it. */
  url: string
  blob: Blob
  /** It shows the slide as it is now. */
  fresh: boolean
  freshness: 'tile' | 'display' | 'stale' | 'name-keyed'
}
type SlideAddress = StillAddress & { projectId?: string | undefined }

const stampOf = ({ variant, defaultSize, themeStamp, presentationBackgroundEnabled: isOn }: Expected) =>
  livePreviewStampForVariant(variant, defaultSize, themeStamp, isOn)

async function readTile(projectPath: string, { fileId, slideId, formatId }: StillAddress): Promise<StillHit | null> {
  const files = await previewFilesOf(projectPath).catch(() => null)
  for (const id of files ? formatIdAliases(formatId) : []) {
    const address = { fileId, slideId, formatId: id }
    const bytes = await files!.read(stillPath(address, 'tile')).catch(() => null)
    const stamp = bytes?.length ? await readLivePreviewStamp(projectPath, address, 'tile') : null
    if (bytes?.length) return { blob: webpBlob(bytes), exactFormat: true, stamp }
  }
  return null
}

/** A slide's stored picture, and whether it still shows the slide. Null when there is none. */
export async function loadSlideDisplayPreview(
  ref: SlideAddress,
  { size = 'tile', expectedStamp, expectedFor }: DisplayPreviewRequest = {},
): Promise<DisplayPreview | null> {
  const projectPath = ref.projectId ?? getProjectFileService().projectPath
  if (!projectPath || !ref.slideId) return null
  const expected = expectedStamp === undefined ? (expectedFor ? stampOf(expectedFor) : null) : expectedStamp
  const isCurrent = (stamp: string | null) => stamp !== null && (expected === null || stamp === expected)
  const tile = size === 'tile' && ref.fileId ? await readTile(projectPath, ref) : null
  const preferFormatId = normalizeFormatId(ref.formatId)
  const hit = tile ?? (await loadSlideThumbnailHit({ ...ref, projectId: projectPath, preferFormatId }))
  if (!hit.blob?.size) return null
  const fresh = hit.exactFormat && isCurrent(hit.stamp)
  const otherwise = tile || hit.stamp ? 'stale' : 'name-keyed'
  const freshness = fresh ? (tile ? 'tile' : 'display') : otherwise
  return { ...hit, blob: hit.blob, url: URL.createObjectURL(hit.blob), fresh, freshness }
}

/** Has a missing picture made. */
export async function requestSlidePreview(
  { fileId, slideId, formatId, projectId }: SlideAddress,
  { size = 'tile', presentation, force }: { size?: StillKind; presentation?: HeskFile; force?: boolean } = {},
): Promise<void> {
  if (!fileId || !slideId || !formatId) return
  const id = normalizeFormatId(formatId)
  if (size !== 'tile' || !presentation) {
    await ensureSlideDisplayPreview(fileId, slideId, id)
    return
  }
  const slides = presentation.slides.filter((slide) => slide.id === slideId)
  const projectPath = projectId ?? getProjectFileService().projectPath
  if (!slides.length || !projectPath) return
  const { ensureSlidePreviews } = await import('./ensureSlidePreviews.ts')
  const request = { projectPath, fileId, formatId: id, tileOnly: true, ...(force && { force }) }
  const { thumbnails } = await ensureSlidePreviews({ ...request, presentation: { ...presentation, slides } })
  for (const url of thumbnails.values()) URL.revokeObjectURL(url)
}
