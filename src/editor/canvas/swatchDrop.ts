import type { Point } from '../../fills/fill.ts'
import { findSwatch } from '../../fills/resolveValue.ts'
import type { Swatch, SwatchRef } from '../../fills/swatchRef.ts'
import { buildResolverContext } from '../../hooks/editorStore/resolverContext.ts'
import { diffLayerPatch } from '../../hooks/editorStore/write.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { getLayerFills } from '../../layers/fillLists.ts'
import { buildNewLayerFromAsset } from '../../layers/fromSwatch.ts'
import type { Layer, LayerType } from '../../layers/layer.ts'
import { applyLibraryItemToLayer } from '../../layers/libraryItems.ts'
import { getSharedEngine } from '../../renderer/engine/registry.ts'
import { toastService } from '../../services/app/toastService.ts'
import { shownPictureOf } from '../../services/projectFolder/assets/mediaSwatches.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { watchOpenSlide } from './areas/maskMerge.ts'
import { hitTestLayers } from './hitTest.ts'

const painted: readonly LayerType[] = ['shape', 'vector', 'text', 'frame']

/** The layers that each kind of swatch can be put on. */
const layerTypesOfKind: Record<string, readonly LayerType[]> = {
  color: painted,
  gradient: painted,
  media: painted,
  'live-input': ['shape', 'vector', 'text'],
  font: ['text'],
  'text-style': ['text'],
  'shape-style': ['shape'],
  'vector-style': ['vector'],
  'image-style': ['image', 'shape'],
  'video-style': ['shape'],
}

interface SwatchDrop {
  ref: SwatchRef
  swatches: Readonly<Record<string, Swatch>>
  brandSwatches: Readonly<Record<string, Readonly<Record<string, Swatch>>>>
  resolveMediaUrl?: ((assetHash: string) => Promise<string | null>) | undefined
  target: Layer | null
  /** On the slide. */
  dropPoint: Point
}

type Outcome =
  | { kind: 'reject'; reason: string }
  | { kind: 'apply'; targetLayerId: string; nextLayer: Layer }
  | { kind: 'create'; layer: Layer }

export async function resolveCanvasSwatchDrop(drop: SwatchDrop): Promise<Outcome> {
  const { ref, target } = drop
  if (!('swatchId' in ref)) return { kind: 'reject', reason: 'role refs are not draggable onto the canvas yet' }
  const brandId = ref.source === 'brand' ? (ref.brandId ?? '') : undefined
  const swatch = (brandId === undefined ? drop.swatches : drop.brandSwatches[brandId])?.[ref.swatchId]
  if (!swatch) return { kind: 'reject', reason: `Unknown swatch "${ref.swatchId}"` }
  const assetHash = shownPictureOf(swatch)
  const mediaSrc =
    assetHash &&
    (await drop
      .resolveMediaUrl?.(assetHash)
      .catch((error: unknown) => console.warn('[canvasDrop] failed to resolve media swatch URL', error)))
  const options = { ...(mediaSrc && { mediaSrc }), ...(brandId && { brandId }) }
  if (target && !layerTypesOfKind[swatch.kind]?.includes(target.type))
    return { kind: 'reject', reason: `${swatch.kind} does not apply to ${target.type} layer` }
  if (target)
    return { kind: 'apply', targetLayerId: target.id, nextLayer: applyLibraryItemToLayer(target, swatch, options) }
  try {
    return { kind: 'create', layer: buildNewLayerFromAsset(swatch, { ...options, canvasCenter: drop.dropPoint }) }
  } catch (error) {
    return { kind: 'reject', reason: (error as Error).message }
  }
}

const { getState } = useEditorStore

/** Onto the layer under the pointer, else onto the chosen one, else as a new layer. With Alt a picture goes behind all. */
export async function dropSwatch(text: string, dropPoint: Point, isAltHeld: boolean): Promise<void> {
  const { layers, selectedLayerIds, swatches, activeSlideId } = getState()
  const context = buildResolverContext(getState())
  const brandSwatches = (context.brandSwatches ?? {}) as SwatchDrop['brandSwatches']
  const ref = JSON.parse(text) as SwatchRef
  if ('swatchId' in ref && swatches[ref.swatchId]?.kind === 'component')
    return void getState().insertComponentInstance(ref.swatchId)
  const isBehind = isAltHeld && !selectedLayerIds.length
  const options = { skipGroups: true, skipBackground: true, languages: context }
  const hitLayer = isBehind ? null : hitTestLayers(layers, dropPoint.x, dropPoint.y, getSharedEngine(), options)
  const selectedLayer = layers.find(({ id }) => id === selectedLayerIds[0])
  const target = hitLayer ?? selectedLayer ?? null
  const assets = getCurrentProjectService()?.assetService
  const isStillOpen = watchOpenSlide()
  const outcome = await resolveCanvasSwatchDrop({
    ref,
    swatches,
    brandSwatches,
    target,
    dropPoint,
    resolveMediaUrl: assets && ((hash) => assets.getAssetUrl(hash)),
  })
  if (!isStillOpen()) return
  if (outcome.kind === 'reject') {
    console.warn('[canvas drop rejected]', outcome.reason)
    return toastService.info(target ? `That swatch can't be put on “${target.name}”.` : outcome.reason)
  }
  if (outcome.kind === 'apply') {
    getState().updateLayer(outcome.targetLayerId, diffLayerPatch(target!, outcome.nextLayer))
    return getState().pushHistory(true)
  }
  const picture = isBehind ? getLayerFills(outcome.layer).find(({ type }) => type === 'image')?.image : undefined
  const assetHash = (findSwatch(ref, buildResolverContext(getState()))?.value as { assetHash?: string } | undefined)
    ?.assetHash
  if (picture?.src && assetHash)
    getState().setSlideBackground(activeSlideId!, { kind: 'image', src: picture.src, assetHash })
  else getState().addLayer(outcome.layer)
}
