import type { Layer } from '../layers/layer.ts'
import { collectSlideRenderRefs, loadBackupPicture } from '../renderer/engine/slideRenders.ts'
import { rendererPorts, type SlideRef } from '../renderer/ports.ts'
import { sameFormat } from '../model/canvasFormats.ts'
import { sha256Hex } from '../model/digest.ts'
import type { VariantRecord } from '../services/projectFolder/previews/slideRecords.ts'
import type { SlideService } from '../services/projectFolder/previews/SlideService.ts'
import type { ProjectService } from '../services/projectFolder/project/ProjectService.ts'
import { inlineLayerImagesForExport, type ExportRenderFunction } from './exportRender.ts'
import { bakeSourceSlideImages, slideRefKey } from '../previews/sourceSlides.ts'

interface Bake {
  created: string[]
  /** What this export has drawn already. */
  memo: Map<string, Promise<string | null>>
}
const chooseVariant = <T extends Pick<VariantRecord, 'formatId' | 'snapshotId'>>(
  variants: readonly T[],
  formatId: string,
) => {
  const ofFormat = variants.filter((variant) => sameFormat(variant.formatId, formatId))
  return ofFormat.find(({ snapshotId }) => snapshotId === 'main') ?? ofFormat[0]
}

/** Slides that are shown on other slides, as finished pictures for exports. */
export class SourceSlidePictures {
  private readonly project: ProjectService
  private readonly slides: SlideService
  private readonly render: () => ExportRenderFunction | null
  constructor(project: ProjectService, slides: SlideService, render: () => ExportRenderFunction | null) {
    this.project = project
    this.slides = slides
    this.render = render
  }

  /** The caller frees the addresses that were created. */
  bakeSlideRenderFills(
    layers: readonly Layer[],
    slideId: string,
    formatId: string,
    created: string[],
  ): Promise<readonly Layer[]> {
    const ownKeys = collectSlideRenderRefs(layers)
      .filter((ref) => ref.slideId === slideId)
      .map(slideRefKey)
    return this.bakeWithin(layers, formatId, new Set(ownKeys), { created, memo: new Map() })
  }
  private bakeWithin(layers: readonly Layer[], formatId: string, visited: ReadonlySet<string>, bake: Bake) {
    return bakeSourceSlideImages(layers, {
      visited,
      liveLoader: async (ref) => {
        const url = await this.pictureOf(ref, formatId, visited, bake)
        return url === null ? null : { url, revision: 0 }
      },
      backupLoader: async (reference) => {
        const url = await loadBackupPicture(reference, null)
        return url === null ? null : { url }
      },
    })
  }

  private pictureOf(ref: SlideRef, exportFormat: string, visited: ReadonlySet<string>, bake: Bake) {
    const formatId = ref.formatId ?? exportFormat
    const key = `${slideRefKey(ref)}::${formatId}`
    const known = bake.memo.get(key)
    if (known) return known
    const picture = this.renderReferencedSlideToUrl(ref, formatId, new Set([...visited, slideRefKey(ref)]), bake).catch(
      (error: unknown) => {
        console.warn('[ExportManager] slide-render bake failed for', ref.slideId, error)
        return null
      },
    )
    bake.memo.set(key, picture)
    return picture
  }
  private async renderReferencedSlideToUrl(ref: SlideRef, formatId: string, visited: ReadonlySet<string>, bake: Bake) {
    const slide = await this.slides.loadSlide(ref.slideId)
    const variant = slide && chooseVariant(Object.values(slide.variants), formatId)
    const render = this.render()
    // A slide of a file that is not being exported: its stored picture is there.
    if (!variant || !render) return rendererPorts.slidePictures.storedPreview(ref)
    const urlForHash = (hash: string) => this.project.assetService.getAssetUrl(hash)
    const resolved = await inlineLayerImagesForExport(variant.layers, urlForHash)
    const layers = await this.bakeWithin(resolved, formatId, visited, bake)
    const { canvasSize, backgroundColor } = variant
    const size = { targetWidth: canvasSize.width, targetHeight: canvasSize.height }
    const background = { backgroundEnabled: Boolean(backgroundColor), ...(backgroundColor && { backgroundColor }) }
    const image = await render(layers, canvasSize, { ...size, ...background, format: 'png', quality: 1 })
    const url = URL.createObjectURL(image)
    bake.created.push(url)
    return url
  }

  /** Changes whenever a slide that is shown changes, however deep. Empty when the slide's own hash is not known. */
  async composeContentHashWithSlideRenders(
    base: string,
    layers: readonly Layer[],
    formatId: string,
    slideId: string,
    visited: ReadonlySet<string> = new Set([slideId]),
  ): Promise<string> {
    const refs = base ? collectSlideRenderRefs(layers) : []
    if (!refs.length) return base
    const parts = [base]
    for (const ref of refs) parts.push(await this.hashOf(ref, ref.formatId ?? formatId, visited))
    return sha256Hex(new TextEncoder().encode(parts.join('|'))).slice(0, 32)
  }
  private async hashOf(ref: SlideRef, formatId: string, visited: ReadonlySet<string>): Promise<string> {
    if (visited.has(ref.slideId)) return ''
    const entry = chooseVariant((await this.slides.getIndexEntry(ref.slideId))?.variants ?? [], formatId)
    const variant = entry && (await this.slides.getVariant(ref.slideId, entry.key))
    if (!variant) return `stored ${rendererPorts.slidePictures.previewRevision(ref)}`
    const deeper = new Set([...visited, ref.slideId])
    return this.composeContentHashWithSlideRenders(entry.contentHash, variant.layers, formatId, ref.slideId, deeper)
  }
}
