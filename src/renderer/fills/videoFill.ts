import { Graphics } from 'pixi.js'
import type { Fill, VideoFill } from '../../fills/fill.ts'
import { liveInputKeyOfFill } from '../../fills/liveInput.ts'
import { mediaKeyOf } from '../engine/mediaContinuity.ts'
import { rendererPorts } from '../ports.ts'
import { keyOut } from './chromaKeys.ts'
import { buildFillStack, type FillStackRow } from './fillStack.ts'
import { createImageFill } from './imageFill.ts'
import { hasPicture, VideoLoadError } from '../video/loadVideo.ts'
import { buildAgain, inTime } from './lateMedia.ts'
import { resolveFillMediaUrl } from './mediaAddress.ts'
import { placeInBox, type Painted } from './mediaNode.ts'
import { effectOptions, type PaintJob } from './paintJob.ts'
import { isTaintedVideoElement, videoTexture } from './videoFrames.ts'
import { configurePlayback, type VideoSurface } from './videoPlayback.ts'
import { recipeOf } from '../../fills/motionFills.ts'
import { paintRecipePoster } from './recipePoster.ts'

/** A timer may be early by a moment, and would be refused. */
const RETRY_MARGIN_MS = 20

function surfaceRole({ ctx }: PaintJob): VideoSurface {
  if (ctx.purpose !== 'live') return 'passive'
  return ctx.engine.editorVideoHold ? 'editor' : 'program'
}

const isTainted = (element: HTMLVideoElement) =>
  isTaintedVideoElement(element, (src) => rendererPorts.health.record('video.taintedElementSkipped', { src }))

function fitVideoSprite(job: PaintJob, fillId: string, element: HTMLVideoElement, video: VideoFill) {
  const { texture, release } = videoTexture(element)
  const { node, sprite, covers } = placeInBox(texture, job.box, video, job.missingFit)
  sprite.once('destroyed', () => queueMicrotask(release))
  keyOut(job, fillId, sprite, video.chromaKey)
  return { node, covers: covers && !video.chromaKey, sprite }
}

/** The effects that belong to the input itself, wherever it is shown. */
export function buildInputEffectRows(job: PaintJob, effects: readonly Fill[]): FillStackRow[] {
  return effects
    .filter((effect) => effect.visible !== false)
    .map((effect) => ({
      label: `input-${effect.type}`,
      filters: rendererPorts.effects.filters(effect, effectOptions(job)),
    }))
}

/** Until an input shows a picture of its own, its poster stands in, or a dark box. */
async function createLivePosterFill(job: PaintJob, id: string, video: VideoFill, isGuest: boolean): Promise<Painted> {
  const { source: _live, ...media } = video
  const hasPoster = !!(media.src || media.assetRef || media.assetHash)
  const poster = hasPoster ? await createImageFill(job, { id, image: media } as Fill) : null
  if (poster) {
    keyOut(job, id, poster.node, video.chromaKey)
    return { ...poster, covers: poster.covers && !video.chromaKey }
  }
  const { width, height, outline } = job.box
  const pen = new Graphics({ label: 'live-input-placeholder' })
  // A guest who is away leaves no box on the room's screens.
  const covers = !isGuest || surfaceRole(job) !== 'program'
  return { node: (outline?.(pen) ?? pen.rect(0, 0, width, height)).fill({ color: '#14161a', alpha: +covers }), covers }
}

/** The input's paint under the effects of its own. */
function foldLiveInputPaint(job: PaintJob, painted: Painted, effects?: readonly Fill[]): Painted {
  if (!effects?.length) return painted
  const rows = buildInputEffectRows(job, effects)
  return { ...painted, node: buildFillStack([{ display: painted.node }, ...rows]) }
}

