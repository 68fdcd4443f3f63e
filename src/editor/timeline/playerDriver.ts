import { buildResolverContext } from '../../hooks/editorStore/resolverContext.ts'
import {
  buildEditorTimelineProgram,
  type TimelineBlock,
  type EditorTimelineProgram,
} from '../../hooks/timeline/editProgram.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { mapLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import type { SlideRenderState } from '../../layers/renderState.ts'
import { resolveTextBuild, type TextBuildRecord } from '../../motion/resolveTextBuild.ts'
import { editTiming } from '../../motion/timeline/editing.ts'
import { createTextBuildDriver } from '../../presenting/output/builds/textBuildDriver.ts'
import { bindEngineScene } from '../../presenting/output/engineScene.ts'
import { createFramePresenter } from '../../presenting/output/framePresenter.ts'
import { createTransitionGate } from '../../presenting/output/transitionGate.ts'
import { collectVideoFills } from '../../renderer/engine/mediaContinuity.ts'
import { RenderEngine } from '../../renderer/engine/RenderEngine.ts'
import { videoManager } from '../../renderer/video/VideoManager.ts'
import type { EditPresenter } from './editPlayback.ts'

const { getState } = useEditorStore
/** A clip that plays this near its place is left alone: seeking would stutter. */
const driftSec = 0.15
const pictureWaitMs = 2000
const cut = { preset: 'cut', durationMs: 0 }

/** The playhead alone starts clips. Under names of their own, they leave the canvas's and the outputs' alone. */
const forPlayer = (layer: Layer): Layer =>
  mapLayerFills(layer, (fill) => {
    if (!fill.video?.src || fill.video.source) return fill
    const playbackMode = fill.video.playbackMode === 'once' ? 'freeze-last' : fill.video.playbackMode
    return { ...fill, id: `edit:${fill.id}`, video: { ...fill.video, manualStart: true, playbackMode } }
  })

/** With the time at which its words begin to come, counted from when its slide came. */
interface PlayerState extends SlideRenderState {
  wordsFromMs: number
}
function buildEditSlideState(
  { file }: EditorTimelineProgram,
  block: TimelineBlock | undefined,
  ms: number,
  size: Size,
): PlayerState {
  const { layers = [], backgroundColor = '#000000', canvasSize = size } = block?.variant ?? {}
  const span = block?.spans.findLast(({ startMs }) => startMs <= ms)
  const { buildStep } = span ?? {}
  const presentationDefault = file?.presentationSettings?.['defaultTextBuild'] as TextBuildRecord | undefined
  return {
    layers: layers.map(forPlayer),
    backgroundColor,
    backgroundEnabled: true,
    backgroundUrl: null,
    ...canvasSize,
    slideKey: `edit:${block?.slideId ?? 'empty'}`,
    motion: cut,
    backgroundMotion: cut,
    textBuild: resolveTextBuild({ variant: block?.variant ?? null, presentationDefault }),
    wordsFromMs: block && span && !span.continues ? span.startMs - block.shownFromMs : 0,
    ...(buildStep !== undefined && { buildStep }),
  }
}

const hasArrived = (element: HTMLVideoElement) =>
  new Promise((resolve) => {
    if (!element.seeking) return resolve(null)
    element.addEventListener('seeked', resolve, { once: true })
    setTimeout(resolve, pictureWaitMs)
  })

/** Shows the program at any time on the editor's engine; of several wishes that wait, only the last. */
export class EditPlayerDriver implements EditPresenter {
  private readonly engine: RenderEngine
  private readonly size: Size
  private readonly gate
  private readonly builds
  private readonly frames
  private readonly stopFrames: () => void
  /** Null while the transitions' clock runs. */
  private frozenAt: number | null = null
  private clockOffset = 0
  /** While builds are started: they began when their words did, not when the playhead came there. */
  private buildsFrom: number | null = null
  private shown: { key: string; layers: Layer[]; origin: number | null } | null = null
  private pending: { ms: number; rate: number; at: number } | null = null
  private isDraining = false
  private isOver = false

  constructor(engine: RenderEngine, size: Size) {
    this.engine = engine
    this.size = size
    this.gate = createTransitionGate({ current: engine }, undefined, { now: this.clock, startsClips: false })
    this.builds = createTextBuildDriver({ current: engine }, { now: () => this.buildsFrom ?? this.clock() })
    const scene = bindEngineScene({ current: engine })
    let tick = { at: NaN, revision: 0 }
    this.frames = createFramePresenter({
      present: () => engine.present(),
      getFrameRevision: videoManager.getFrameRevision,
      sceneRevision: () => engine.sceneRenderCount,
      effectClock: () => engine.effectClock,
      generativeAnimator: () => engine.generativeAnimator,
      motionTick: () => {
        const at = this.clock()
        if (at !== tick.at) tick = { at, revision: this.gate.motionTick(at) + this.builds.motionTick() }
        // A transition that is parked must not be cleared away as forgotten.
        if (this.frozenAt !== null && this.gate.isTransitioning()) scene.setTransitionOverlayTtl(Infinity)
        return tick.revision
      },
    })
    engine.setEditorVideoHold(false)
    this.stopFrames = videoManager.onFrameUpdate(this.frames.wake)
    this.frames.start()
  }

