import { AlphaFilter, MaskFilter, Sprite, type BLEND_MODES, type Container } from 'pixi.js'
import { isNativeBlendMode } from '../blendModes.ts'
import type { BuildResult } from '../engine/types.ts'
import { blendWith } from '../fills/clipRow.ts'
import { own } from '../gpu/ownership.ts'
import { webGlDriver } from '../gpu/driver.ts'

/** What a picture masks is drawn apart, where there is nothing to blend with. As a filter, the mask itself can blend. */
function maskByFilter(node: Container): void {
  const sprite = node.mask
  if (!(sprite instanceof Sprite)) return
  node.mask = null
  sprite.renderable = false
  const filter = new MaskFilter({ sprite })
  node.filters = [...(node.filters ?? []), filter]
  own(node, filter)
}

/** Parts that blend one by one would show through each other, and not at all where they have filters. */
const isOnePaint = ({ children, filters }: Container): boolean =>
  !filters?.length && children.length < 2 && children.every(isOnePaint)

/** The last filter blends where there is one, else the paint itself. */
export function blendLayer({ node, contentElement }: BuildResult, mode: BLEND_MODES): void {
  if (mode === 'normal') return
  maskByFilter(node)
  const carrier = node.filters?.length ? node : contentElement
  if (!carrier.filters?.length && !isOnePaint(carrier) && webGlDriver()) {
    const whole = new AlphaFilter({ alpha: 1, resolution: 'inherit', antialias: 'inherit' })
    carrier.filters = [whole]
    own(carrier, whole)
  }
  if (carrier.filters?.length || !isNativeBlendMode(mode)) blendWith(carrier, mode)
  else carrier.blendMode = mode
}
