import type { Layer } from '../../layers/layer.ts'
import type { ResolvedTransition } from '../../motion/resolved.ts'
import { captureRequest, carryPlayingLayers } from './captureRequest.ts'
import type { EngineScene } from './engineScene.ts'
import { TransitionController, type TransitionCapture } from './TransitionController.ts'

type Layers = readonly Layer[]
export interface SceneDriverOptions {
  engine: Omit<EngineScene, 'liveCarryLayerIds' | 'beginLiveCarry'> &
    Partial<Pick<EngineScene, 'liveCarryLayerIds' | 'beginLiveCarry'>>
  allowAmbient?: boolean
  stageSize: () => { width: number; height: number }
  initialSignature?: string | null
  now?: () => number
}
export interface RenderHooks {
  onBeforeRender?: () => void
  onAfterRender?: () => void
}
/** A change that a hand drives; its picture may not be there yet when the hand moves already. */
interface ManualOperation {
  previous: { signature: string | null; layers: Layers }
  isCommitted: boolean
  pendingT: number
  pendingSettle: { toEnd: boolean; velocity: number; resolve: () => void } | null
  isCancelling: boolean
}
type ManualTransition = Pick<ResolvedTransition, 'preset' | 'durationMs' | 'direction' | 'recedeDim'>
export interface ManualCapture {
  commit(layers: Layers, signature: string): void
  abort(): void
}

/** Runs what comes first, the paint or the end of the render, and only once: a render that fails must not hang a change. */
function once(run: () => void): () => void {
  let hasRun = false
  return () => {
    if (hasRun) return
    hasRun = true
    run()
  }
}

/** Plays transitions on a scene that shows a whole set of layers, such as the overlays or the background. */
class SceneTransitionDriver {
  private readonly options: SceneDriverOptions
  private controller: TransitionController | null = null
  private current: { signature: string | null; layers: Layers }
  private manual: ManualOperation | null = null
  private isCapturing = false
  private changes = 0
  private controllerRevision = 0
  private generation = 0

  constructor(options: SceneDriverOptions) {
    this.options = options
    this.current = { signature: options.initialSignature ?? null, layers: [] }
  }

  signature = (): string | null => this.current.signature
  isManual = (): boolean => this.manual !== null
  isTransitioning = (): boolean => this.controller?.isTransitioning() ?? false

  /** Resolves when the layers are drawn. */
  async apply(
    layers: Layers,
    signature: string,
    transition: Partial<ResolvedTransition> = {},
    hooks: RenderHooks = {},
  ): Promise<void> {
    if (signature === this.current.signature) return
    const isFirst = this.current.signature === null
    this.current = { signature, layers }
    this.dropManual()
    const own = ++this.generation
    const capture = isFirst ? null : this.capture(layers, transition)
    hooks.onBeforeRender?.()
    await this.show(layers, () => {
      if (own !== this.generation) return
      if (capture) this.controller?.commitClock(capture)
      hooks.onAfterRender?.()
      this.changes++
    })
  }

  /** The same layers again, without a transition: a value that they show has changed. */
  redraw(onShown: () => void): void {
    void this.show(this.current.layers, () => {
      this.changes++
      onShown()
    })
  }

  private show(layers: Layers, onShown: () => void): Promise<void> {
    const hook = once(onShown)
    this.changes++
    return this.options.engine.render(layers, hook).then(hook, hook)
  }

  private capture(layers: Layers, stored: Partial<ResolvedTransition>): TransitionCapture {
    const { engine, allowAmbient = true, stageSize } = this.options
    const transition: ResolvedTransition = { preset: 'cut', durationMs: 0, ...stored }
    const { liveCarryLayerIds, beginLiveCarry } = engine
    if (liveCarryLayerIds && beginLiveCarry)
      carryPlayingLayers({ liveCarryLayerIds, beginLiveCarry }, layers, transition)
    return this.ensureController().prepareCapture({
      ...captureRequest(transition),
      ...(!allowAmbient && { ambient: undefined }),
      stage: stageSize(),
      direction: transition.direction,
      recedeDim: transition.recedeDim,
    })
  }
  private ensureController(): TransitionController {
    const { engine, now } = this.options
    return (this.controller ??= new TransitionController({ engine, now }))
  }

