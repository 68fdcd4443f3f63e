import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import type { SlideRenderState } from '../../layers/renderState.ts'
import { RenderEngine } from '../../renderer/engine/RenderEngine.ts'
import { whenDrawn } from '../../renderer/gpu/whenDrawn.ts'
import { collectVideoFills } from '../../renderer/engine/mediaContinuity.ts'
import { rendererPorts } from '../../renderer/ports.ts'
import { createTextBuildDriver } from './builds/textBuildDriver.ts'
import { attachDeviceLostRecovery, reportSurfaceReady } from './deviceRecovery.ts'
import { FreezeProbe } from './diagnostics/FreezeProbe.ts'
import { bindEngineScene } from './engineScene.ts'
import { createFramePresenter, type FramePresenter } from './framePresenter.ts'
import { beginSlideMotion, noteBackgroundMotion } from './pageClocks.ts'
import { createSceneTransitionDriver } from './sceneTransitionDriver.ts'
import { backgroundSceneLayers, hasBackgroundApart, slideSceneLayers } from './sceneLayers.ts'
import { ShowClock } from './showClock.ts'
import { createTransitionGate } from './transitionGate.ts'
import { rewindHidden } from './videoCues.ts'
import { liveVariablesOf } from '../../fills/resolveValue.ts'
import { followOutputDiagnostics } from '../../services/app/outputDiagnostics.ts'
import { afterResizing, shownResolution } from './shownSize.ts'

/** Where the picture comes from: the editor's store, or what an output window was sent. */
export interface RenderStates {
  get(): SlideRenderState | null
  subscribe(listener: () => void): () => void
}
export interface LiveRendererOptions {
  states: RenderStates
  /** Filled with the picture, which keeps its shape. */
  element: HTMLElement
  /** Device pixels per slide unit, at most: unless it is captured or watched elsewhere, no more than the element shows. */
  resolution: number
  fps: number
  /** Names the surface in log lines and recovery events. */
  surface?: string
  /** The room sees the state, or the first frame of its transition. */
  onShown?: (state: SlideRenderState) => void
  /** Somebody sees the picture elsewhere, also while the page or the element is out of sight. */
  isWatchedElsewhere?: () => boolean
  /** It is in the page, but scrolled away. */
  isOutOfSight?: () => boolean
  /** The window's paints are what a device or a stream gets: they must not stop while the picture rests. */
  isCaptured?: boolean
  /** A small picture beside the page's main one, which alone starts and parks the clips that they share. */
  isFeed?: boolean
  /** It goes to a room or a device, so "Show output diagnostics" is meant for it. */
  isOutput?: boolean
  /** The canvas is read for the host. */
  capture?: {
    /** The picture is drawn to fit it, whatever `resolution` says. */
    size: Size
    /** A paint that is put off is made up. */
    mayPaint: () => boolean
    /** Burns a count into every frame, by which a skip can be seen. */
    countsFrames: boolean
  }
  /** Right after each paint, while the canvas can be read. */
  onPainted?: (canvas: HTMLCanvasElement) => void
}
export interface LiveRenderer {
  readonly presenter: FramePresenter
  /** Starts once; fails when this machine can't draw. */
  start(): Promise<void>
  /** The old picture stays until the new engine has drawn its own. */
  restart(): Promise<void>
  stop(): Promise<void>
  /** The element came into view. */
  refresh(): void
  /** A transition runs that somebody sees. */
  isMoving: () => boolean
  /** Builds the next slide out of sight, once the one before is up. */
  prewarm(state: SlideRenderState): Promise<void>
  /** What draws; null before its start. */
  getBackend: () => string | null
  /** Hands over the canvas, which can be read only right now; false when there is none. */
  readPicture(read: (canvas: HTMLCanvasElement) => void): boolean
}

/** Beyond this the clocks of console and output can't agree, and the room would wait for nothing. */
const LONGEST_LEAD_MS = 2000
/** A slide that was pressed longer ago has moved on other screens since, or in the window that this one takes over from. */
const LATE_MS = 3000
const BAR_PLACES = 30

