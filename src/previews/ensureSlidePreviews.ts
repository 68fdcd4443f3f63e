import type { Layer } from '../layers/layer.ts'
import type { Size } from '../layers/mask.ts'
import { DEFAULT_CANVAS_SIZE, formatIdAliases, normalizeFormatId } from '../model/canvasFormats.ts'
import type { HeskFile, HeskSlide, HeskSlideVariant } from '../model/records.ts'
import { resolveThemeForContent } from '../model/themeResolution.ts'
import { drawStill, saveLivePreviewTile, storeStill } from './drawStill.ts'
import { previewPorts } from './previewPorts.ts'
import { enqueueThumbnailRender } from './renderQueue.ts'
import { livePreviewTileSize, previewFilesOf, stillPath, webpBlob, type PreviewFiles } from './stillFiles.ts'
import type { StillAddress, StillKind } from './stillFiles.ts'
import { livePreviewStampForVariant, readLivePreviewStamp } from './stillStamps.ts'
import { findStillVariant } from './stillVariant.ts'

export interface SlidePreviewsRequest {
  projectPath: string
  presentation: Pick<HeskFile, 'slides'> &
    Partial<Pick<HeskFile, 'themeId' | 'defaultSize' | 'presentationSettings' | 'formats'>>
  fileId: string
  formatId?: string
  /** Drawn first, in this order. */
  prioritySlideIds?: readonly string[]
  playlistItemThemeId?: string
  playlistThemeId?: string
  force?: boolean
  tileOnly?: boolean
  onSlide?: (slideId: string, url: string) => void
}
/** The caller owns the addresses, and revokes those that it doesn't keep. */
export interface SlidePreviewsResult {
  thumbnails: Map<string, string>
  generated: number
  skipped: number
  failed: number
  elapsedMs: number
}

interface Run {
  request: SlidePreviewsRequest
  formatId: string
  files: PreviewFiles
  kind: StillKind
}
interface Wanted {
  slide: HeskSlide
  address: StillAddress
  variant: HeskSlideVariant
  canvasSize: Size
  stamp: string
  /** Its own picture in its own theme: only such a one may be stored. */
  isOwn: boolean
  isOverridden: boolean
}

function inPriorityOrder({ presentation, prioritySlideIds = [] }: SlidePreviewsRequest): HeskSlide[] {
  const rank = new Map(prioritySlideIds.map((id, position) => [id, position]))
  const rankOf = ({ id }: HeskSlide) => rank.get(id) ?? rank.size
  return [...presentation.slides].sort((a, b) => rankOf(a) - rankOf(b))
}
const backgroundOf = ({ presentation }: SlidePreviewsRequest): { presentationBackgroundEnabled?: boolean } => {
  const isOn = presentation.presentationSettings?.backgroundEnabled
  return typeof isOn === 'boolean' ? { presentationBackgroundEnabled: isOn } : {}
}

function describe(slide: HeskSlide, { request, formatId }: Run): Wanted | null {
  const { presentation, playlistItemThemeId, playlistThemeId, fileId } = request
  const found = findStillVariant(slide, formatId)
  if (!found) return null
  const own = { slide, file: presentation }
  const shown = resolveThemeForContent({ ...own, playlistItemThemeId, playlistThemeId })
  const isOverridden = shown.themeId !== resolveThemeForContent(own).themeId
  const { variant } = found
  const defaultSize = presentation.defaultSize ?? DEFAULT_CANVAS_SIZE
  const theme = previewPorts.activeThemeFingerprint(presentation.themeId, slide)
  const { presentationBackgroundEnabled } = backgroundOf(request)
  return {
    slide,
    address: { fileId, slideId: slide.id, formatId },
    variant,
    canvasSize: variant.canvasSize ?? defaultSize,
    stamp: livePreviewStampForVariant(variant, defaultSize, theme, presentationBackgroundEnabled),
    isOwn: found.isExact && !isOverridden,
    isOverridden,
  }
}

