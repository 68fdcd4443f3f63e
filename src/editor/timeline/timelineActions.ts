import { activePlace, formatSize } from '../../hooks/editorStore/canvasSize.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import type { TimelineTool } from '../../hooks/editorStore/timelineSlice.ts'
import { withFileMutation } from '../../hooks/editorStore/withFileMutation.ts'
import { prepareTemplates } from '../../hooks/themes/applyTheme.ts'
import { copySlideOntoTarget, loadSlideRef } from '../../hooks/themes/copySlideRef.ts'
import { readTimelineDoc } from '../../hooks/timeline/editProgram.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { mapLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { generateUuid } from '../../model/ids.ts'
import type { HeskSlide, StoreSlide } from '../../model/records.ts'
import { createMainVariant } from '../../model/slides.ts'
import { getPrimaryKey, getVariantKey, parseVariantKey } from '../../model/variantKeys.ts'
import { editTiming, snapTime, zoomRange } from '../../motion/timeline/editing.ts'
import { slideOrderOf } from '../../motion/timeline/resolveTimeline.ts'
import { clipLengthOfLayers } from '../../motion/timeline/slideClip.ts'
import { orderKeyOf } from '../../motion/timeline/spans.ts'
import {
  bladeTimeline,
  cutPointsOf,
  insertSlideIntoTimeline,
  removeTimelineClip,
  rippleTrimTimeline,
  rollTimelineCut,
  setTimelineCutTransition,
  type TimelineEditResult,
} from '../../motion/timeline/timelineEdits.ts'
import { createMediaLayer } from '../../services/projectFolder/assets/mediaLayers.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import { readDroppedMedia, type Dropped } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import type { TemplateRef } from '../../services/themes/themeRecords.ts'
import { probeVideoDuration } from '../slides/videoLengths.ts'
import { edSeek } from './editPlayback.ts'

const { getState, setState } = useEditorStore

function apply(fileId: string, before: TimelineEditResult, { slides, timeline }: TimelineEditResult): void {
  const isKnown = (id: string) => before.slides.some((slide) => slide.id === id)
  for (const slide of slides.filter((one) => isKnown(one.id) && !before.slides.includes(one))) {
    getState().updateSlide(slide.id, { variants: slide.variants, layers: slide.layers })
    // Before anything saves the working copy over it.
    if (slide.id === getState().activeSlideId) getState().reloadWorkingCopy()
  }
  for (const [at, slide] of slides.entries()) {
    if (isKnown(slide.id)) continue
    const next = slides.slice(at).find(({ id }) => isKnown(id))
    getState().createSlide({
      ...slide,
      slideId: slide.id,
      fileId,
      insertBeforeSlideId: next?.id,
      setActive: !getState().activeSlideId,
    })
  }
  getState().deleteSlides(before.slides.map(({ id }) => id).filter((id) => !slides.some((slide) => slide.id === id)))
  const { files, slides: all } = getState()
  const order = slideOrderOf({
    ...files.find(({ id }) => id === fileId)!,
    slides: all.filter((slide) => slide.fileId === fileId) as unknown as HeskSlide[],
  })
  getState().setFileTimeline(fileId, { ...timeline, orderKey: orderKeyOf(order) })
}

/** One step for undo. False when there was nothing to do. */
function edit(label: string, change: (doc: TimelineEditResult) => TimelineEditResult | null): boolean {
  if (getState().activeSlideId) getState().saveCurrentLayersToVariant()
  const doc = readTimelineDoc(getState())
  const result = doc && change(doc)
  if (!result) return false
  const fileId = getState().activeFileId!
  withFileMutation(getState, fileId, label, () => apply(fileId, doc, result))
  return true
}

export const tlSelect = (tlSelection: EditorState['tlSelection']): void => setState({ tlSelection })
export const tlSetZoom = (zoom: number): void =>
  setState({ tlZoom: Math.min(zoomRange.most, Math.max(zoomRange.least, zoom)) })
export const tlSetTool = (tlTool: TimelineTool): void => setState({ tlTool })
export const tlToggleFollowPlayhead = (): void =>
  setState(({ tlFollowPlayhead }) => ({ tlFollowPlayhead: !tlFollowPlayhead }))
export const tlToggleSnapping = (): void => setState(({ tlSnapping }) => ({ tlSnapping: !tlSnapping }))
export function tlSetInOut(range: [number, number] | null): void {
  const [inMs = 0, outMs = 0] = (range ?? []).map((ms) => Math.max(0, Math.round(ms))).toSorted((a, b) => a - b)
  setState({ tlInOut: range && { inMs, outMs } })
}

/** To cues, the end, the playhead and the marked range; never to what moves along. */
export function snapped(ms: number, movesAlong: (point: number) => boolean = () => false): number {
  const { tlSnapping, tlZoom, tlInOut, edPlayheadMs } = getState()
  const timeline = tlSnapping ? readTimelineDoc(getState())?.timeline : undefined
  if (!timeline) return ms
  const own = [...timeline.cues.map(({ atMs }) => atMs), timeline.endMs].filter((point) => !movesAlong(point))
  return snapTime(ms, [...own, edPlayheadMs, ...Object.values(tlInOut ?? {})], (editTiming.snapPx * 1000) / tlZoom)
}