/** The count, and a bar that moves on with it: a skip shows as a jump. */
const describePaint = (count: number) => `${String(count).padStart(6, '0')} ${' '.repeat(count % BAR_PLACES)}|`
/** The slide that has just come has the processor to itself for this long. */
const PREWARM_AFTER_MS = 150
const emptyStage: Size = { width: 1920, height: 1080 }
const canvasStyle = 'position:absolute;inset:0;width:100%;height:100%;object-fit:contain'

const slideOptions = ({ width, height, ownerProjectPath, buildStep }: SlideRenderState) => ({
  backgroundEnabled: false,
  sourceCanvasSize: { width, height },
  sourceProjectPath: ownerProjectPath ?? null,
  buildStep: buildStep ?? null,
})

const signatureOf = (layers: readonly Layer[]): string => JSON.stringify(layers)

/** Draws whatever state is on air, with its transitions. It must know neither the editor nor its store. */
class OutputRenderer implements LiveRenderer {
  private readonly options: LiveRendererOptions
  private readonly surface: string
  private readonly ref: { current: RenderEngine | null } = { current: null }
  private readonly clock = new ShowClock()
  private readonly gate
  private readonly builds = createTextBuildDriver(this.ref, { now: this.clock.now })
  private readonly overlayBuilds = createTextBuildDriver(this.ref, {
    scene: 'overlay',
    onlyNewLayers: true,
    now: this.clock.now,
  })
  private readonly probe = new FreezeProbe()
  private readonly sceneOptions = () => ({
    backgroundEnabled: false,
    sourceCanvasSize: this.shown ?? emptyStage,
    sourceProjectPath: this.shown?.ownerProjectPath ?? null,
  })
  private readonly background = createSceneTransitionDriver({
    engine: bindEngineScene(this.ref, 'background', this.sceneOptions),
    stageSize: () => this.shown ?? emptyStage,
    now: this.clock.now,
  })
  /** Decided for each slide as it comes: a background that is cleared under it then leaves in one way only. */
  private isBackgroundApart = false
  private readonly overlays = createSceneTransitionDriver({
    engine: bindEngineScene(this.ref, 'overlay', this.sceneOptions),
    allowAmbient: false,
    stageSize: () => this.shown ?? emptyStage,
    initialSignature: signatureOf([]),
    now: this.clock.now,
  })
  readonly presenter: FramePresenter
  private dueTimer: ReturnType<typeof setTimeout> | undefined
  private taken: SlideRenderState | null = null
  private starting: Promise<void> | null = null
  private canvas: HTMLCanvasElement | null = null
  /** Raised by every start and stop: what an earlier one still does must not count. */
  private run = 0
  private shown: SlideRenderState | null = null
  private movingSlideKey: string | null = null
  private nextSlideKey: string | null = null
  private changes = 0
  private covers = 0
  private paints = 0
  private showsDiagnostics = false
  private showing: Promise<void> = Promise.resolve()
  private ends: (() => void)[] = []

  constructor(options: LiveRendererOptions) {
    this.options = options
    this.surface = options.surface ?? 'output'
    this.gate = createTransitionGate(this.ref, undefined, { now: this.clock.now, startsClips: !options.isFeed })
    this.presenter = this.createLiveOutputPresenter()
  }
  private createLiveOutputPresenter(): FramePresenter {
    return createFramePresenter({
      targetFps: this.options.fps,
      alwaysPresent: this.options.isCaptured ?? false,
      present: this.present,
      getFrameRevision: () => rendererPorts.liveInputs.revision() + this.paints,
      effectClock: () => this.ref.current?.effectClock ?? null,
      generativeAnimator: () => this.ref.current?.generativeAnimator ?? null,
      sceneRevision: () => this.ref.current?.sceneRenderCount ?? 0,
      motionTick: this.moveOn,
      isHidden: this.isHidden,
    })
  }

