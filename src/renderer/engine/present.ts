import { setSlideMotion } from '../assembly/sceneMotion.ts'
import { endTransition } from '../transitions/overlay.ts'
import { recoverFromPresentFailure } from './recovery.ts'
import type { RenderEngine } from './RenderEngine.ts'
import type { SubScene } from './SubScene.ts'
import { renderInSoftware } from '../gpu/software.ts'

/**
 * A scene alone on its engine keeps its last frame while it is rebuilt. Beside others it goes on showing it, but never
 * half a slide.
 */
function isPaintable(engine: RenderEngine, scene: SubScene): boolean {
  if (!scene.isRendering) return true
  return engine.scenes.size > 1 && (!scene.isHalfBuilt || !!scene.holdSprite)
}

function clearStalledOverlays(engine: RenderEngine): void {
  for (const scene of engine.scenes.values()) {
    const { transitionOverlay, transitionOverlayExpiresAt } = scene.transition
    if (!transitionOverlay || performance.now() <= transitionOverlayExpiresAt) continue
    console.warn('[RenderEngine] transition overlay outlived its duration — force-cleared (driver stalled?)')
    endTransition(engine, scene)
    setSlideMotion(engine, null, scene.name)
  }
}

export function paintStage(engine: RenderEngine): void {
  engine.generativeAnimator.drawDue()
  if (engine.drawsInSoftware) renderInSoftware(engine.app!)
  else engine.app!.render()
}

/** One paint of the whole stage; one that throws is recovered from and counts as none. */
export function paint(engine: RenderEngine): boolean {
  try {
    paintStage(engine)
  } catch (error) {
    recoverFromPresentFailure(engine, error)
    return false
  }
  engine.recovery.presentFailureStreak = 0
  engine.presentsPainted++
  return true
}

/** Paints what the scenes show now. False when nothing was painted. */
export function present(engine: RenderEngine): boolean {
  const { app } = engine
  if (!app || !engine.isInitialized || engine.isDestroying || engine.contextLost) return false
  if (![...engine.scenes.values()].every((scene) => isPaintable(engine, scene))) return false
  clearStalledOverlays(engine)
  if (!paint(engine)) return false
  void engine.garbage.flush(app, () => !engine.isDestroying)
  return true
}