async function createLiveInputFill(job: PaintJob, fill: Fill, name: string): Promise<Painted> {
  const { liveInputs, values, video: player } = rendererPorts
  const { ctx } = job
  const isLive = ctx.purpose === 'live'
  const found = liveInputKeyOfFill(fill, (reference) => values.resolve(reference, ctx.resolver, ctx.resolveScope))
  if (isLive) liveInputs.follow(name, found)
  const liveInputKey = found ?? ''
  const element = liveInputs.peekElement(liveInputKey)
  const config = liveInputs.getConfig(liveInputKey)
  const video = { ...(config?.chromaKey && { chromaKey: config.chromaKey }), ...config?.transform, ...fill.video }
  const isShown = element && hasPicture(element) && !isTainted(element)
  if (isShown && isLive) player.registerStreamVideo(fill.id, element)
  // Its input reports nothing further once it is live.
  if (element && !isShown && isLive) void firstPicture(element).then((late) => late && buildAgain(ctx))
  const painted = isShown
    ? fitVideoSprite({ ...job, missingFit: 'cover' }, fill.id, element, video)
    : await createLivePosterFill(job, fill.id, video, liveInputKey.startsWith('guest:'))
  return foldLiveInputPaint(job, painted, config?.effects)
}

const firstPicture = (element: HTMLVideoElement): Promise<HTMLVideoElement | null> =>
  new Promise((resolve) => {
    if (hasPicture(element)) return resolve(element)
    const ends = new AbortController()
    const settle = (result: HTMLVideoElement | null) => {
      ends.abort()
      resolve(result)
    }
    // One that was loaded long ago has no picture for as long as it seeks.
    for (const name of ['loadeddata', 'canplay', 'seeked'])
      element.addEventListener(name, () => hasPicture(element) && settle(element), ends)
    element.addEventListener('error', () => settle(null), ends)
  })

async function loadElement(job: PaintJob, fill: Fill, url: string): Promise<HTMLVideoElement | null> {
  const { video } = rendererPorts
  // An export shows what plays, as it is at that moment.
  const isStill = job.ctx.purpose === 'detached'
  const current = isStill ? video.peekVideo(fill.id) : null
  // Under the fill's own name, a still of an older version would take the clip away from the slide on stage.
  const name = isStill ? `still:${fill.id}` : fill.id
  return firstPicture(current ?? (await video.getVideo(name, url, fill.video!)))
}

/** The file may be on a drive that is only just coming: the slide shows the rest until then. */
function retryLater({ ctx }: PaintJob, error: unknown): void {
  if (ctx.purpose !== 'live' || !(error instanceof VideoLoadError) || error.retryInMs === null) return
  setTimeout(() => buildAgain(ctx), error.retryInMs + RETRY_MARGIN_MS)
}

async function createFileVideoFill(job: PaintJob, fill: Fill, url: string): Promise<Painted | null> {
  const loading = loadElement(job, fill, url)
  loading.catch((error: unknown) => retryLater(job, error))
  const element = await inTime(job.ctx, loading)
  if (!element || isTainted(element)) return null
  const surface = surfaceRole(job)
  configurePlayback(fill, element, surface, job.ctx.scene)
  const painted = fitVideoSprite(job, fill.id, element, fill.video!)
  if (surface === 'passive') return painted
  // Not earlier: a clip that begins faded out would seem to cover nothing.
  return {
    ...painted,
    settle: () => rendererPorts.effects.attachVideoFade(painted.sprite, element, fill.video!, surface),
  }
}

/** A clip, a live input or a generated background: whatever a video fill plays, in frames and shapes alike. */
export async function createVideoFill(job: PaintJob, fill: Fill): Promise<Painted | null> {
  const { video } = fill
  const liveKey = mediaKeyOf(fill)
  if (liveKey?.startsWith('live')) return createLiveInputFill(job, fill, liveKey)
  const recipe = recipeOf(fill)
  const generated =
    recipe && (await (await import('../generative/buildGenerativeFill.ts')).buildGenerativeFill(job, fill, recipe))
  if (generated) return generated
  const url = video && (await resolveFillMediaUrl(job.ctx, video))
  if (url) return createFileVideoFill(job, fill, url)
  if (recipe) return paintRecipePoster(job, recipe)
  console.warn('[FillCompositor] Video fill missing src')
  return null
}
