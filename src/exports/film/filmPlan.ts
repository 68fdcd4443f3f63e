import type { CutResolution, VideoProbe } from '../../../bridge/areas/media.ts'
import type { Point, VideoFill } from '../../fills/fill.ts'
import { alignments } from '../../fills/placeMedia.ts'
import type { Rect } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import { createTextLayer } from '../../layers/factories.ts'
import type { Size } from '../../layers/mask.ts'
import type { ResolvedTransition } from '../../motion/resolved.ts'
import type { ExportedSlide } from '../exportedSlides.ts'
import { classifySlideForQuickExport, clipBoxOn, type StillReason } from './classifySlide.ts'

export interface QuickExportClip {
  filePath: string
  trimInSec: number
  trimOutSec: number
  rate: number
  flipX: boolean
  flipY: boolean
  /** The clip has sound, and the slide plays it. */
  hasAudio: boolean
  volume: number
  fadeInSec: number
  fadeOutSec: number
  fit: 'cover' | 'contain' | 'fill'
  align: Point
  /** In shares of the slide, which it covers. */
  box?: Rect
}
export interface QuickExportBlock {
  slide: ExportedSlide
  durationSec: number
  /** Null: the slide is drawn, once or for every frame. */
  clip: QuickExportClip | null
  isMoving: boolean
  /** How long the slide has been shown before. */
  offsetSec: number
  /** Lines of its words may be still to come. */
  buildStep: number | undefined
}
export interface QuickExportPlan extends Size {
  fps: number
  /** One that comes again is the same object. */
  blocks: QuickExportBlock[]
  /** One between each pair of neighbours. */
  cuts: CutResolution[]
  warnings: string[]
  durationSec: number
}
export interface FilmSlide {
  slide: ExportedSlide
  /** How long it is shown, unless its clip says so. */
  durationSec: number
  /** On a timeline it has just that long, and begins so far into its clip. */
  offsetSec?: number
  buildStep?: number | undefined
  /** From the slide before. */
  transition: ResolvedTransition
}
export interface ClipFiles {
  resolvePath: (video: VideoFill) => Promise<string | null>
  probe: (path: string) => Promise<VideoProbe | null>
}

const reasonTexts: Record<StillReason, string> = {
  'clip-overlay': 'has more than its video on it, exported as a still picture',
  'clip-not-full-bleed': 'has a video that does not fill it, exported as a still picture',
  'generative-fill': 'has a generated background, exported as a still picture',
  'clip-live-source': 'shows a live input, exported as a still picture',
  'clip-effects': 'has a video with effects, exported as a still picture',
}
/** The same changes of picture under the names that the encoder knows. */
const fadeNames: Record<string, string> = {
  dissolve: 'fade',
  'fade-black': 'fadeblack',
  'push-left': 'slideleft',
  'push-right': 'slideright',
  'push-up': 'slideup',
  'push-down': 'slidedown',
  swipe: 'smoothleft',
  'zoom-cross': 'zoomin',
}
const shortestClipSec = 1 / 30
/** Shorter ones would be more joins than film. */
const shortestRoundSec = 0.5
const stretchSec = 5
const isLoop = ({ playbackMode = 'loop' }: VideoFill) => playbackMode === 'loop' || playbackMode === 'bounce'

export function missingMediaLayers(slideName: string, { width, height }: Size): Layer[] {
  const fontSize = Math.max(24, Math.round(height * 0.04))
  const label = createTextLayer(width * 0.1, height / 2 - 60, `${slideName} — media not found`)
  const text = { ...label.text!, fontFamily: 'Inter', fontSize, fontWeight: 600, align: 'center' as const }
  return [{ ...label, name: 'Missing media', width: width * 0.8, height: 120, locked: true, text }]
}