  private clock = (): number => this.frozenAt ?? performance.now() + this.clockOffset
  private setClock(time: number, isRunning: boolean): void {
    this.clockOffset = time - performance.now()
    this.frozenAt = isRunning ? null : time
  }

  present(ms: number, rate: number): void {
    this.pending = { ms, rate, at: performance.now() }
    if (!this.isDraining) void this.drain()
  }
  invalidate(): void {
    if (this.shown) this.shown.key = ''
  }
  destroy(): void {
    this.isOver = true
    this.pauseClips()
    this.frames.stop()
    this.stopFrames()
    this.gate.stop()
    this.builds.stop()
    this.engine.setEditorVideoHold(true)
  }

  private async drain(): Promise<void> {
    this.isDraining = true
    for (let wish = this.pending; wish && !this.isOver; wish = this.pending) {
      this.pending = null
      await this.showAt(wish).catch((error: unknown) => console.warn('[editPlayer] present failed', error))
    }
    this.isDraining = false
  }

  private async showAt({ ms, rate, at }: NonNullable<typeof this.pending>): Promise<void> {
    const program = buildEditorTimelineProgram(getState())
    const { blocks } = program
    const block = blocks.findLast(({ startMs }) => startMs <= ms)
    const state = buildEditSlideState(program, block, ms, this.size)
    const key = `${state.slideKey}#${state.buildStep ?? 0}`
    const offsetMs = () => ms - (block?.shownFromMs ?? 0) + (performance.now() - at) * rate
    const motion = block?.transition && ms - block.startMs < block.transition.durationMs ? block.transition : null
    const isHeld = this.shown?.key === key && this.gate.isTransitioning()
    if (motion && !isHeld) {
      const before = blocks[block!.index - 1]!
      const outgoing = buildEditSlideState(program, before, before.endMs - 1, this.size)
      // While it plays, the picture before is on the screen already.
      if (!rate || !this.shown?.key.startsWith(`${outgoing.slideKey}#`)) {
        await this.draw(outgoing, '', null)
        await this.seekClips((before.endMs - before.shownFromMs) / 1000 - 1 / editTiming.fps, 0)
        this.engine.present()
      }
      await this.draw({ ...state, motion }, key, this.clock())
    } else if (!motion && (this.shown?.key !== key || (!rate && this.gate.isTransitioning())))
      await this.draw(state, key, null)
    const time = (this.shown?.origin ?? 0) + offsetMs()
    // Words that have come go away again with the playhead.
    if (!rate && !state.wordsFromMs && time < this.clock()) {
      this.builds.stop()
      this.startBuilds(state)
    }
    this.setClock(time, rate !== 0)
    await this.seekClips(offsetMs() / 1000, rate)
    this.frames.markDirty()
  }

  private startBuilds(state: PlayerState): void {
    this.buildsFrom = (this.shown?.origin ?? 0) + state.wordsFromMs
    this.builds.onAfterRender(state)
    this.buildsFrom = null
  }

  private async draw(state: PlayerState, key: string, origin: number | null): Promise<void> {
    const { layers, backgroundColor, width, height, buildStep = null } = state
    if (this.isOver) return
    if (origin === null) this.gate.reset()
    else this.frozenAt = origin
    const commit = this.gate.onBeforeRender(state)
    this.pauseClips()
    this.shown = { key, layers, origin }
    this.builds.onBeforeRender(state)
    this.engine.resolverCtx = buildResolverContext(getState())
    const options = { backgroundColor, backgroundEnabled: true, sourceCanvasSize: { width, height }, buildStep }
    // The engine has logged it; the transition goes on with what could be drawn.
    await this.engine.render(layers, { ...options, sourceProjectPath: getState().currentProjectPath }).catch(() => {})
    if (this.isOver) return
    // The slide before has all its words.
    if (key) this.startBuilds(state)
    else this.builds.stop()
    commit()
  }

  private clips = () => collectVideoFills(this.shown?.layers ?? []).filter(({ fillId }) => fillId.startsWith('edit:'))
  private pauseClips(): void {
    for (const { fillId } of this.clips()) videoManager.pause(fillId)
  }

  private async seekClips(seconds: number, rate: number): Promise<void> {
    const placing = this.clips().map(async ({ fillId, fill }) => {
      const element = videoManager.peekVideo(fillId)
      if (!element || this.isOver) return
      const { startTime = 0, endTime = Infinity, playbackRate = 1, playbackMode } = fill.video!
      const [length, played] = [Math.min(endTime, element.duration) - startTime, seconds * playbackRate]
      const isOver = playbackMode === 'freeze-last' && played >= length
      const wanted = startTime + (isOver ? length - 1 / editTiming.fps : played % length)
      if (!rate || isOver) videoManager.pause(fillId)
      if (Math.abs(element.currentTime - wanted) > (rate ? driftSec : 0.001)) videoManager.seek(fillId, wanted)
      videoManager.setPlaybackRate(fillId, playbackRate * (rate || 1))
      if (rate && !isOver) videoManager.play(fillId)
      else await hasArrived(element)
    })
    await Promise.all(placing)
  }
}
