import { Container, MaskFilter, Sprite, type BLEND_MODES, type Filter, type Texture } from 'pixi.js'
import type { BuildContext } from '../engine/types.ts'
import { isNativeBlendMode } from '../blendModes.ts'
import { own } from '../gpu/ownership.ts'
import { createTarget, drawInto } from '../gpu/targets.ts'
import { alphaThresholdFilter } from './alphaThreshold.ts'
import type { FillBox } from './fillBox.ts'
import { createBlendModeFilter } from '../effects/blending.ts'

/** Where the lowest paint covers the box: with soft edges for patterns, else fully or not at all. */
export function bakeCoverage(ctx: BuildContext, base: Container, { width, height }: FillBox, soft: boolean): Texture {
  const target = createTarget({ label: 'rt-fill-clip', width, height, resolution: ctx.scale, antialias: soft })
  const source = new Container({ children: [base] })
  if (!soft) source.filters = [alphaThresholdFilter()]
  const root = new Container({ children: [source] })
  drawInto(ctx.engine.app!.renderer, root, target)
  base.removeFromParent()
  // Only the parents: the filter and the paint live on.
  source.filters = []
  root.destroy({ children: true })
  return target
}

/** Shows a display only where the coverage is. The filter that does it must end before the coverage. */
export function clipToCoverage(display: Container, coverage: Texture): { row: Container; filter: Filter } {
  const sprite = new Sprite({ texture: coverage, label: 'fill-clip-mask', renderable: false })
  const clipped = new Container({ children: [display] })
  const filter = new MaskFilter({ sprite, channel: 'alpha' })
  clipped.filters = [filter]
  const row = new Container({ label: 'fill-clipped-row', children: [sprite, clipped] })
  return { row, filter }
}

/**
 * A node's own blend mode does not reach past its filters: there the last filter carries it. Modes that read what lies
 * beneath always need one: without it they blend past the outlines that cut pictures off.
 */
export function blendWith(node: Container, mode: BLEND_MODES): void {
  if (mode === 'normal') return
  const filters = (node.filters ?? []) as readonly Filter[]
  const last = filters.at(-1)
  const isNative = isNativeBlendMode(mode)
  if (!last && isNative) {
    node.blendMode = mode
    node.children.forEach((child) => blendWith(child, mode))
    return
  }
  // Else what it holds would blend with the filter's empty picture.
  node.blendMode = 'normal'
  if (last && isNative) last.blendMode = mode
  else {
    const blend = createBlendModeFilter(mode)
    node.filters = [...filters, blend]
    own(node, blend)
  }
}