async function clipOf(
  layer: Layer,
  video: VideoFill,
  canvas: Size,
  files: ClipFiles,
  shownSec: number,
): Promise<QuickExportClip | null> {
  const filePath = await files.resolvePath(video)
  const probe = filePath && (await files.probe(filePath))
  if (!filePath || !probe) return null
  const trimInSec = video.startTime ?? 0
  const rate = video.playbackRate && video.playbackRate > 0 ? video.playbackRate : 1
  // Recordings that were cut off, or made by a browser, don't tell how long they are.
  const endSec = video.endTime ?? (probe.duration || trimInSec + shownSec * rate)
  const box = clipBoxOn(canvas, layer)
  const isLarger = Math.max(box.width, box.height) > 1.005
  return {
    filePath,
    trimInSec,
    trimOutSec: Math.max(trimInSec + shortestClipSec, endSec),
    rate,
    flipX: layer.flipX === true,
    flipY: layer.flipY === true,
    hasAudio: probe.hasAudio && video.muted === false,
    volume: video.volume ?? 1,
    fadeInSec: video.fadeIn ?? 0,
    fadeOutSec: isLoop(video) ? 0 : (video.fadeOut ?? 0),
    fit: (['contain', 'fill'] as const).find((fit) => fit === video.fit) ?? 'cover',
    align: { x: alignments[video.align?.x ?? 'center'], y: alignments[video.align?.y ?? 'middle'] },
    ...(isLarger && { box }),
  }
}

/** Every frame is a picture on the disk until its part is made: minutes of them would fill it. */
function stretchesOf(block: QuickExportBlock): QuickExportBlock[] {
  const count = Math.max(1, Math.round(block.durationSec / stretchSec))
  return Array.from({ length: count }, (_none, at) => ({
    ...block,
    offsetSec: block.offsetSec + at * stretchSec,
    durationSec: at < count - 1 ? stretchSec : block.durationSec - at * stretchSec,
  }))
}
/** What a slide on a timeline shows of its clip: past its end the last frame holds. */
function partOf(block: QuickExportBlock, clip: QuickExportClip, offsetSec: number): QuickExportBlock {
  const latestSec = clip.trimOutSec - 2 * shortestClipSec
  const trimInSec = Math.max(0, Math.min(clip.trimInSec + offsetSec * clip.rate, latestSec))
  const trimOutSec = Math.min(clip.trimOutSec, trimInSec + block.durationSec * clip.rate)
  const isEnd = clip.trimOutSec - trimOutSec < shortestClipSec
  const fades = { fadeInSec: offsetSec ? 0 : clip.fadeInSec, fadeOutSec: isEnd ? clip.fadeOutSec : 0 }
  return { ...block, clip: { ...clip, ...fades, trimInSec, trimOutSec } }
}
/** A loop begins again for as long as its slide is shown; its whole rounds are one and the same block. */
function roundsOf(block: QuickExportBlock, clip: QuickExportClip, offsetSec: number): QuickExportBlock[] {
  const roundSec = (clip.trimOutSec - clip.trimInSec) / clip.rate
  if (roundSec < shortestRoundSec) return [partOf(block, clip, offsetSec)]
  const again = { ...clip, fadeInSec: 0 }
  const round = (fromSec: number, durationSec: number, shown = again): QuickExportBlock => {
    const trimInSec = clip.trimInSec + fromSec * clip.rate
    return { ...block, durationSec, clip: { ...shown, trimInSec, trimOutSec: trimInSec + durationSec * clip.rate } }
  }
  const playedSec = offsetSec % roundSec
  const fromSec = roundSec - playedSec > shortestClipSec ? playedSec : 0
  const firstSec = Math.min(roundSec - fromSec, block.durationSec)
  const leftSec = block.durationSec - firstSec
  const [whole, count] = [round(0, roundSec), Math.floor(leftSec / roundSec)]
  const lastSec = leftSec - count * roundSec
  return [
    round(fromSec, firstSec, offsetSec ? again : clip),
    ...Array.from({ length: count }, () => whole),
    ...(lastSec > shortestClipSec ? [round(0, lastSec)] : []),
  ]
}

