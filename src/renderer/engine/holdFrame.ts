import { Sprite } from 'pixi.js'
import { forgetBuiltLayers } from '../assembly/builtLayers.ts'
import { pruneDestroyedNodes } from '../gpu/destroyedNodes.ts'
import { drawInto, ensureTarget } from '../gpu/targets.ts'
import { endTransition } from '../transitions/overlay.ts'
import type { RenderEngine } from './RenderEngine.ts'
import { sceneViewport, type SubScene } from './SubScene.ts'

/** Takes dead nodes out of a scene's tree, and off its books, so that it can be painted again. */
export function pruneScene(engine: RenderEngine, scene: SubScene): string[] {
  const labels = scene.root ? pruneDestroyedNodes(scene.root) : []
  if (!labels.length) return labels
  if (scene.transition.transitionOverlay?.destroyed) endTransition(engine, scene)
  if (scene.backgroundSprite?.destroyed) {
    scene.backgroundSprite = null
    scene.backgroundKey = ''
  }
  forgetBuiltLayers(engine, scene)
  return labels
}

function capture(engine: RenderEngine, scene: SubScene): boolean {
  const { renderer } = engine.app!
  const { width, height } = sceneViewport(engine, scene)
  scene.holdTexture = ensureTarget(scene.holdTexture, {
    label: `rt-subscene-hold:${scene.name}`,
    width,
    height,
    resolution: engine.currentResolution,
  })
  const draw = () => drawInto(renderer, scene.root!, scene.holdTexture!)
  try {
    draw()
    return true
  } catch (error) {
    const labels = pruneScene(engine, scene)
    if (!labels.length) {
      console.warn('[RenderEngine] sub-scene hold capture failed:', error)
      return false
    }
    try {
      draw()
      console.warn(
        `[RenderEngine] sub-scene hold capture threw — pruned ${labels.length} destroyed node(s) [${labels.join(', ')}] and recaptured`,
      )
      return true
    } catch (again) {
      console.warn('[RenderEngine] sub-scene hold capture failed after pruning:', again)
      return false
    }
  }
}

/** Shows the scene as it is now while its tree is taken apart; other scenes go on painting beside it. */
export function mountHoldFrame(engine: RenderEngine, scene: SubScene): void {
  const { root, mainContainer } = scene
  if (engine.scenes.size < 2 || !engine.app || !root || !mainContainer || scene.holdSprite) return
  const { width, height } = sceneViewport(engine, scene)
  if (!(width > 0 && height > 0) || !capture(engine, scene)) return
  scene.holdSprite = new Sprite({ texture: scene.holdTexture!, label: `subscene-hold:${scene.name}` })
  root.addChild(scene.holdSprite)
  showLive(scene, false)
}

/** Leaving text lies beside the slide, and is in the held picture too. */
function showLive({ bandGroup, textBuilds: { retiringHost } }: SubScene, isShown: boolean): void {
  for (const node of [bandGroup, retiringHost]) if (node && !node.destroyed) node.visible = isShown
}

export function releaseHoldFrame(scene: SubScene): void {
  // The texture stays for the next time.
  scene.holdSprite?.destroy()
  scene.holdSprite = null
  showLive(scene, true)
}
