// Joins the engine, for slides that show other slides.
import '../previews/ensureSlideDisplayPreview.ts'
import { drawStill, storeStill } from '../previews/drawStill.ts'
import { joinPreviewPorts, previewPorts, type SlideSource } from '../previews/previewPorts.ts'
import { enqueueThumbnailRender } from '../previews/renderQueue.ts'
import { bytesOf, previewFilesOf, stillPath } from '../previews/stillFiles.ts'
import { slideStills } from '../previews/slideStills.ts'
import { readLivePreviewStamp, stampOfSlide } from '../previews/stillStamps.ts'
import type { StoreSlide, StoreVariant } from '../model/records.ts'
import { withVariantLayers } from '../model/variantLayers.ts'
import { findVariantKey, placeKey } from '../model/variantPlaces.ts'
import type { ResolveScope } from '../fills/resolveValue.ts'
import { liveValues } from '../services/liveValues.ts'
import type { PreviewRender } from '../services/projectFolder/previews/PreviewManager.ts'
import { getProjectFileService } from '../services/projectFolder/project/ProjectFileService.ts'
import { toDataUrl } from '../services/projectFolder/storage/dataUrl.ts'
import { activePlace } from './editorStore/canvasSize.ts'
import { buildResolverContext } from './editorStore/resolverContext.ts'
import { folderState } from './projectFolder/folderState.ts'
import type { LocalTimer } from '../services/timers/localTimer.ts'
import { restingTimerVariables } from './providers/timeProviders.ts'
import { useEditorStore } from './useEditorStore.ts'

function sourceOf(slide: StoreSlide): SlideSource | null {
  const state = useEditorStore.getState()
  const isRemote = folderState.getState().isRemoteWorkspaceMounted
  // Pictures of another window's project are drawn here too, and stored there alone.
  const projectPath = isRemote ? '' : getProjectFileService().projectPath
  if (!projectPath && !isRemote) return null
  const file = state.files.find((one) => one.id === slide.fileId)
  const isOn = file?.presentationSettings?.backgroundEnabled
  return {
    projectPath: projectPath ?? '',
    slide,
    ...(file?.themeId && { fileThemeId: file.themeId }),
    ...(typeof isOn === 'boolean' && { presentationBackgroundEnabled: isOn }),
  }
}
/** With what is on the canvas now, which reaches the slide's record later. */
function findSlide(fileId: string, slideId: string): SlideSource | null {
  const state = useEditorStore.getState()
  const slide = state.slides.find((one) => one.id === slideId && (!one.fileId || one.fileId === fileId))
  if (!slide) return null
  const key = state.activeSlideId === slideId ? findVariantKey(slide, placeKey(activePlace(state))) : null
  return sourceOf(key ? withVariantLayers(slide, key, state.layers) : slide)
}
function keptValues(): ResolveScope {
  const timers = restingTimerVariables(useEditorStore.getState().localTimers)
  const variables = new Map(timers.map((variable) => [variable.id, variable]))
  return { providers: new Map(liveValues.scope().providers).set('timer', { variables }) }
}
joinPreviewPorts({
  findSlide,
  keptValues,
  buildResolverContextFromStore: () => buildResolverContext(useEditorStore.getState()),
})

/** Starting one changes no picture; another length or name does. */
const restingTexts = (timers: readonly LocalTimer[]) =>
  JSON.stringify(restingTimerVariables(timers).map(({ value }) => value))
useEditorStore.subscribe(({ localTimers }, before) => {
  if (localTimers !== before.localTimers && restingTexts(localTimers) !== restingTexts(before.localTimers))
    slideStills.announceAll()
})

const addressOf = (slide: StoreSlide, { formatId }: StoreVariant) => ({
  fileId: slide.fileId ?? '',
  slideId: slide.id,
  formatId,
})
const hasStoredStill = (slide: StoreSlide, variant: StoreVariant) =>
  Boolean(slide.fileId) && variant.languageCode === slide.primaryLanguage && variant.snapshotId === 'main'
const toPicture = (bytes: Uint8Array) => toDataUrl(bytes, 'image/webp')

/** The stored picture of a slide, when it still shows what the variant holds. */
export async function readFreshTile(slide: StoreSlide, variant: StoreVariant): Promise<string | null> {
  const source = sourceOf(slide)
  if (!source || !hasStoredStill(slide, variant)) return null
  const address = addressOf(slide, variant)
  const stamp = await readLivePreviewStamp(source.projectPath, address, 'tile')
  if (!stamp || stamp !== stampOfSlide(source, variant)) return null
  const bytes = await (await previewFilesOf(source.projectPath))?.read(stillPath(address, 'tile'))
  return bytes?.length ? toPicture(bytes) : null
}
export async function renderThumbnail(slide: StoreSlide, variant: StoreVariant): Promise<string | null> {
  const source = sourceOf(slide)
  if (!source) return null
  const image = await enqueueThumbnailRender(() => drawStill(variant, 'tile', source))
  const { projectPath } = source
  if (hasStoredStill(slide, variant)) {
    const stamp = stampOfSlide(source, variant)
    await storeStill({ projectPath, address: addressOf(slide, variant), kind: 'tile', image, stamp }).catch(() => {})
  }
  return toPicture(await bytesOf(image))
}

/** Draws for whoever makes pictures of a project, in turn with all others. */
export const renderPreview: PreviewRender = (layers, canvasSize, options) => {
  const { targetWidth: width, targetHeight: height, backgroundColor, quality } = options
  const request = {
    layers,
    canvasSize,
    targetSize: { width, height },
    quality,
    ...(backgroundColor && { backgroundColor }),
  }
  return enqueueThumbnailRender(() => previewPorts.render(request))
}
