import { Sprite, Texture, type Bounds, type Container, type FilterSystem, type RenderSurface } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import { toRendererBlendMode } from '../blendModes.ts'
import { ShaderFilter } from '../effects/ShaderFilter.ts'
import type { BuildContext } from '../engine/types.ts'
import { own } from '../gpu/ownership.ts'
import { webGlDriver } from '../gpu/driver.ts'

interface DrawnFilter {
  bounds: Bounds
  inputTexture: Texture
  backTexture: Texture
}
type Internals = { _activeFilterData: DrawnFilter; _findClosestFilterData(): DrawnFilter | null }

/** Draws what lies below the group that is being drawn apart. */
class BackdropFilter extends ShaderFilter {
  constructor() {
    const code = 'vec4 shade(vec2 uv) { return readMap(uv * uStretch + uShift); }'
    super('backdrop', code, { uStretch: [1, 1], uShift: [0, 0] }, { map: [] })
  }

  override apply(system: FilterSystem, input: Texture, output: RenderSurface, clear: boolean): void {
    const { _activeFilterData: own } = system as unknown as Internals
    const group = (system as unknown as Internals)._findClosestFilterData()
    if (!group) return
    const [from, to] = [input.source, group.inputTexture.source]
    this.values['uStretch'] = [from.width / to.width, from.height / to.height]
    this.values['uShift'] = [
      (own.bounds.minX - group.bounds.minX) / to.width,
      (own.bounds.minY - group.bounds.minY) / to.height,
    ]
    this.resources['uMapTexture'] = group.backTexture.source
    super.apply(system, input, output, clear)
    this.resources['uMapTexture'] = Texture.WHITE.source
  }
}

/** Only as much is laid on as the mask lets through: the renderer adds what already lies there. */
const maskCode = `
vec4 shade(vec2 uv) {
  vec2 at = placeOf(uv) / uFrame;
  vec2 inside = step(vec2(0.0), at) * step(at, vec2(1.0));
  float shown = readMap(at).r * inside.x * inside.y;
  vec4 whole = tap(uv);
  vec4 below = readBack(uv);
  float room = 1.0 - below.a;
  float alpha = shown * mix(1.0, saturate((whole.a - below.a) / max(room, 0.01)), step(0.01, room));
  return vec4(max(whole.rgb * shown + below.rgb * (alpha - shown), vec3(0.0)), alpha);
}`

interface SoftMask {
  mask: Sprite
  backdrop: Sprite
  filter: ShaderFilter
}
const softMasks = new WeakMap<Container, SoftMask>()

function createSoftMask(node: Container, mask: Sprite): SoftMask {
  const { width, height } = mask
  const backdrop = new Sprite({ texture: Texture.WHITE, label: 'mask-backdrop', width, height })
  const paste = new BackdropFilter()
  backdrop.filters = [paste]
  const filter = new ShaderFilter('soft-mask', maskCode, {}, { map: [], frame: { x: 0, y: 0, width, height } })
  filter.resources['uMapTexture'] = mask.texture.source
  mask.once('destroyed', () => (filter.resources['uMapTexture'] = Texture.WHITE.source))
  own(node, filter, backdrop, paste)
  const made = { mask, backdrop, filter }
  softMasks.set(node, made)
  return made
}

const blends = ({ type, visible, blendMode }: Layer) =>
  visible && (type === 'adjustment' || toRendererBlendMode(blendMode) !== 'normal')

/**
 * Behind a soft mask a group's children are drawn apart, where there is nothing to blend with. Those that blend get a
 * picture of what lies below the group; the answer is what the group's node then holds.
 */
export function blendBehindMask(
  ctx: BuildContext,
  group: Layer,
  node: Container,
  children: readonly Container[],
): readonly Container[] {
  const made = softMasks.get(node)
  const mask = made?.mask ?? node.mask
  if (!(mask instanceof Sprite) || !webGlDriver()) return children
  const isSoft = node.filters?.includes(made?.filter as never) ?? false
  if (!isSoft && node.filters?.length) return children
  if (!ctx.tree.descendantsOf([group.id]).some(blends)) {
    if (isSoft) {
      node.filters = []
      mask.renderable = true
      node.addChild(mask)
      node.mask = mask
    }
    return children
  }
  const { backdrop, filter } = made ?? createSoftMask(node, mask)
  if (!isSoft) {
    node.mask = null
    mask.renderable = false
    node.filters = [filter]
  }
  return [mask, backdrop, ...children]
}