  /** Freezes the picture for a change by hand; null when none can begin now. */
  captureManual(transition: ManualTransition): ManualCapture | null {
    const isTimed = this.isTransitioning() && !this.controller?.isManual()
    if (this.current.signature === null || this.isCapturing || this.manual?.isCancelling || isTimed) return null
    this.dropManual()
    const stage = this.options.stageSize()
    const capture = this.ensureController().prepareCapture({ ...transition, stage, manual: true })
    if (capture.cut) return null
    this.isCapturing = true
    const own = ++this.generation
    const decide = (run: () => void) => {
      if (!this.isCapturing || own !== this.generation) return
      this.isCapturing = false
      run()
    }
    return {
      commit: (layers, signature) => decide(() => this.beginOperation(capture, layers, signature)),
      abort: () =>
        decide(() => {
          this.controller?.clearTransition()
          this.changes++
        }),
    }
  }
  beginManual(layers: Layers, signature: string, transition: ManualTransition): boolean {
    const capture = this.captureManual(transition)
    capture?.commit(layers, signature)
    return capture !== null
  }

  private beginOperation(capture: TransitionCapture, layers: Layers, signature: string): void {
    const operation: ManualOperation = {
      previous: this.current,
      isCommitted: false,
      pendingT: 0,
      pendingSettle: null,
      isCancelling: false,
    }
    this.manual = operation
    this.current = { signature, layers }
    void this.show(layers, () => {
      if (this.manual !== operation) return
      this.controller?.commitClock(capture)
      operation.isCommitted = true
      this.controller?.setManualProgress(operation.pendingT)
      const { pendingSettle: settle } = operation
      if (settle) void this.settle(settle.toEnd, settle.velocity).then(settle.resolve)
      this.changes++
    })
  }

  setProgress(progress: number): void {
    const operation = this.manual
    if (!operation || operation.pendingSettle || operation.isCancelling) return
    if (operation.isCommitted) this.controller?.setManualProgress(progress)
    else operation.pendingT = Math.min(1, Math.max(0, progress))
  }

  /** Lets go of the picture: it springs to the new layers, or back to those before. */
  async settle(toEnd: boolean, velocity = 0): Promise<void> {
    const operation = this.manual
    if (!operation || operation.isCancelling) return
    if (!operation.isCommitted) {
      if (operation.pendingSettle) return
      return new Promise((resolve) => (operation.pendingSettle = { toEnd, velocity, resolve }))
    }
    if (toEnd) {
      this.manual = null
      return this.controller?.settleManual(true, velocity)
    }
    operation.isCancelling = true
    await this.controller?.settleManual(false, velocity)
    if (this.manual === operation) await this.goBack(operation)
  }

  private goBack(operation: ManualOperation): Promise<void> {
    return new Promise(
      (resolve) =>
        void this.show(operation.previous.layers, () => {
          if (this.manual === operation) {
            this.controller?.endManual()
            this.current = operation.previous
            this.manual = null
            this.changes++
          }
          resolve()
        }),
    )
  }

  finishManual(): void {
    if (this.manual && !this.manual.isCommitted) void this.settle(true)
    else this.controller?.finishManual()
  }

  /** Once a frame. Answers a number that changes whenever the picture did. */
  motionTick(time: number): number {
    const revision = this.controller?.tick(time) ?? this.controllerRevision
    if (revision !== this.controllerRevision) this.changes++
    this.controllerRevision = revision
    return this.changes
  }

  stop(): void {
    this.generation++
    this.dropManual()
    this.controller?.stop()
    this.controller = null
    this.current = { signature: this.options.initialSignature ?? null, layers: [] }
    this.changes++
  }

  /** Whoever waits for a hand to let go must not wait for ever. */
  private dropManual(): void {
    this.manual?.pendingSettle?.resolve()
    this.manual = null
    this.isCapturing = false
  }
}

export const createSceneTransitionDriver = (options: SceneDriverOptions): SceneTransitionDriver =>
  new SceneTransitionDriver(options)
