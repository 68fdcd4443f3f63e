import { Container, Matrix, Sprite } from 'pixi.js'
import { REPEATER_DEFAULTS } from '../../fills/createFill.ts'
import type { RepeaterSettings } from '../../fills/fill.ts'
import { layoutRepeaterInstances } from '../../fills/repeaterLayout.ts'
import type { Rect } from '../../geometry/transform.ts'
import type { BuildContext } from '../engine/types.ts'
import { destroyNode, own } from '../gpu/ownership.ts'
import { createTarget, drawInto } from '../gpu/targets.ts'

/** More copies are drawn, but slow the slide down. */
const MANY_COPIES = 1000

/** Stands in for what lies beneath a repeater row: one picture of it, stamped for every copy. */
export function createRepeaterGenerator(
  ctx: BuildContext,
  stored: Partial<RepeaterSettings> | undefined,
  frame: Rect,
): (source: Container) => Container {
  const settings = { ...REPEATER_DEFAULTS, ...stored }
  return (source) => {
    const size = { width: Math.max(1, Math.ceil(frame.width)), height: Math.max(1, Math.ceil(frame.height)) }
    const texture = createTarget({ label: 'rt-repeater', ...size, resolution: ctx.scale, antialias: true })
    const scene = new Container({ children: [source] })
    drawInto(ctx.engine.app!.renderer, scene, texture, new Matrix().translate(-frame.x, -frame.y))
    destroyNode(scene)
    const copies = layoutRepeaterInstances(settings, frame)
    if (copies.length > MANY_COPIES) console.warn(`[RenderEngine] a repeater draws ${copies.length} copies`)
    const [x, y] = [frame.x + frame.width / 2, frame.y + frame.height / 2]
    const stamps = copies.map(
      (copy) =>
        new Sprite({
          texture,
          anchor: 0.5,
          scale: copy.scale,
          rotation: copy.rotation,
          alpha: copy.alpha,
          x: x + copy.x,
          y: y + copy.y,
        }),
    )
    const isFirstOnTop = settings.composite === 'below'
    const all = new Container({ label: 'repeater-stamps', children: isFirstOnTop ? stamps.toReversed() : stamps })
    const repeater = new Container({ label: 'repeater' })
    repeater.addChild(all)
    own(repeater, texture)
    if (settings.clipToSource) {
      const clip = new Sprite({ texture, x: frame.x, y: frame.y })
      repeater.addChild(clip)
      all.setMask({ mask: clip, channel: 'alpha' })
    }
    return repeater
  }
}
