import {
  GlLimitsSystem,
  Graphics,
  Mesh,
  type Container,
  type GraphicsContext,
  type Polygon,
  type Application,
  type WebGLRenderer,
} from 'pixi.js'
import { lacksGraphicsCard } from './driver.ts'

/** A processor pays at every pixel for each texture that a batch could have held, and next to nothing for a batch. */
export function batchSingleTexturesInSoftware(): void {
  const limits = GlLimitsSystem.prototype
  const contextChange = Reflect.get(limits, 'contextChange')
  limits.contextChange = function (...given) {
    contextChange.apply(this, given)
    if (lacksGraphicsCard()) this.maxBatchableTextures = 1
  }
}

const isUpright = ({ points }: Polygon) =>
  points.every(
    (x, at) => at % 2 || x === points[(at + 2) % points.length] || points[at + 1] === points[(at + 3) % points.length],
  )

const drawsBoxesOnly = ({ instructions }: GraphicsContext) =>
  instructions.every(
    ({ action, data }) =>
      action === 'fill' &&
      data.path.shapePath.shapePrimitives.every(
        ({ shape }) => shape.type === 'rectangle' || (shape.type === 'polygon' && isUpright(shape as Polygon)),
      ),
  )

/** Letters, pictures and upright boxes look the same without smoothed edges, and blend without reading what is below. */
export function isPlainPicture(node: Container): boolean {
  if (!node.visible) return true
  if (node.rotation || node.skew.x || node.skew.y || node instanceof Mesh) return false
  if (node instanceof Graphics && !drawsBoxesOnly(node.context)) return false
  return !node.filters?.some(({ blendRequired }) => blendRequired) && node.children.every(isPlainPicture)
}

/** A processor draws through the smoothed buffer only the pictures that need it: it costs a third of its frames. */
export function renderInSoftware({ renderer, stage }: Application): void {
  const { backBuffer = { useBackBuffer: true } } = renderer as Partial<WebGLRenderer>
  backBuffer.useBackBuffer = !isPlainPicture(stage)
  try {
    renderer.render(stage)
  } finally {
    // Without it nothing blends in what is drawn into textures either.
    backBuffer.useBackBuffer = true
  }
}
