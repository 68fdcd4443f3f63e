import {
  BlurFilter,
  Container,
  Rectangle,
  Sprite,
  type Point,
  type Texture,
  type Renderer,
  type RenderTexture,
} from 'pixi.js'
import type { BuildContext, NodePose, TextBuildTargetSet, UnitPose } from '../engine/types.ts'
import { own } from '../gpu/ownership.ts'
import { createTarget, drawInto } from '../gpu/targets.ts'
import { BlurProxy, type BlurBankCell, type BlurLevels } from './blurProxy.ts'
import { poseNode, readPose } from './poses.ts'
import { postBuildNotice } from './plates/bakeLog.ts'

export interface BlurSurface {
  renderer: Renderer
  /** Device pixels per unit of the text. */
  resolution: number
  /** How long one call may bake; a still has to wait for all of it. */
  budgetMs: number
}
interface BlurBankLevel {
  blurPx: number
  texture: RenderTexture
}
/** The pieces of one text, drawn once sharp and once for each strength of blur. Ends with the first piece. */
interface TextBuildBlurBank {
  strongestPx: number
  levels: BlurBankLevel[]
  cells: Map<Container, BlurBankCell>
  /** What is still to be drawn, one level each. */
  steps: (() => void)[]
}

/** Weaker blurs than this are not worth a picture of their own. */
const BLUR_THRESHOLD_PX = 0.5
export const BLUR_BUDGET_MS = 4
const LEVELS = 7
const MOST_BYTES = 96 * 2 ** 20
const WIDEST_PX = 4096

const banks = new WeakMap<TextBuildTargetSet, TextBuildBlurBank | 'refused'>()

interface Layout {
  width: number
  height: number
  cells: Map<Container, BlurBankCell>
}
/** Rows of pictures, each with enough room around it for the strongest blur. */
function layOut(nodes: readonly Container[], paddingPx: number, widest: number): Layout {
  const cells: Layout['cells'] = new Map()
  let [x, y, rowHeight, width] = [0, 0, 0, 0]
  for (const node of nodes) {
    const bounds = node.getLocalBounds()
    const [w, h] = [Math.ceil(bounds.width + 2 * paddingPx), Math.ceil(bounds.height + 2 * paddingPx)]
    if (x > 0 && x + w > widest) [x, y, rowHeight] = [0, y + rowHeight, 0]
    cells.set(node, {
      frame: new Rectangle(x, y, w, h),
      x: bounds.x - paddingPx,
      y: bounds.y - paddingPx,
    })
    x += w
    rowHeight = Math.max(rowHeight, h)
    width = Math.max(width, x)
  }
  return { width, height: y + rowHeight, cells }
}

interface Home {
  node: Container
  parent: Container | null
  renderable: boolean
  index: number
  pose: NodePose
  pivot: Point
}
function restoreNodePose({ node, parent, renderable, index, pose, pivot }: Home): void {
  node.removeFromParent()
  parent?.addChildAt(node, Math.min(index, parent.children.length))
  node.renderable = renderable
  node.pivot.copyFrom(pivot)
  poseNode(node, pose)
}

/** Draws nodes at their cells, and puts each back where it was. */
function drawSharp(renderer: Renderer, { cells }: Layout, target: RenderTexture): void {
  const sheet = new Container()
  const homes = [...cells.keys()].map((node): Home => {
    const { parent, renderable } = node
    return {
      node,
      parent,
      renderable,
      index: parent?.getChildIndex(node) ?? 0,
      pose: readPose(node),
      pivot: node.pivot.clone(),
    }
  })
  try {
    for (const [node, { frame, x, y }] of cells) {
      sheet.addChild(node)
      node.renderable = true
      node.pivot.set(0)
      poseNode(node, { x: frame.x - x, y: frame.y - y, scaleX: 1, scaleY: 1, rotation: 0, skewX: 0, alpha: 1 })
    }
    drawInto(renderer, sheet, target)
  } finally {
    homes.toSorted((a, b) => a.index - b.index).forEach(restoreNodePose)
    sheet.destroy()
  }
}

function drawBlurred(renderer: Renderer, sharp: Texture, target: RenderTexture, strength: number): void {
  const filter = new BlurFilter({ strength, quality: 4, resolution: 'inherit' })
  const sprite = new Sprite({ texture: sharp, filters: [filter] })
  drawInto(renderer, sprite, target)
  sprite.destroy()
  filter.destroy()
}