export function tlBlade(ms: number): void {
  if (edit('Blade', (doc) => bladeTimeline(doc, ms))) tlSelect(null)
}
export function tlRemove(index: number): void {
  if (edit('Remove clip', (doc) => removeTimelineClip(doc, index))) tlSelect(null)
}
export const tlRippleTrim = (index: number, edge: 'in' | 'out', byMs: number): boolean =>
  edit('Ripple trim', (doc) => rippleTrimTimeline(doc, index, edge, byMs))
export const tlRoll = (cut: number, byMs: number): boolean =>
  edit('Roll edit', (doc) => rollTimelineCut(doc, cut, byMs))
export const tlSetCutTransition = (cut: number, transition: { type: string; durationMs?: number }): boolean =>
  edit(transition.type === 'cut' ? 'Set cut' : 'Add transition', (doc) =>
    setTimelineCutTransition(doc, cut, transition),
  )

/** In the formats and languages of the presentation's first slide, and on its backgrounds. */
function createTimelineSlide(
  { slides }: TimelineEditResult,
  name: string,
  layersFor: (size: Size) => Layer[],
): StoreSlide {
  const state = getState()
  const { languageCode, formatId } = activePlace(state)
  const model = slides.find(({ tier }) => tier !== 'overlay')
  const given = model?.variants ?? {
    [getVariantKey(languageCode, formatId, 'main')]: {
      ...createMainVariant(languageCode, formatId, [], formatSize(state, formatId)),
      backgroundColor: '#000000',
    },
  }
  const variants = Object.fromEntries(
    Object.entries(given).map(([key, { canvasSize, snapshotName, backgroundColor }]) => {
      const place = parseVariantKey(key)!
      return [
        key,
        {
          ...createMainVariant(place.languageCode, place.formatId, layersFor(canvasSize), canvasSize),
          ...place,
          snapshotName,
          ...(backgroundColor && { backgroundColor }),
        },
      ]
    }),
  )
  const primary = {
    primaryLanguage: model?.primaryLanguage ?? languageCode,
    primaryFormatId: model?.primaryFormatId ?? formatId,
  }
  const { layers } = variants[getPrimaryKey(primary)] ?? Object.values(variants)[0]!
  return { id: generateUuid(), name, order: 0, createdAt: Date.now(), ...primary, variants, layers }
}

const createEmptyTimelineSlide = (doc: TimelineEditResult, name: string): StoreSlide =>
  createTimelineSlide(doc, name, () => [])

function buildClipLayer(media: PlaceableMedia, canvasSize: Size): Layer {
  const { hasAudio, durationSec } = media.clipProbe ?? {}
  const playback = {
    playbackMode: 'once' as const,
    muted: hasAudio === false,
    startTime: 0,
    ...(durationSec && { endTime: durationSec }),
  }
  return mapLayerFills(createMediaLayer({ media, canvasSize }), (fill) =>
    fill.video ? { ...fill, video: { ...fill.video, ...playback } } : fill,
  )
}

/** One after the other, from the cut that is nearest to the time. */
export async function addClipsToTimeline(dropped: Dropped, atMs: number): Promise<void> {
  const { activeFileId } = getState()
  const { medias } = await readDroppedMedia(dropped, getCurrentProjectService()?.assetService ?? null)
  for (const media of medias)
    if (media.kind === 'video' && !media.clipProbe)
      media.clipProbe = { durationSec: (await probeVideoDuration(media.assetHash ?? media.src, media.src)) ?? 0 }
  if (!medias.length || getState().activeFileId !== activeFileId) return
  let endMs = atMs
  edit(medias.length > 1 ? `Add ${medias.length} clips` : 'Add clip', (first) => {
    endMs = snapTime(atMs, cutPointsOf(first.timeline), Infinity)
    return medias.reduce((doc, media) => {
      const name = media.name?.replace(/\.[a-z\d]{2,5}$/i, '') || (media.kind === 'video' ? 'Clip' : 'Image')
      const slide = createTimelineSlide(doc, name, (size) => [buildClipLayer(media, size)])
      const [startMs, lengthMs] = [endMs, clipLengthOfLayers(slide.layers) ?? editTiming.slideMs]
      endMs += lengthMs
      return insertSlideIntoTimeline(doc, slide, startMs, lengthMs)
    }, first)
  })
  // What is added next then follows it.
  edSeek(endMs)
}

export async function tlInsertSlideRef(ref: TemplateRef, atMs: number): Promise<void> {
  const { activeFileId } = getState()
  const { found, projectPath } = await loadSlideRef(ref)
  const [source] = await prepareTemplates(getState, { projectPath }, [found])
  if (getState().activeFileId !== activeFileId) return
  edit('Add slide to timeline', (doc) => {
    const slide = copySlideOntoTarget(source!, createEmptyTimelineSlide(doc, found.name || 'Slide'))
    const { presentationSettings } = getState().files.find(({ id }) => id === activeFileId)!
    const lengthMs = presentationSettings?.autoAdvance?.intervalMs || editTiming.slideMs
    return insertSlideIntoTimeline(doc, slide, atMs, lengthMs)
  })
  tlSelect(null)
}
