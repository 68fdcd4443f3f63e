import { Graphics, Sprite, type Container, type Texture } from 'pixi.js'
import type { Size } from '../../layers/mask.ts'
import type { SubScene } from '../engine/SubScene.ts'
import { showImage } from '../fills/imageDecode.ts'
import { destroyNode } from '../gpu/ownership.ts'

const opaque = (color: string | null | undefined, enabled: boolean | undefined) =>
  enabled !== false && color !== 'transparent'

interface Background {
  backgroundColor?: string | null
  backgroundEnabled?: boolean
}

/** What an export is cleared with; nothing given means fully transparent. */
export const exportClearColor = ({ backgroundColor, backgroundEnabled }: Background): string | [0, 0, 0, 0] =>
  backgroundColor && opaque(backgroundColor, backgroundEnabled) ? backgroundColor : [0, 0, 0, 0]

interface Clearing {
  background: { color: unknown; alpha: number }
}

/** A scene paints its own rectangle or sets the colour that the renderer clears with; others stay see-through. */
export function paintBackdrop(renderer: Clearing, scene: SubScene, options: Background, viewport: Size): void {
  const { backgroundColor, backgroundEnabled } = options
  const shown = opaque(backgroundColor, backgroundEnabled)
  const color = backgroundColor ?? '#000000'
  if (scene.localBackdrop) {
    if (!shown) {
      scene.backdropRect?.destroy()
      scene.backdropRect = null
      return
    }
    scene.backdropRect ??= new Graphics({ label: `subscene-backdrop:${scene.name}` })
    scene.backdropRect.clear().rect(0, 0, viewport.width, viewport.height).fill(color)
    scene.root!.addChildAt(scene.backdropRect, 0)
  } else if (scene.backdrop) {
    renderer.background.color = shown ? color : 0
    renderer.background.alpha = shown ? 1 : 0
  }
}

const LONGEST_LOAD_MS = 5000

/** A server that never answers must not keep the slide from the room. */
function withinTime<Result>(loaded: Promise<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('The picture took too long to load.')), LONGEST_LOAD_MS)
    loaded.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}

/** A picture of the slide's size; null when it cannot be shown, and the slide goes on without it. */
export async function renderBackgroundImage(url: string, size: Size): Promise<Container | null> {
  const scale = globalThis.devicePixelRatio || 1
  const pixels = { width: size.width * scale, height: size.height * scale }
  const draw = (texture: Texture) => new Sprite({ texture, ...size, label: 'background' })
  const loading = showImage(url, pixels, draw)
  try {
    return await withinTime(loading)
  } catch (error) {
    console.error('[RenderEngine] Failed to load background image:', error)
    void loading.then((late) => late && destroyNode(late)).catch(() => {})
    return null
  }
}