  start = (): Promise<void> => {
    this.starting ??= this.startLiveOutputRenderer().catch((error: unknown) => {
      this.starting = null
      throw error
    })
    return this.starting
  }
  restart = async (): Promise<void> => {
    const old = { engine: this.ref.current, canvas: this.canvas }
    this.stopLiveOutputRenderer()
    try {
      await this.start()
    } finally {
      await old.engine?.destroy()
      old.canvas?.remove()
    }
  }
  stop = async (): Promise<void> => {
    const { current: engine } = this.ref
    this.stopLiveOutputRenderer()
    this.canvas?.remove()
    this.canvas = null
    await engine?.destroy()
  }
  refresh = (): void => {
    this.presenter.markDirty()
    const { current: engine } = this.ref
    if (engine && this.shown && this.resolutionFor(this.shown) !== engine.currentResolution) void this.show(this.shown)
  }
  private resolutionFor(stage: Size): number {
    const { element, resolution, capture, isCaptured, isWatchedElsewhere } = this.options
    if (capture) return Math.min(capture.size.width / stage.width, capture.size.height / stage.height)
    if (isCaptured || isWatchedElsewhere?.()) return resolution
    return Math.min(resolution, shownResolution(element, stage) ?? this.ref.current?.currentResolution ?? Infinity)
  }
  isMoving = (): boolean => !this.isHidden() && this.isTransitioning()
  private isTransitioning = (): boolean =>
    this.gate.isTransitioning() ||
    this.overlays.isTransitioning() ||
    this.background.isTransitioning() ||
    this.builds.isMoving() ||
    this.overlayBuilds.isMoving()
  private moveOn = (): number => {
    const time = this.clock.step(this.isTransitioning())
    const words = this.builds.motionTick() + this.overlayBuilds.motionTick()
    return this.gate.motionTick(time) + this.overlays.motionTick(time) + this.background.motionTick(time) + words
  }
  private present = (): boolean => {
    const { current: engine } = this.ref
    if (!engine) return true
    const { capture } = this.options
    // What covers the canvas while it takes another size is not read with it.
    if (capture && (this.covers || !capture.mayPaint())) return false
    if (capture?.countsFrames || this.showsDiagnostics) engine.setProbeText(describePaint(++this.paints))
    if (this.probe.isEnabled()) {
      const [clip] = collectVideoFills(this.shown?.layers ?? [])
      const videoTime = clip && rendererPorts.video.peekVideo(clip.fillId)?.currentTime
      engine.setProbeText(this.probe.sample({ now: performance.now(), videoTime }))
    }
    const isPainted = engine.present()
    if (isPainted && this.canvas) this.options.onPainted?.(this.canvas)
    return isPainted
  }
  private isHidden = (): boolean =>
    !this.options.isWatchedElsewhere?.() &&
    (document.hidden || !this.options.element.isConnected || this.options.isOutOfSight?.() === true)
  getBackend = (): string | null => this.ref.current?.rendererKind ?? null
  readPicture(read: (canvas: HTMLCanvasElement) => void): boolean {
    const { canvas } = this
    if (!canvas?.width || !this.ref.current?.present()) return false
    read(canvas)
    return true
  }

  private stopLiveOutputRenderer(): void {
    this.run++
    this.starting = null
    this.presenter.stop()
    this.ends.splice(0).forEach((end) => end())
    this.gate.stop()
    this.overlays.stop()
    this.background.stop()
    this.builds.stop()
    this.overlayBuilds.stop()
    this.probe.reset()
    clearTimeout(this.dueTimer)
    this.ref.current = null
    this.shown = null
  }

  private async startLiveOutputRenderer(): Promise<void> {
    const run = ++this.run
    const engine = new RenderEngine()
    const engineSize = this.options.states.get() ?? emptyStage
    const resolution = this.resolutionFor(engineSize)
    try {
      await engine.init({
        width: engineSize.width,
        height: engineSize.height,
        antialias: true,
        resolution,
        rendererPreference: 'webgl',
        surface: this.surface,
      })
      if (run !== this.run) return await engine.destroy()
      const canvas = engine.getCanvas()
      if (!canvas) throw new Error('[liveOutputRenderer] engine init produced no canvas')
      this.adopt(engine, canvas)
    } catch (error) {
      await engine.destroy()
      throw error
    }
    await this.follow()
    if (run === this.run) reportSurfaceReady(this.surface)
  }

