import type { Container, RenderTexture } from 'pixi.js'
import { recoverFromPresentFailure } from '../engine/recovery.ts'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import { sceneViewport, type SubScene } from '../engine/SubScene.ts'
import { drawInto, ensureTarget } from '../gpu/targets.ts'
import { rendererPorts } from '../ports.ts'
import { isPlainPicture } from '../gpu/software.ts'

/** The frozen pictures of one scene. They are used again for each change and end with the scene's tree. */
interface Frames {
  snapshotTarget: RenderTexture | null
  /** A change during a running one is drawn here: the other still shows in it. */
  spare: RenderTexture | null
  /** What lay above the layers that leave live; null when the last frame was not split. */
  snapshotTargetOver: RenderTexture | null
  pendingOverSnapshot: boolean
}
const framesByTree = new WeakMap<Container, Frames>()

function framesOf(tree: Container): Frames {
  const known = framesByTree.get(tree)
  if (known) return known
  const frames: Frames = { snapshotTarget: null, spare: null, snapshotTargetOver: null, pendingOverSnapshot: false }
  framesByTree.set(tree, frames)
  const end = () =>
    [frames.snapshotTarget, frames.spare, frames.snapshotTargetOver].forEach((texture) => texture?.destroy(true))
  tree.once('destroyed', () => queueMicrotask(end))
  return frames
}

/** The lowest place in the main container that a layer left to stay live; -1 when none did. */
function splitIndex({ transition, textBuilds }: SubScene): number {
  const lowest = [transition.transitionCarry?.layers[0]?.index, textBuilds.pending?.retireSplitIndex].filter(
    (at) => at !== undefined,
  )
  return lowest.length ? Math.min(...lowest) : -1
}

/** Hides nodes while something is drawn; they come back whatever happens. */
function without(nodes: readonly (Container | null | undefined)[], draw: () => void): void {
  const hidden = nodes.filter((node) => !!node && !node.destroyed && node.visible) as Container[]
  hidden.forEach((node) => (node.visible = false))
  try {
    draw()
  } finally {
    hidden.forEach((node) => (node.visible = true))
  }
}

/** The lowest scene's colour is that of the whole surface, so its picture needs it. */
function clearColorFor(engine: RenderEngine, scene: SubScene) {
  const isLowest = [...engine.scenes.values()].every((other) => other === scene || other.order > scene.order)
  return scene.backdrop && isLowest ? engine.app!.renderer.background.colorRgba : '#00000000'
}

/**
 * Freezes what a scene shows now, a running change included: the next one begins with exactly the picture that the
 * room sees. Null while the scene is taken apart, and when it can't be drawn; callers play a cut then.
 */
export function captureFrameSnapshot(
  engine: RenderEngine,
  excluded?: ReadonlySet<string>,
  name?: string,
): RenderTexture | null {
  try {
    return capture(engine, excluded, name)
  } catch (error) {
    // What has died on the old slide must not keep the new one from the room.
    recoverFromPresentFailure(engine, error)
    return null
  }
}

function capture(engine: RenderEngine, excluded: ReadonlySet<string> = new Set(), name?: string): RenderTexture | null {
  const scene = engine.scene(name)
  const { root, bandGroup, mainContainer, transition, textBuilds } = scene
  if (!engine.app || !engine.isInitialized || engine.contextLost || scene.isHalfBuilt) return null
  if (!root || !bandGroup || !mainContainer) return null
  const { width, height } = sceneViewport(engine, scene)
  if (!(width > 0 && height > 0)) return null
  const startedAt = performance.now()
  const { renderer } = engine.app
  const antialias = engine.drawsInSoftware ? !isPlainPicture(root) : renderer.view.antialias
  const options = { width, height, resolution: engine.currentResolution, antialias }
  const frames = framesOf(bandGroup)
  if (transition.transitionOverlay) [frames.snapshotTarget, frames.spare] = [frames.spare, frames.snapshotTarget]
  const frame = ensureTarget(frames.snapshotTarget, { ...options, label: `rt-snapshot:${scene.name}` })
  frames.snapshotTarget = frame
  const split = splitIndex(scene)
  const above = split < 0 ? [] : mainContainer.children.slice(split)
  const left = [
    ...[...textBuilds.retiringSets.values()].map(({ inner }) => inner),
    ...[...excluded].map((id) => scene.displayCache.get(id)?.node),
  ]
  without([...left, ...above], () => drawInto(renderer, root, frame, undefined, clearColorFor(engine, scene)))
  frames.pendingOverSnapshot = above.length > 0
  if (frames.pendingOverSnapshot) {
    const over = ensureTarget(frames.snapshotTargetOver, { ...options, label: `rt-snapshot-over:${scene.name}` })
    frames.snapshotTargetOver = over
    const below = [scene.backdropRect, ...mainContainer.children.slice(0, split)]
    without([...left, ...below], () => drawInto(renderer, root, over))
  }
  const ms = Math.round(performance.now() - startedAt)
  rendererPorts.health.record('transition.snapshot', { ms, width, height, split: frames.pendingOverSnapshot })
  return frame
}

/** The picture above the layers that leave live, once for each capture. With `gives`, the caller owns it from now on. */
export function takeOverFrame(scene: SubScene, { gives }: { gives: boolean }): RenderTexture | null {
  const frames = scene.bandGroup && framesByTree.get(scene.bandGroup)
  if (!frames?.pendingOverSnapshot) return null
  frames.pendingOverSnapshot = false
  const { snapshotTargetOver: over } = frames
  if (gives) frames.snapshotTargetOver = null
  return over
}