async function readStored(wanted: Wanted, kind: StillKind, { request, files }: Run): Promise<Blob | null> {
  const { address, stamp } = wanted
  if ((await readLivePreviewStamp(request.projectPath, address, kind)) !== stamp) return null
  for (const formatId of formatIdAliases(address.formatId)) {
    const bytes = await files.read(stillPath({ ...address, formatId }, kind))
    if (bytes?.length) return webpBlob(bytes)
  }
  return null
}
async function reuse(wanted: Wanted, run: Run): Promise<Blob | null> {
  if (run.request.force || wanted.isOverridden) return null
  const tile = run.kind === 'tile' ? await readStored(wanted, 'tile', run) : null
  if (tile) return tile
  const display = await readStored(wanted, 'display', run)
  if (display && run.kind === 'tile' && wanted.isOwn) void saveTile(wanted, display, run)
  return display
}
const saveTile = ({ address, canvasSize, stamp }: Wanted, master: Blob, { request, kind }: Run, isTile = false) =>
  saveLivePreviewTile({
    ...address,
    projectPath: request.projectPath,
    master,
    canvasSize,
    stamp,
    alreadyTileSized: isTile && kind === 'tile',
  })

async function make(wanted: Wanted, run: Run): Promise<Blob> {
  const { variant, canvasSize, address, stamp } = wanted
  const { projectPath } = run.request
  const options = { projectPath, canvasSize, slide: wanted.slide, ...backgroundOf(run.request) }
  const image = await enqueueThumbnailRender(() => drawStill(variant, run.kind, options))
  if (!wanted.isOwn) return image
  if (run.kind === 'display') await storeStill({ projectPath, address, kind: 'display', image, stamp })
  await saveTile(wanted, image, run, true)
  return image
}

async function runThrough(request: SlidePreviewsRequest): Promise<SlidePreviewsResult> {
  const start = performance.now()
  const result: SlidePreviewsResult = { thumbnails: new Map(), generated: 0, skipped: 0, failed: 0, elapsedMs: 0 }
  const { presentation, projectPath, fileId, tileOnly, onSlide } = request
  const files = fileId && presentation.slides?.length ? await previewFilesOf(projectPath) : null
  if (!files) return result
  const formatId = normalizeFormatId(request.formatId ?? presentation.formats?.[0])
  const run: Run = { request, formatId, files, kind: tileOnly ? 'tile' : 'display' }
  for (const slide of inPriorityOrder(request)) {
    try {
      const wanted = describe(slide, run)
      if (!wanted) {
        console.warn('[ensureSlidePreviews] slide has no variant', slide.id)
        result.failed++
        continue
      }
      const stored = await reuse(wanted, run)
      const url = URL.createObjectURL(stored ?? (await make(wanted, run)))
      result.thumbnails.set(slide.id, url)
      if (stored) result.skipped++
      else result.generated++
      onSlide?.(slide.id, url)
    } catch (error) {
      console.warn('[ensureSlidePreviews] failed for', slide.id, error)
      result.failed++
    }
  }
  return { ...result, elapsedMs: performance.now() - start }
}

let runs: Promise<unknown> = Promise.resolve()
/**
 * The stills of a whole presentation. Runs never overlap, but between two of their slides others may draw: a long
 * presentation must not keep the slide waiting that somebody has just clicked.
 */
export function ensureSlidePreviews(request: SlidePreviewsRequest): Promise<SlidePreviewsResult> {
  const run = runs.then(() => runThrough(request))
  runs = run.catch(() => {})
  return run
}

export interface ControlStateRender {
  layers: readonly Layer[]
  width: number
  height: number
  backgroundColor?: string
  backgroundEnabled?: boolean
  backgroundUrl?: string
}
export function renderControlStatePreviewBlob({ width, height, ...rest }: ControlStateRender): Promise<Blob> {
  const canvasSize = { width, height }
  const request = { ...rest, canvasSize, targetSize: livePreviewTileSize(canvasSize) }
  return enqueueThumbnailRender(() => previewPorts.render(request))
}
