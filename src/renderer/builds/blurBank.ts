import { BlurFilter, Container, Rectangle, Sprite, type Texture, type Renderer, type RenderTexture } from 'pixi.js'
import type { TextBuildTargetSet, UnitPose } from '../engine/types.ts'
import { own } from '../gpu/ownership.ts'
import { createTarget, drawInto } from '../gpu/targets.ts'
import { BlurProxy, type BankCell, type BlurLevels } from './blurProxy.ts'
import { poseNode, readPose } from './poses.ts'

export interface BlurSurface {
  renderer: Renderer
  /** Device pixels per unit of the text. */
  resolution: number
}
/** The pieces of one text, drawn once sharp and once for each strength of blur. Ends with the first piece. */
interface BlurBank {
  strongestPx: number
  levels: { blurPx: number; texture: RenderTexture }[]
  cells: Map<Container, BankCell>
}

/** Weaker blurs than this are not worth a picture of their own. */
const BLUR_THRESHOLD_PX = 0.5
const LEVELS = 7
const MOST_BYTES = 96 * 2 ** 20
const WIDEST_PX = 4096

const banks = new WeakMap<TextBuildTargetSet, BlurBank | 'refused'>()

interface Layout {
  width: number
  height: number
  cells: Map<Container, BankCell>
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

/** Draws nodes at their cells, and puts each back where it was. */
function drawSharp(renderer: Renderer, { cells }: Layout, target: RenderTexture): void {
  const sheet = new Container()
  const homes = [...cells.keys()].map((node) => {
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
    for (const { node, parent, renderable, index, pose, pivot } of homes.toSorted((a, b) => a.index - b.index)) {
      node.removeFromParent()
      parent?.addChildAt(node, Math.min(index, parent.children.length))
      node.renderable = renderable
      node.pivot.copyFrom(pivot)
      poseNode(node, pose)
    }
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

function bake(set: TextBuildTargetSet, strongestPx: number, { renderer, resolution }: BlurSurface): BlurBank | null {
  const nodes = set.units.flatMap((unit) => unit.nodes)
  const scale = Math.max(0.25, resolution)
  const layout = layOut(nodes, 2 * strongestPx + 2, WIDEST_PX / scale)
  const { width, height, cells } = layout
  const count = strongestPx > BLUR_THRESHOLD_PX ? LEVELS : 1
  const bytes = width * height * scale ** 2 * 4 * count
  if (!(bytes > 0) || bytes > MOST_BYTES || height * scale > WIDEST_PX) {
    const size = `needs ${Math.round(bytes / 2 ** 20)} MB`
    console.info(`[text-build-blur] "${set.layerId}" build blur ${size} — it animates sharp`)
    return null
  }
  const levels = Array.from({ length: count }, (_, index) => {
    const texture = createTarget({ label: `text-build-bank-${index}`, width, height, resolution: scale })
    return { blurPx: (strongestPx * index) / Math.max(1, count - 1), texture }
  })
  own(nodes[0]!, ...levels.map(({ texture }) => texture))
  drawSharp(renderer, layout, levels[0]!.texture)
  for (const { blurPx, texture } of levels.slice(1)) drawBlurred(renderer, levels[0]!.texture, texture, blurPx)
  return { strongestPx, levels, cells }
}

/** A text whose blur can't be prepared moves sharp, and is not tried again. */
function bankOf(set: TextBuildTargetSet, blurPx: number, surface: BlurSurface): BlurBank | null {
  const known = banks.get(set)
  if (known === 'refused') return null
  if (known && known.strongestPx >= blurPx) return known
  let bank: BlurBank | null = null
  try {
    bank = bake(set, Math.max(blurPx, set.blurPx ?? 0), surface)
  } catch (error) {
    console.info('[text-build-blur] bake failed — the build plays without blur', error)
  }
  banks.set(set, bank ?? 'refused')
  return bank
}

const proxies = new WeakMap<Container, BlurProxy>()

function proxyOf(node: Container, texture: RenderTexture): BlurProxy {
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

function levelsFor({ levels, strongestPx }: BlurBank, blurPx: number): BlurLevels {
  const level = Math.min(1, blurPx / Math.max(strongestPx, BLUR_THRESHOLD_PX)) * (levels.length - 1)
  const low = Math.floor(level)
  return { low: levels[low]!.texture, high: levels[Math.ceil(level)]!.texture, mix: level - low }
}

/** Draws a piece blurred or smeared in place of its sharp nodes, when its pose asks for that. */
export function poseBlurred(
  set: TextBuildTargetSet,
  index: number,
  pose: UnitPose,
  surface: BlurSurface,
  motion: readonly UnitPose[] = [],
): void {
  const blurPx = pose.blur ?? 0
  const isSmeared =
    motion.length > 1 && motion.some((one) => one.dx !== pose.dx || one.dy !== pose.dy || one.scale !== pose.scale)
  const isSeen = pose.alpha > 0 || motion.some((one) => one.alpha > 0)
  const isWanted = isSeen && (blurPx > BLUR_THRESHOLD_PX || isSmeared)
  const bank = isWanted ? bankOf(set, blurPx, surface) : null
  if (!bank) return endBlur(set, index)
  const levels = levelsFor(bank, blurPx)
  const { nodes, rest } = set.units[index]!
  for (const [at, node] of nodes.entries()) {
    proxyOf(node, levels.low).draw(node, rest[at]!, bank.cells.get(node)!, isSmeared ? motion : [pose], levels)
    node.renderable = false
  }
}
