import { Matrix, RenderTexture, type ColorSource, type Container, type Renderer } from 'pixi.js'

export interface TargetOptions {
  label: string
  width: number
  height: number
  resolution: number
  antialias?: boolean
}

export function createTarget({ label, ...options }: TargetOptions): RenderTexture {
  const target = RenderTexture.create({ antialias: false, ...options })
  target.label = label
  target.source.label = label
  return target
}

/** The same target again while size and resolution match; else the old one ends and a new one begins. */
export function ensureTarget(current: RenderTexture | null, options: TargetOptions): RenderTexture {
  const source = current && !current.destroyed ? current.source : null
  const fits =
    source &&
    source.width === options.width &&
    source.height === options.height &&
    (source.resolution || 1) === options.resolution &&
    source.antialias === (options.antialias ?? false)
  if (fits) return current!
  if (source) current!.destroy(true)
  return createTarget(options)
}

/** Draws a node as if it lay at the target's corner; its own place on the stage stays out of it. */
export function drawInto(
  renderer: Renderer,
  container: Container,
  target: RenderTexture,
  transform: Matrix = new Matrix(),
  clearColor: ColorSource = [0, 0, 0, 0],
): void {
  renderer.render({ container, target, transform, clear: true, clearColor })
}