interface PlannedSlide {
  /** With hard cuts between them. */
  blocks: QuickExportBlock[]
  warning: string | null
}
async function planQuickExportBlock(
  { slide, durationSec, offsetSec, buildStep }: FilmSlide,
  files: ClipFiles,
): Promise<PlannedSlide> {
  const verdict = classifySlideForQuickExport(slide.layers, slide.canvasSize)
  const name = `"${slide.slideName}"`
  const still = { slide, durationSec, clip: null, isMoving: false, offsetSec: offsetSec ?? 0, buildStep }
  if (verdict.kind !== 'clip') {
    const warning = 'reason' in verdict && verdict.reason ? `${name} ${reasonTexts[verdict.reason]}` : null
    return { blocks: verdict.kind === 'moving' ? stretchesOf({ ...still, isMoving: true }) : [still], warning }
  }
  const clip = await clipOf(verdict.layer, verdict.video, slide.canvasSize, files, durationSec + (offsetSec ?? 0))
  if (clip && offsetSec !== undefined) {
    const blocks = isLoop(verdict.video) ? roundsOf(still, clip, offsetSec) : [partOf(still, clip, offsetSec)]
    return { blocks, warning: null }
  }
  if (clip) {
    const lengthSec = (clip.trimOutSec - clip.trimInSec) / clip.rate
    return { blocks: [{ ...still, durationSec: lengthSec, clip }], warning: null }
  }
  const layers = missingMediaLayers(slide.slideName, slide.canvasSize)
  const black = { ...slide, layers, backgroundColor: '#000000', backgroundEnabled: true }
  const warning = `${name} — media file is missing, exported as a black hold`
  return { blocks: [{ ...still, slide: black }], warning }
}

const lengthOf = ({ blocks }: PlannedSlide) => blocks.reduce((sum, { durationSec }) => sum + durationSec, 0)
/** A fade longer than one of its slides would swallow it. */
function planQuickExportCut(
  { preset, durationMs }: ResolvedTransition,
  before: PlannedSlide,
  after: PlannedSlide,
): CutResolution {
  const name = fadeNames[preset]
  const durationSec = Math.min(durationMs / 1000, lengthOf(before) / 2, lengthOf(after) / 2)
  return name && durationSec >= 0.01 ? { kind: 'xfade', name, durationSec } : { kind: 'cut' }
}

type FilmSize = Size & { fps: number }
function buildQuickExportPlan(
  entries: readonly (PlannedSlide & Pick<FilmSlide, 'transition'>)[],
  outputSize: FilmSize,
): QuickExportPlan {
  const plan: QuickExportPlan = { ...outputSize, blocks: [], cuts: [], warnings: [], durationSec: 0 }
  for (const [index, entry] of entries.entries()) {
    const { blocks, warning, transition } = entry
    const before = entries[index - 1]
    if (before) {
      const cut = planQuickExportCut(transition, before, entry)
      plan.cuts.push(cut)
      if (cut.kind === 'xfade') plan.durationSec -= cut.durationSec
    }
    plan.cuts.push(...blocks.slice(1).map(() => ({ kind: 'cut' as const })))
    plan.blocks.push(...blocks)
    plan.durationSec += lengthOf(entry)
    if (warning && warning !== plan.warnings.at(-1)) plan.warnings.push(warning)
  }
  return plan
}

/** What each slide becomes in the film, and what is said to the person before it is made. */
export async function planQuickExport(
  slides: readonly FilmSlide[],
  outputSize: FilmSize,
  files: ClipFiles,
): Promise<QuickExportPlan> {
  const entries = []
  for (const one of slides) entries.push({ ...(await planQuickExportBlock(one, files)), transition: one.transition })
  return buildQuickExportPlan(entries, outputSize)
}