function planBank(
  set: TextBuildTargetSet,
  strongestPx: number,
  { renderer, resolution }: BlurSurface,
): TextBuildBlurBank | null {
  const nodes = set.units.flatMap((unit) => unit.nodes)
  const scale = Math.max(0.25, resolution)
  const layout = layOut(nodes, 2 * strongestPx + 2, WIDEST_PX / scale)
  const { width, height, cells } = layout
  const count = strongestPx > BLUR_THRESHOLD_PX ? LEVELS : 1
  const bytes = width * height * scale ** 2 * 4 * count
  const refuse = (key: string, reason: string) => {
    postBuildNotice(`${key}|${set.layerName}`, set.layerName || 'layer', reason)
    return null
  }
  if (bytes > MOST_BYTES) return refuse('cap', `build blur needs ${Math.round(bytes / 2 ** 20)} MB — it animates sharp`)
  if (!(bytes > 0) || height * scale > WIDEST_PX)
    return refuse('nobank', "can't bake its build blur — it animates sharp")
  const levels = Array.from({ length: count }, (_, index) => {
    const texture = createTarget({ label: `text-build-bank-${index}`, width, height, resolution: scale })
    return { blurPx: (strongestPx * index) / Math.max(1, count - 1), texture }
  })
  own(nodes[0]!, ...levels.map(({ texture }) => texture))
  const steps = levels.map(({ blurPx, texture }, index) =>
    index
      ? () => drawBlurred(renderer, levels[0]!.texture, texture, blurPx)
      : () => drawSharp(renderer, layout, texture),
  )
  return { strongestPx, levels, cells, steps }
}

/** At least one step with each call. */
function pump({ steps }: TextBuildBlurBank, budgetMs: number): void {
  const until = performance.now() + budgetMs
  do steps.shift()?.()
  while (steps.length && performance.now() < until)
}

/** Starts a text's bank or bakes on. One whose blur can't be prepared moves sharp, and is not tried again. */
function ensureBuildBlurBank(set: TextBuildTargetSet, blurPx: number, surface: BlurSurface): TextBuildBlurBank | null {
  let bank = banks.get(set) ?? null
  if (bank === 'refused') return null
  try {
    if (!bank || bank.strongestPx < blurPx) bank = planBank(set, Math.max(blurPx, set.blurDemand ?? 0), surface)
    if (bank) pump(bank, surface.budgetMs)
  } catch (error) {
    console.info('[text-build-blur] bake failed — the build plays without blur', error)
    bank = null
  }
  banks.set(set, bank ?? 'refused')
  return bank
}

/** Before a text's first frame. A slice at a time: what is on stage goes on moving meanwhile. */
export async function prepareBuildBlur({ engine, scale, claims }: BuildContext): Promise<void> {
  for (const set of claims.textBuildTargets.values()) {
    if (!engine.app || (set.blurDemand ?? 0) <= BLUR_THRESHOLD_PX) continue
    const surface = { renderer: engine.app.renderer, resolution: scale, budgetMs: BLUR_BUDGET_MS }
    const isWanted = () => engine.app?.renderer === surface.renderer && !set.units[0]?.nodes[0]?.destroyed
    while (isWanted() && ensureBuildBlurBank(set, 0, surface)?.steps.length)
      await new Promise((resolve) => setTimeout(resolve))
  }
}

const proxies = new WeakMap<Container, BlurProxy>()

function ensureBlurProxy(node: Container, texture: RenderTexture): BlurProxy {
  let proxy = proxies.get(node)
  if (!proxy || proxy.mesh.destroyed) {
    proxy = new BlurProxy(texture)
    proxies.set(node, proxy)
  }
  const { mesh } = proxy
  if (mesh.parent !== node.parent) node.parent!.addChildAt(mesh, node.parent!.getChildIndex(node) + 1)
  return proxy
}

export function endBlur({ units }: TextBuildTargetSet, index: number): void {
  for (const node of units[index]?.nodes ?? []) {
    const proxy = proxies.get(node)
    if (!proxy || node.destroyed) continue
    node.renderable = true
    if (!proxy.mesh.destroyed) proxy.mesh.visible = false
  }
}

function levelsFor({ levels, strongestPx }: TextBuildBlurBank, blurPx: number): BlurLevels {
  const level = Math.min(1, blurPx / Math.max(strongestPx, BLUR_THRESHOLD_PX)) * (levels.length - 1)
  const low = Math.floor(level)
  return { low: levels[low]!.texture, high: levels[Math.ceil(level)]!.texture, mix: level - low }
}

const moved = ['dx', 'dy', 'scale', 'rotation', 'skewX'] as const

/** Draws a piece blurred or smeared in place of its sharp nodes, when its pose asks for that. */
export function poseBlurProxies(
  set: TextBuildTargetSet,
  index: number,
  pose: UnitPose,
  surface: BlurSurface,
  motion: readonly UnitPose[] = [],
): void {
  const blurPx = pose.blur ?? 0
  const isSmeared = motion.length > 1 && motion.some((one) => moved.some((way) => one[way] !== pose[way]))
  const isSeen = pose.alpha > 0 || motion.some((one) => one.alpha > 0)
  const isWanted = isSeen && (blurPx > BLUR_THRESHOLD_PX || isSmeared)
  const bank = isWanted ? ensureBuildBlurBank(set, blurPx, surface) : null
  if (bank?.steps.length)
    postBuildNotice('not-ready', set.layerName, 'bake not ready at build start — the first frames animate without blur')
  if (!bank || bank.steps.length) return endBlur(set, index)
  const levels = levelsFor(bank, blurPx)
  const { nodes, rest } = set.units[index]!
  for (const [at, node] of nodes.entries()) {
    ensureBlurProxy(node, levels.low).draw(node, rest[at]!, bank.cells.get(node)!, isSmeared ? motion : [pose], levels)
    node.renderable = false
  }
}
