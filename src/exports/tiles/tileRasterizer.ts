import type { ResolverContext } from '../../fills/resolveValue.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { getThumbnailGenerator } from '../../previews/ThumbnailGenerator.ts'
import { hashData } from '../../services/projectFolder/contentDigest.ts'
import type { TileBox } from '../../services/site/tileBundle.ts'
import { cutToPaint, readPixels } from '../paintedPixels.ts'

export interface TileCrop {
  /** In pixels of the render size. */
  bbox: TileBox
  bytes: Uint8Array
  contentHash: string
}
interface TileRequest {
  canvasSize: Size
  renderSize: Size
  quality: number
  resolverCtx: ResolverContext | undefined
}
export interface TileRasterizer {
  /** Null when nothing is painted. */
  render(layers: readonly Layer[], request: TileRequest): Promise<TileCrop | null>
}

/** Draws with the window's shared engine, in turn with its other pictures. `sourceProjectPath`: whose media they show. */
export const createEngineTileRasterizer = (sourceProjectPath?: string): TileRasterizer => ({
  async render(layers, { canvasSize, renderSize, quality, resolverCtx }) {
    const look = {
      backgroundEnabled: false,
      mimeType: 'image/png',
      fullResolution: true,
      resolverCtx,
      sourceProjectPath,
    }
    const picture = await getThumbnailGenerator().renderDisplayResBlob(layers, canvasSize, renderSize, look)
    const cut = cutToPaint(await readPixels(picture, 'exportLayeredTile'))
    if (!cut) return null
    const webp = await cut.canvas.convertToBlob({ type: 'image/webp', quality }).catch(() => null)
    if (webp?.type !== 'image/webp') throw new Error('exportLayeredTile: WebP encode failed')
    const bytes = new Uint8Array(await webp.arrayBuffer())
    const { x, y, width: w, height: h } = cut.painted
    return { bbox: { x, y, w, h }, bytes, contentHash: await hashData(bytes) }
  },
})