  private adopt(engine: RenderEngine, canvas: HTMLCanvasElement): void {
    // Beside it the slide's scene goes on moving while its next slide is built.
    engine.createScene('overlay', { order: 1 })
    engine.createScene('background', { order: -1 })
    this.ref.current = engine
    this.canvas = canvas
    canvas.style.cssText = canvasStyle
    const recovery = { surface: this.surface, onRecover: this.restart }
    this.ends.push(attachDeviceLostRecovery(engine, recovery))
  }

  private async follow(): Promise<void> {
    const { states, element } = this.options
    const { refresh } = this
    const { wake } = this.presenter
    document.addEventListener('visibilitychange', refresh)
    this.ends.push(
      () => document.removeEventListener('visibilitychange', refresh),
      rendererPorts.video.onFrameUpdate(wake),
      states.subscribe(this.take),
      afterResizing(element, refresh),
    )
    if (this.options.isOutput) this.ends.push(followOutputDiagnostics(this.showDiagnostics))
    this.presenter.start()
    if (!this.options.isFeed) this.probe.refreshFromStorage()
    const { canvas } = this
    this.taken = states.get()
    await this.show(this.taken)
    // Below an older canvas until now: it is taken away when this one has its picture.
    if (canvas && canvas === this.canvas) element.prepend(canvas)
  }

  private showDiagnostics = (isOn: boolean): void => {
    if (isOn === this.showsDiagnostics) return
    this.showsDiagnostics = isOn
    this.ref.current?.setProbeText(null)
    this.presenter.markDirty()
  }

  /** A state that names its time waits for it, so that all screens change together. */
  private take = (): void => {
    const state = this.options.states.get()
    if (state === this.taken) return
    this.taken = state
    clearTimeout(this.dueTimer)
    const waitMs = (state?.applyAt ?? 0) - Date.now()
    if (waitMs > 0 && waitMs < LONGEST_LEAD_MS) this.dueTimer = setTimeout(() => void this.show(state), waitMs)
    else void this.show(state)
  }
  private show(state: SlideRenderState | null): Promise<void> {
    this.showing = this.applyLiveRenderState(state)
    return this.showing
  }
  async prewarm(state: SlideRenderState): Promise<void> {
    await this.start()
    const { changes, showing } = this
    // The slide that comes up now may still be taking over what was built for it.
    await showing
    await new Promise((resolve) => setTimeout(resolve, PREWARM_AFTER_MS))
    const engine = this.ref.current
    const screen = engine?.app?.screen
    if (!engine || !screen || changes !== this.changes) return
    // A slide of another size gets another surface.
    if (screen.width !== state.width || screen.height !== state.height) return
    // One that is still being built, for a slide that was passed by, would refuse this one.
    if (state.slideKey !== this.nextSlideKey) engine.discardStagedScene()
    this.nextSlideKey = state.slideKey
    await engine.prewarmScene(state.slideKey, slideSceneLayers(state, hasBackgroundApart(state)), slideOptions(state))
  }

  private async applyLiveRenderState(state: SlideRenderState | null): Promise<void> {
    const { current: engine } = this.ref
    if (!engine) return
    const change = ++this.changes
    if (state && state.slideKey !== this.shown?.slideKey) this.isBackgroundApart = hasBackgroundApart(state)
    this.shown = state
    if (!state) return this.clear(engine)
    noteBackgroundMotion(state)
    const uncover = this.resizeLiveOutput(engine, state)
    const layers = slideSceneLayers(state, this.isBackgroundApart)
    const commit = this.gate.onBeforeRender(state, { layers, beforeCapture: () => this.builds.onBeforeCapture(state) })
    this.builds.onBeforeRender(state)
    this.probe.markCue(state.slideKey)
    this.showOverlays(state)
    const backgroundShown = this.showBackground(state)
    this.presenter.wake()
    let release: (() => void) | undefined
    const startBuilds = () => {
      if (release || change !== this.changes) return
      release = this.builds.hold()
      this.builds.onAfterRender(state)
      this.beginMotion(state)
    }
    await engine
      .render(layers, {
        ...slideOptions(state),
        yieldBetweenLayers: true,
        onBeforeFirstPaint: startBuilds,
      })
      // The engine has logged it; the transition goes on with what could be drawn.
      .catch(() => {})
    startBuilds()
    await backgroundShown
    const isCut = !engine.scene().transition.transitionOverlay && !engine.scene().motionState
    // The first paint uploads the new slide below the old one's picture: no time of the transition is lost to it.
    if (engine.app && engine === this.ref.current && (!isCut || this.isTransitioning())) await whenDrawn(engine.app)
    this.clock.begin()
    commit()
    release?.()
    uncover()
    if (engine !== this.ref.current) return
    if (isCut && !this.isTransitioning() && this.canvas && !this.options.isCaptured) {
      this.options.onPainted?.(this.canvas)
      this.presenter.markPainted()
    } else this.presenter.markDirty()
    // Also when its clock has moved on meanwhile: on a busy machine that happens during every pass.
    if (state.slideKey === this.shown?.slideKey) this.options.onShown?.(state)
  }

