import type { Layer } from '../../layers/layer.ts'
import { rendererPorts, type SlideRef } from '../ports.ts'
import { paintFills } from './mediaContinuity.ts'

/** The slide behind the source of a picture; null for every other source. */
export const slideRefOf = (source: unknown): SlideRef | null => {
  const { kind, ref } = (source ?? {}) as { kind?: string; ref?: { literal?: SlideRef } & SlideRef }
  const slide = ref?.literal ?? ref
  return kind === 'slide-render' && slide?.fileId && slide.slideId ? slide : null
}

const refsByLayer = new WeakMap<Layer, SlideRef[]>()

function refsOf(layer: Layer): SlideRef[] {
  let refs = refsByLayer.get(layer)
  if (!refs) {
    refs = paintFills(layer)
      .map((fill) => slideRefOf(fill.image?.source))
      .filter((ref) => ref !== null)
    refsByLayer.set(layer, refs)
  }
  return refs
}

/** The other slides whose pictures a layer list shows. */
export const collectSlideRenderRefs = (layers: readonly Layer[]): SlideRef[] => layers.flatMap(refsOf)

/** Changes when one of those pictures is written anew. */
export const slideRenderStamp = (layers: readonly Layer[]): string =>
  collectSlideRenderRefs(layers)
    .map(
      (ref) =>
        `sr:${ref.fileId}/${ref.slideId}/${ref.formatId ?? ''}@${rendererPorts.slidePictures.previewRevision(ref)}`,
    )
    .join()

/** Brings a slide's stored picture up to date, never inside a render pass. True when it was written anew. */
async function scheduleSlidePreviewGeneration(ref: SlideRef, revision: number): Promise<boolean> {
  const { slidePictures } = rendererPorts
  await new Promise((resolve) => setTimeout(resolve))
  // A later render asks again.
  await slidePictures.ensurePreview(ref).catch(() => {})
  return slidePictures.previewRevision(ref) !== revision
}

/** The stored picture of a slide; null while there is none. `onNewer` hears when a missing or old one has been made. */
export async function loadSlidePicture(
  ref: SlideRef,
  onNewer: () => void,
): Promise<{ url: string; revision: number } | null> {
  const { slidePictures } = rendererPorts
  const revision = slidePictures.previewRevision(ref)
  const url = await slidePictures.storedPreview(ref).catch(() => null)
  void scheduleSlidePreviewGeneration(ref, revision).then((isNewer) => isNewer && onNewer())
  return url ? { url, revision } : null
}

const loadable = /^(data:|blob:|hesk-asset:|https?:)/

/** What a fill shows in place of a slide's picture that is missing. */
export async function loadBackupPicture(reference: unknown, projectPath: string | null): Promise<string | null> {
  const { literal = reference } = (reference ?? {}) as { literal?: unknown }
  if (typeof literal === 'string' && loadable.test(literal)) return literal
  if (!literal) return null
  const media = typeof literal === 'string' ? { assetHash: literal } : literal
  return rendererPorts.slidePictures.resolveMediaRef(media, projectPath).catch(() => null)
}
