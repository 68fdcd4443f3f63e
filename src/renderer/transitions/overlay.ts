import { Container, Graphics, Sprite, type Texture } from 'pixi.js'
import { activateRetired, hideRetiredOver } from '../builds/retire.ts'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import { sceneViewport, type SubScene } from '../engine/SubScene.ts'
import type { MixWeights, OverlayOptions, OverlayPose } from '../engine/types.ts'
import { cancelCarry, endCarry, followCarryAudio } from './carry.ts'
import { takeOverFrame } from './frames.ts'
import { applyMix } from './mix.ts'

const DEFAULT_TTL_MS = 5000
const DIM_LABEL = 'transition-overlay-dim'

export function setTransitionOverlay(
  engine: RenderEngine,
  texture: Texture | null,
  options: OverlayOptions = {},
): void {
  const scene = engine.scene(options.scene)
  if (!texture || !engine.app || !scene.bandGroup) return endTransition(engine, scene)
  const { transition } = scene
  // What the running change carried is part of the frozen picture now.
  if (transition.transitionOverlay) endCarry(engine, scene)
  engine.garbage.discard(transition.transitionOverlay)
  hideRetiredOver(scene)
  const overlay = createOverlay(engine, scene, texture, options.below ?? false)
  if (options.below) scene.bandGroup.addChildAt(overlay, 0)
  else scene.bandGroup.addChild(overlay)
  transition.transitionOverlay = overlay
  transition.transitionOverlayExpiresAt = performance.now() + (options.ttlMs ?? DEFAULT_TTL_MS)
  if (!applyMix(engine, scene)) endTransition(engine, scene)
}

function createOverlay(engine: RenderEngine, scene: SubScene, texture: Texture, isBelow: boolean): Container {
  const { width, height } = sceneViewport(engine, scene)
  const centre = { x: width / 2, y: height / 2 }
  const label = `transition-overlay:${scene.name}`
  const overlay = new Container({ label, eventMode: 'none', pivot: centre, position: centre })
  overlay.addChild(new Sprite({ texture }))
  const { transitionCarry: carry } = scene.transition
  if (carry) overlay.addChild(carry.node)
  const takesOver = activateRetired(scene, () => takeOverFrame(scene, { gives: true }))
  const above = carry && !takesOver ? takeOverFrame(scene, { gives: false }) : null
  if (above) overlay.addChild(new Sprite({ texture: above }))
  if (isBelow) overlay.addChild(new Graphics({ label: DIM_LABEL, alpha: 0 }).rect(0, 0, width, height).fill('#000000'))
  return overlay
}

/** False when the overlay is gone already: what was to move against it must cut. */
export function setTransitionOverlayTtl(engine: RenderEngine, ttlMs: number, scene?: string): boolean {
  const { transition } = engine.scene(scene)
  transition.transitionOverlayExpiresAt = performance.now() + ttlMs
  return transition.transitionOverlay !== null
}

export function setTransitionMix(engine: RenderEngine, mix: MixWeights | null, name?: string): void {
  const scene = engine.scene(name)
  scene.transition.transitionMix = mix
  if (!applyMix(engine, scene) && scene.transition.transitionOverlay) endTransition(engine, scene)
}

/** Shifts by slide units, like the motion of the incoming slide: else a gap would open between the two. */
export function setTransitionOverlayState(engine: RenderEngine, pose: OverlayPose, name?: string): void {
  const scene = engine.scene(name)
  const { transitionOverlay: overlay, transitionMix: mix } = scene.transition
  if (!overlay || overlay.destroyed || !engine.app) return
  const { width, height } = sceneViewport(engine, scene)
  const fit = scene.lastFitScaleFactor
  for (const node of [scene.textBuilds.active?.motion, overlay]) {
    if (!node || node.destroyed) continue
    node.scale.set(pose.scale)
    node.position.set(width / 2 + pose.dx * fit, height / 2 + pose.dy * fit)
  }
  if (!mix) {
    overlay.alpha = pose.alpha
    followCarryAudio(scene, pose.alpha)
  }
  const dim = overlay.getChildByLabel(DIM_LABEL)
  if (dim && pose.dim !== undefined) dim.alpha = pose.dim
}

/** Takes overlay, mix and carried media off a scene; what lies under them shows at once. */
export function endTransition(engine: RenderEngine, scene: SubScene): void {
  const { transition } = scene
  if (transition.transitionOverlay) endCarry(engine, scene)
  else cancelCarry(engine, scene)
  engine.garbage.discard(transition.transitionOverlay)
  hideRetiredOver(scene)
  activateRetired(scene, () => null)
  transition.transitionOverlay = null
  transition.transitionMix = null
  applyMix(engine, scene)
}