  /** The same slide may be drawn many times, such as for each second of a clock. */
  private beginMotion({ slideKey, applyAt, cueAt = Infinity }: SlideRenderState): void {
    if (this.options.isFeed || slideKey === this.movingSlideKey) return
    this.movingSlideKey = slideKey
    const isLate = Date.now() - cueAt > LATE_MS
    beginSlideMotion(applyAt ?? (isLate ? cueAt : undefined))
  }

  private clear(engine: RenderEngine): void {
    this.movingSlideKey = null
    this.gate.reset()
    this.builds.stop()
    this.overlayBuilds.stop()
    void this.overlays.apply([], signatureOf([]))
    this.background.stop()
    engine.discardStagedScene()
  }

  private showBackground(state: SlideRenderState): Promise<void> {
    const layers = backgroundSceneLayers(state, this.isBackgroundApart)
    // The ground is made anew each time, with ids of its own.
    const signature = layers.length
      ? `${state.backgroundEnabled && state.backgroundColor} ${signatureOf(layers.filter(({ tier }) => tier))}`
      : ''
    if (signature === this.background.signature() && state.liveValues && liveVariablesOf(layers).length)
      this.background.redraw(this.refresh)
    return this.background.apply(layers, signature, state.backgroundMotion)
  }

  private showOverlays({ overlayLayers: layers = [], overlayTextBuild: textBuild, ...state }: SlideRenderState): void {
    const overlays = { slideKey: signatureOf(layers), layers, ...(textBuild && { textBuild }) }
    const isChanging = overlays.slideKey !== this.overlays.signature()
    void this.overlays.apply(layers, overlays.slideKey, state.overlayMotion, {
      onBeforeRender: () => {
        if (!this.options.isFeed) rewindHidden(layers)
        this.overlayBuilds.onBeforeRender(overlays)
      },
      onAfterRender: () => {
        this.overlayBuilds.onAfterRender(overlays)
        this.presenter.markDirty()
      },
    })
    if (!isChanging && state.liveValues && liveVariablesOf(layers).length)
      this.overlays.redraw(() => {
        this.overlayBuilds.motionTick()
        this.presenter.markDirty()
      })
    // Words that have left must not come back for the frames until their overlay is gone.
    this.overlayBuilds.onLeave(state.overlayLeave, { waits: isChanging })
  }

  /** Slides of another shape need another surface. A copy of the last picture covers it until theirs is drawn. */
  private resizeLiveOutput(engine: RenderEngine, { width, height }: Size): () => void {
    const screen = engine.app?.screen
    const { canvas } = this
    if (!screen || !canvas) return () => {}
    const resolution = this.resolutionFor({ width, height })
    if (screen.width === width && screen.height === height) {
      if (resolution !== engine.currentResolution)
        for (const scene of [this.overlays, this.background]) scene.redraw(this.refresh)
      engine.resize(width, height, resolution)
      return () => {}
    }
    const copy = document.createElement('canvas')
    copy.width = canvas.width
    copy.height = canvas.height
    copy.style.cssText = `${canvasStyle};background:#000`
    engine.present()
    copy.getContext('2d')?.drawImage(canvas, 0, 0)
    canvas.after(copy)
    this.gate.reset()
    this.background.stop()
    engine.resize(width, height, resolution)
    this.covers++
    return () => {
      this.covers--
      copy.remove()
    }
  }
}

export const createLiveRenderer = (options: LiveRendererOptions): LiveRenderer => new OutputRenderer(options)
