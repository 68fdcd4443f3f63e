import { rendererPorts, type SlideRef } from '../renderer/ports.ts'
import { resolveMediaRefUrl } from '../services/projectFolder/assets/mediaRefUrls.ts'
import { getCurrentProjectService } from '../services/projectFolder/project/ProjectService.ts'
import { getProjectFileService } from '../services/projectFolder/project/ProjectFileService.ts'
import { drawStill, livePreviewRevision, saveLivePreviewTile, storeStill } from './drawStill.ts'
import { previewPorts, type SlideSource } from './previewPorts.ts'
import { enqueueThumbnailRender } from './renderQueue.ts'
import { previewFilesOf, stillKey, stillPath, webpBlob, type StillAddress } from './stillFiles.ts'
import { readLivePreviewStamp, stampOfSlide } from './stillStamps.ts'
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
  assetUrl: (reference: unknown, projectPath: string | null) => resolveMediaRefUrl(reference, { projectPath }),
  previewRevision: (ref: SlideRef) => livePreviewRevision(addressOf(ref)),
  async ensurePreview(ref: SlideRef) {
    const { fileId, slideId, formatId } = addressOf(ref)
    await ensureSlideDisplayPreview(fileId, slideId, formatId)
  },
})
