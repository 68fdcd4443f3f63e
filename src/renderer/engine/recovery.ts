import type { Application } from 'pixi.js'
import { forgetBuiltLayers } from '../assembly/builtLayers.ts'
import { setSlideMotion } from '../assembly/sceneMotion.ts'
import { restartBatching } from '../gpu/batching.ts'
import { pruneDestroyedNodes } from '../gpu/destroyedNodes.ts'
import { keepMaskSurfaces } from '../masks/paintSurfaces.ts'
import { rendererPorts } from '../ports.ts'
import { endTransition } from '../transitions/overlay.ts'
import { pruneScene } from './holdFrame.ts'
import type { RenderEngine } from './RenderEngine.ts'
import type { SubScene } from './SubScene.ts'

/** Frames in a row that may fail before the hosts are asked for a new engine: about a second. */
const PRESENT_FAILURE_LIMIT = 60
const MIX_SUSPENSION_MS = 30_000

export interface RecoveryState {
  presentFailureStreak: number
  presentRecoveryWarned: boolean
  /** Suspends the transition mixes of all scenes. */
  mixSuppressedUntil: number
  mixSuppressionPending: boolean
  stopWatching: (() => void)[]
}
export const createRecoveryState = (): RecoveryState => ({
  presentFailureStreak: 0,
  presentRecoveryWarned: false,
  mixSuppressedUntil: 0,
  mixSuppressionPending: false,
  stopWatching: [],
})

/** A paint that throws must not end the live picture: what broke it is taken out, and the next render rebuilds. */
export function recoverFromPresentFailure(engine: RenderEngine, error: unknown): void {
  const { recovery, app } = engine
  const scenes = [...engine.scenes.values()]
  const labels = [...scenes.flatMap((scene) => pruneScene(engine, scene)), ...pruneDestroyedNodes(app!.stage)]
  for (const scene of scenes) forgetBuiltLayers(engine, scene)
  keepMaskSurfaces(engine, new Set())
  restartBatching(app!.renderer)
  if (!labels.length) scenes.forEach((scene) => remount(app!, scene))
  if (!recovery.presentRecoveryWarned) {
    recovery.presentRecoveryWarned = true
    console.warn(
      `[RenderEngine] present() threw during app.render() — pruned ${labels.length} destroyed scene node(s) [${labels.join(', ')}] and recovered; live output preserved instead of crash-looping`,
      error,
    )
  }
  recovery.presentFailureStreak++
  if (recovery.presentFailureStreak < PRESENT_FAILURE_LIMIT || !engine.deviceLostHandlers.size) return
  recovery.presentFailureStreak = 0
  handleContextLoss(engine, app!, `present() unrecoverable after ${PRESENT_FAILURE_LIMIT} frames`)
}

/** Makes the renderer forget the draw instructions that it kept for a scene. */
function remount({ stage }: Application, { root }: SubScene): void {
  if (!root || root.parent !== stage) return
  const index = stage.getChildIndex(root)
  stage.removeChild(root)
  stage.addChildAt(root, index)
}

function handleContextLoss(engine: RenderEngine, app: Application, reason: string): void {
  if (engine.app !== app || engine.contextLost || engine.isDestroying) return
  engine.contextLost = true
  const surface = engine.surfaceLabel
  console.error(`[RenderEngine] ${surface}: GPU context lost (${reason}) — recovering`)
  rendererPorts.health.record('engine.recovery', { phase: 'lost', surface, reason })
  for (const handler of new Set(engine.deviceLostHandlers)) {
    try {
      handler(reason)
    } catch (error) {
      console.error('[RenderEngine] device-lost handler threw:', error)
    }
  }
}

const namedScenes = (engine: RenderEngine, message: string): SubScene[] =>
  [...engine.scenes.values()].filter((scene) =>
    [`:${scene.name}"`, `:${scene.name}'`, `:${scene.name}]`].some((label) => message.includes(label)),
  )

/** A texture used twice in one submit breaks the mix of two slides: transitions run as cuts for a while. */
export function handleGpuError(engine: RenderEngine, app: Application, message: string): void {
  if (engine.app !== app || engine.isDestroying) return
  const surface = engine.surfaceLabel
  rendererPorts.health.record('gpu.error', { surface, message: message.slice(0, 200) })
  if (!/used in (a )?submit/i.test(message)) return
  const blamed = namedScenes(engine, message)
  const suspended = blamed.length ? blamed.map((scene) => scene.transition) : [engine.recovery]
  const now = performance.now()
  const isKnown = suspended.every((state) => now < state.mixSuppressedUntil)
  for (const state of suspended) {
    state.mixSuppressedUntil = now + MIX_SUSPENSION_MS
    state.mixSuppressionPending = true
  }
  if (isKnown) return
  const cut = (blamed.length ? blamed : [...engine.scenes.values()]).filter(
    ({ transition }) => transition.transitionMix || transition.transitionOverlay,
  )
  for (const scene of cut) {
    endTransition(engine, scene)
    setSlideMotion(engine, null, scene.name)
  }
  const names = blamed.map((scene) => scene.name).join(',') || 'all'
  rendererPorts.health.record('transition.mixDegradedToCut', { surface, scenes: cut.length, blamed: names })
}

export function stopWatching(engine: RenderEngine): void {
  engine.recovery.stopWatching.splice(0).forEach((stop) => stop())
}

/** Watches the GPU of one application; events of a replaced one are ignored. */
export function watchGpu(engine: RenderEngine, app: Application): void {
  stopWatching(engine)
  const { stopWatching: stops } = engine.recovery
  const device = (app.renderer as { gpu?: { device?: GPUDevice } }).gpu?.device
  if (!device) {
    const { canvas } = app
    const onLost = () => handleContextLoss(engine, app, 'webglcontextlost')
    canvas.addEventListener('webglcontextlost', onLost)
    const contextLossCleanup = () => canvas.removeEventListener('webglcontextlost', onLost)
    stops.push(contextLossCleanup)
    return
  }
  let isWatching = true
  stops.push(() => (isWatching = false))
  void device.lost?.then(({ reason, message }) => {
    if (isWatching && reason !== 'destroyed') handleContextLoss(engine, app, reason || message || 'device lost')
  })
  if (!device.addEventListener) return
  const onError = (event: GPUUncapturedErrorEvent) =>
    handleGpuError(engine, app, event.error?.message ?? 'unknown GPU error')
  device.addEventListener('uncapturederror', onError)
  const gpuErrorCleanup = () => device.removeEventListener('uncapturederror', onError)
  stops.push(gpuErrorCleanup)
}
