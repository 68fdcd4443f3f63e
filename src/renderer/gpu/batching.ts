import { Container, Sprite, Texture, TextureSource, type Renderer } from 'pixi.js'
import { createTarget, drawInto } from './targets.ts'

/**
 * After a paint that threw, the renderer takes the textures of that paint for part of every later batch, in all engines
 * of the page, and draws nothing with them. A batch with a texture that it has never seen ends that.
 */
export function restartBatching(renderer: Renderer): void {
  // The thrown paint may have left filters half applied; the next ones would take those for their backdrop.
  Object.assign(renderer.filter, { _filterStackIndex: 0 })
  const texture = new Texture({ source: new TextureSource({ width: 1, height: 1 }) })
  const probe = new Container({ children: [new Sprite(texture)] })
  const target = createTarget({ label: 'rt-restart-batching', width: 1, height: 1, resolution: 1 })
  try {
    drawInto(renderer, probe, target)
  } catch {
    // The next failed paint tries again.
  } finally {
    probe.destroy({ children: true })
    texture.destroy(true)
    target.destroy(true)
  }
}
