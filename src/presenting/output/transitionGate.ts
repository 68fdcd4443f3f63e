import type { Layer } from '../../layers/layer.ts'
import type { SlideRenderState } from '../../layers/renderState.ts'
import { rendererPorts } from '../../renderer/ports.ts'
import { captureRequest, carryPlayingLayers } from './captureRequest.ts'
import { bindEngineScene, type EngineRef } from './engineScene.ts'
import { TransitionController } from './TransitionController.ts'
import { VideoCues } from './videoCues.ts'

export interface TransitionGate {
  /** Before a state is rendered. Call what it answers when that state is about to be painted. `layers`: those in the gate's scene. */
  onBeforeRender(state: SlideRenderState, hooks?: { layers?: Layer[]; beforeCapture?: () => void }): () => void
  /** Once a frame. Answers a number that changes whenever the picture did. */
  motionTick(time: number): number
  isTransitioning(): boolean
  stop(): void
  reset(): void
}

const isCleared = (slideKey: string | null) => slideKey?.endsWith(':cleared') ?? false

/** Plays the transition of each new slide, and of a background that comes or goes under one that stays. */
export function createTransitionGate(
  engine: EngineRef,
  sceneName?: string,
  { now = () => performance.now(), startsClips = true }: { now?: () => number; startsClips?: boolean } = {},
): TransitionGate {
  const scene = bindEngineScene(engine, sceneName)
  const cues = new VideoCues()
  let controller: TransitionController | null = null
  let slideKey: string | null = null
  let backgroundId: string | undefined
  let generation = 0

  function changeSlide(state: SlideRenderState, beforeCapture?: () => void): () => void {
    if (!engine.current || !state.slideKey) return () => {}
    const [from, backgroundBefore] = [slideKey, backgroundId]
    slideKey = state.slideKey
    backgroundId = state.layers.find(({ tier }) => tier === 'background')?.id
    if (from === null || (from === slideKey && backgroundId === backgroundBefore)) return () => {}
    const motion = from === slideKey ? state.backgroundMotion : state.motion
    const own = ++generation
    const current = (controller ??= new TransitionController({ engine: scene, now }))
    const carryAmbientScale = isCleared(from) || isCleared(slideKey)
    const persisting = engine.current.persistingMediaLayerIds(state.layers, sceneName)
    const liveCarryCount = carryPlayingLayers(scene, state.layers, motion)
    beforeCapture?.()
    const excludeCount = persisting.size
    const advance = { from, to: slideKey, excludeCount, liveCarryCount, carryAmbientScale }
    rendererPorts.health.record('gate.advance', advance)
    const capture = current.prepareCapture({
      ...captureRequest(motion),
      stage: { width: state.width, height: state.height },
      carryAmbientScale,
      excludeSnapshotLayerIds: persisting,
      direction: state.direction,
    })
    return () => {
      if (own === generation) current.commitClock(capture)
    }
  }

  function stop(): void {
    generation++
    controller?.stop()
    controller = null
    slideKey = null
    cues.reset()
  }

  return {
    onBeforeRender(state, { layers = state.layers, beforeCapture } = {}) {
      const isSameSlide = state.slideKey === slideKey
      const commit = changeSlide({ ...state, layers }, beforeCapture)
      const { layers: own, overlayLayers = [], isJoined } = state
      if (startsClips && !isSameSlide && isCleared(state.slideKey)) {
        cues.clear(own, overlayLayers)
        return () => {
          commit()
          if (slideKey === state.slideKey) cues.follow(own, overlayLayers, now())
        }
      }
      if (!startsClips || !cues.isNew(state.cueAt)) return commit
      if (!isJoined) cues.prepare(own)
      return () => {
        commit()
        if (!cues.isLatest(state.cueAt)) return
        // An output that joins takes the clips where they are.
        if (isJoined) cues.follow(own, overlayLayers, now())
        else cues.start(state, now(), isSameSlide)
      }
    },
    motionTick(time) {
      if (!controller?.isTransitioning()) cues.park(time)
      return controller?.tick(time) ?? 0
    },
    isTransitioning: () => controller?.isTransitioning() ?? false,
    stop,
    reset: stop,
  }
}
