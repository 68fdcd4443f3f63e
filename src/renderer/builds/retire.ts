import { Container, Sprite, type Texture } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import { staysApartFromText } from '../../motion/editing/transitions.ts'
import type { ResolvedTextBuild } from '../../motion/resolved.ts'
import { releaseLayer } from '../assembly/builtLayers.ts'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import { sceneViewport, type SubScene } from '../engine/SubScene.ts'
import { own } from '../gpu/ownership.ts'
import { rendererPorts } from '../ports.ts'
import type { RetiringSet } from './state.ts'

export interface RetiredText {
  generation: number
  retired: { layerId: string; key: string }[]
}

/** No layer has such an id. */
const RETIRED = '\0retired:'
export const isRetiredKey = (key: string): boolean => key.startsWith(RETIRED)
let generations = 0

interface Run {
  /** Bottom first. */
  ids: string[]
  splitIndex: number
  refusal: string | null
}

/** The topmost unbroken run of leaving texts: only that can lie above the next slide without changing places. */
function findRun(scene: SubScene, leaving: ReadonlySet<string>, layers: readonly Layer[]): Run {
  const idOf = new Map([...scene.displayCache].map(([id, { node }]) => [node, id]))
  const byId = new Map(layers.map((layer) => [layer.id, layer]))
  const children = scene.mainContainer!.children
  const run: Run = { ids: [], splitIndex: -1, refusal: null }
  for (let index = children.length - 1; index >= 0; index--) {
    const node = children[index]!
    if (!node.visible) continue
    const id = idOf.get(node)
    if (id !== undefined && leaving.has(id)) {
      run.ids.unshift(id)
      run.splitIndex = index
    } else if (run.ids.length) break
    else if (node !== scene.backgroundSprite && !staysApartFromText(byId.get(id ?? '')))
      return { ...run, refusal: 'blend-or-adjustment-above' }
  }
  return hasContentBelowCarry(scene, run) ? { ids: [], splitIndex: -1, refusal: 'content-between-carry-and-text' } : run
}

/** What lies between a carried video and the text would end up above the text. */
function hasContentBelowCarry({ transition, mainContainer }: SubScene, { ids, splitIndex }: Run): boolean {
  const carrySplitIndex = transition.transitionCarry?.layers[0]?.index
  if (carrySplitIndex === undefined || !ids.length) return false
  return (
    splitIndex < carrySplitIndex ||
    mainContainer!.children.slice(carrySplitIndex, splitIndex).some(({ visible }) => visible)
  )
}

/** Lifts leaving text off the slide, so that it plays its way out above the next one. Other text goes with the slide. */
export function retireTextBuildLayers(
  engine: RenderEngine,
  { bandBuild, layers }: { bandBuild: ResolvedTextBuild; layers: readonly Layer[] },
  name?: string,
): RetiredText | null {
  const scene = engine.scene(name)
  const { textBuilds, transition } = scene
  const isReady = engine.app && scene.mainContainer && scene.root && scene.bandGroup && !scene.isHalfBuilt
  // During a running change the whole picture is frozen as it is.
  if (!isReady || transition.transitionOverlay) return null
  const texts = new Set(layers.filter((layer) => layer.type === 'text').map((layer) => layer.id))
  const leaves = ({ known, out }: ResolvedTextBuild) => known && !!out && out.durationMs > 0
  const leaving = [...textBuilds.targets].filter(([key, set]) => texts.has(key) && leaves(set.build ?? bandBuild))
  if (!leaving.length) return null
  const run = findRun(scene, new Set(leaving.map(([key]) => key)), layers)
  if (run.ids.length < leaving.length)
    rendererPorts.health.record('overlap.follows', {
      scene: scene.name,
      layers: leaving.length - run.ids.length,
      reason: run.refusal ?? 'group-or-below-other-content',
    })
  if (!run.ids.length) return null
  const set = lift(engine, scene, run)
  scene.lastRenderHash = ''
  const [count, splitIndex] = [run.ids.length, run.splitIndex]
  rendererPorts.health.record('overlap.retire', { scene: scene.name, layers: count, splitIndex })
  return { generation: set.generation, retired: run.ids.map((layerId, index) => ({ layerId, key: set.keys[index]! })) }
}

function hostOf(scene: SubScene): Container {
  const { textBuilds, root, bandGroup } = scene
  if (!textBuilds.retiringHost || textBuilds.retiringHost.destroyed)
    textBuilds.retiringHost = new Container({ label: `retiring-text:${scene.name}`, eventMode: 'none' })
  textBuilds.retiringHost.removeFromParent()
  root!.addChildAt(textBuilds.retiringHost, root!.getChildIndex(bandGroup!) + 1)
  return textBuilds.retiringHost
}

function lift(engine: RenderEngine, scene: SubScene, { ids, splitIndex }: Run): RetiringSet {
  const { textBuilds, mainContainer } = scene
  const { width, height } = sceneViewport(engine, scene)
  const centre = { x: width / 2, y: height / 2 }
  const generation = ++generations
  const motion = new Container({ label: `retiring-set:${generation}`, pivot: centre, position: centre })
  const inner = new Container()
  inner.scale.copyFrom(mainContainer!.scale)
  inner.position.copyFrom(mainContainer!.position)
  motion.addChild(inner)
  hostOf(scene).addChild(motion)
  const set: RetiringSet = { generation, retireSplitIndex: splitIndex, motion, inner, keys: [], layers: [], over: null }
  for (const id of ids) {
    const targets = textBuilds.targets.get(id)!
    const built = releaseLayer(scene, id)!
    const key = `${RETIRED}${generation}:${id}`
    textBuilds.targets.set(key, targets)
    textBuilds.textBuildSettled.delete(id)
    inner.addChild(built.node)
    set.keys.push(key)
    set.layers.push({ id, built })
  }
  textBuilds.retiringSets.set(generation, set)
  textBuilds.pending = set
  return set
}

/** The overlay is on: leaving text moves with it, below the frozen picture of what lay above. True when it took that. */
export function activateRetired({ textBuilds }: SubScene, takeOver: () => Texture | null): boolean {
  const set = textBuilds.pending
  textBuilds.pending = null
  textBuilds.active = set
  const texture = set && takeOver()
  if (!texture) return false
  set.over = new Sprite({ texture, label: 'retiring-over' })
  own(set.over, texture)
  set.motion.addChild(set.over)
  return true
}
/** The change that the frozen picture belongs to has ended. */
export function hideRetiredOver({ textBuilds }: SubScene): void {
  for (const { over } of textBuilds.retiringSets.values()) if (over && !over.destroyed) over.visible = false
}

export function setRetiredTextAlpha(engine: RenderEngine, generation: number, alpha: number, scene?: string): void {
  const set = engine.scene(scene).textBuilds.retiringSets.get(generation)
  if (set && !set.inner.destroyed) set.inner.alpha = alpha
}

export function endRetiredText(engine: RenderEngine, generation: number, name?: string): void {
  const { textBuilds } = engine.scene(name)
  const set = textBuilds.retiringSets.get(generation)
  if (!set) return
  textBuilds.retiringSets.delete(generation)
  if (textBuilds.pending === set) textBuilds.pending = null
  if (textBuilds.active === set) textBuilds.active = null
  for (const key of set.keys) textBuilds.targets.delete(key)
  engine.garbage.discard(set.motion)
}
export function clearRetiredText(engine: RenderEngine, name?: string): void {
  for (const generation of engine.scene(name).textBuilds.retiringSets.keys()) endRetiredText(engine, generation, name)
}
