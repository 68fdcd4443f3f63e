import type { Fill, VideoFill } from '../../fills/fill.ts'
import { createShapeLayer } from '../../layers/factories.ts'
import { fillsOfLayer, mapLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { previewPorts } from '../../previews/previewPorts.ts'
import { enqueueThumbnailRender } from '../../previews/renderQueue.ts'
import { digest } from '../../renderer/hash.ts'
import { resolveColor } from '../../renderer/resolveColor.ts'
import type { AssetService } from '../../services/projectFolder/assets/AssetService.ts'
import { isRecord } from '../../model/equality.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { encodeStillClip } from '../../services/transcode/frameFilms.ts'
import { writeLayersQuietly } from '../editorStore/write.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { recipeOf, stackStillTime } from '../../fills/motionFills.ts'

type PosterClip = Required<Pick<VideoFill, 'src' | 'assetHash' | 'assetRef' | 'posterRecipeHash'>>

const { getState, setState } = useEditorStore
const clip = { fps: 30, durationSec: 2, mostWidth: 1920 }
const baking = new Set<string>()

function colorsOf(fill: Fill): string[] {
  const colors = recipeOf(fill)?.colors ?? []
  const resolving = { resolver: previewPorts.buildResolverContextFromStore(), resolveScope: undefined }
  return colors.map(({ color, colorRef }) => resolveColor(resolving, colorRef, color))
}
function posterClipSize(layer: Size): Size {
  const whole = (side: number) => Math.max(1, Math.round(side))
  const scale = Math.min(1, clip.mostWidth / whole(layer.width))
  return { width: whole(whole(layer.width) * scale), height: whole(whole(layer.height) * scale) }
}
const sortedKeys = (_key: string, value: unknown) =>
  isRecord(value) ? Object.fromEntries(Object.entries(value).toSorted(([a], [b]) => (a < b ? -1 : 1))) : value
const recipeHashOf = (layer: Layer, fill: Fill) => {
  const made = { recipe: recipeOf(fill), resolvedColors: colorsOf(fill), size: posterClipSize(layer) }
  return digest(JSON.stringify(made, sortedKeys)).slice(0, 32)
}
const needsClip = (layer: Layer, fill: Fill) =>
  Boolean(recipeOf(fill)) && (!fill.video!.assetHash || fill.video!.posterRecipeHash !== recipeHashOf(layer, fill))

function renderFrame(layer: Layer, fill: Fill, targetSize: Size): Promise<Blob> {
  const { id, width, height } = layer
  const fills: Fill[] = [{ ...fill, visible: true, opacity: 1, blendMode: 'normal' }]
  const poster: Layer = {
    ...createShapeLayer(0, 0, 'rect'),
    id: `generative-poster-${id}`,
    name: 'generative poster',
    width,
    height,
    shape: { type: 'rect', fills },
  }
  // One fill's still moment holds for all that lie with it.
  const motionTimeMs = (stackStillTime(fillsOfLayer(layer)) ?? 0) * 1000
  const look = { backgroundEnabled: true, backgroundColor: colorsOf(fill)[0] ?? '#000000', motionTimeMs }
  return enqueueThumbnailRender(() =>
    previewPorts.render({
      layers: [poster],
      canvasSize: { width, height },
      targetSize,
      mimeType: 'image/png',
      ...look,
    }),
  )
}

async function bakePosterClip(layer: Layer, fill: Fill, assets: AssetService): Promise<PosterClip> {
  const [size, posterRecipeHash] = [posterClipSize(layer), recipeHashOf(layer, fill)]
  const { data } = await encodeStillClip({ frame: await renderFrame(layer, fill, size), ...size, ...clip })
  const generator = String(recipeOf(fill)!.generator).replace(/[^\w.-]/g, '_')
  const name = `generative-poster-${generator}-${posterRecipeHash.slice(0, 8)}.mp4`
  const { hash, ref } = await assets.importBlob(new Blob([new Uint8Array(data)], { type: 'video/mp4' }), name)
  const src = await assets.getAssetUrl(hash)
  if (!src) throw new Error(`Poster clip asset ${hash} has no URL`)
  return { src, assetHash: hash, assetRef: ref, posterRecipeHash }
}

/** To the layers as they are now: a fill that was changed meanwhile is not what the clip shows. */
function applyPosterClip(fillId: string, poster: PosterClip): void {
  const before = getState().layers
  const layers = before.map((layer) =>
    mapLayerFills(layer, (fill) =>
      fill.id === fillId && needsClip(layer, fill) && recipeHashOf(layer, fill) === poster.posterRecipeHash
        ? { ...fill, video: { ...fill.video, ...poster } }
        : fill,
    ),
  )
  if (layers.some((layer, index) => layer !== before[index])) writeLayersQuietly(setState, getState, layers)
}

/** Gives each generated background of the open slide a short film of itself, for places that need a file. */
export async function refreshGenerativePostersOnSave(): Promise<void> {
  const project = getCurrentProjectService()
  if (!project) return
  const wanted = getState().layers.flatMap((layer) => fillsOfLayer(layer).map((fill) => ({ layer, fill })))
  for (const { layer, fill } of wanted) {
    if (baking.has(fill.id) || !needsClip(layer, fill)) continue
    baking.add(fill.id)
    try {
      const poster = await bakePosterClip(layer, fill, project.assetService)
      if (getCurrentProjectService() === project) applyPosterClip(fill.id, poster)
    } catch (error) {
      console.warn('[generative] poster clip bake failed; keeping the previous poster', error)
    } finally {
      baking.delete(fill.id)
    }
  }
}
