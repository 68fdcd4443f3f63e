import { bundlePathOf } from '../../services/packs/packLayout.ts'
import { sameFormat } from '../../model/canvasFormats.ts'
import { localizeLibraryAssetRefs } from '../../services/projectFolder/packages/localizeRefs.ts'
import type { SlideRecord } from '../../services/projectFolder/previews/slideRecords.ts'
import type { SlideService } from '../../services/projectFolder/previews/SlideService.ts'
import type { ProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { convertDesign, type ProPresenterExportDesign } from '../../services/proPresenter/design/convertDesign.ts'
import { exportDesignsToProPresenter } from '../../services/proPresenter/design/designExporter.ts'
import type { VariantKey } from '../../model/variantKeys.ts'
import { valuesFor } from '../officeFiles.ts'
import { createDesignPainter } from './designPainter.ts'

export interface BundleOptions {
  /** Makes anew what is there. */
  force?: boolean
  splitByFormat?: boolean
}
interface Background {
  picture: Blob
  baseName: string
}
/** What the export manager lends. Paths start at the project's folder. */
export interface BundleProject {
  project: ProjectService
  slides: SlideService
  /** The slide's exported picture without its words. */
  readBackground(slideId: string, key: VariantKey, hasText: boolean): Promise<Background | null>
  read(path: string): Promise<Blob | null>
  write(path: string, content: Blob): Promise<void>
}
interface Format {
  id: string
  label?: string
}

export async function loadSlides({
  project,
  slides,
}: Pick<BundleProject, 'project' | 'slides'>): Promise<(SlideRecord | null)[]> {
  const loaded = await Promise.all((await slides.getSlideIds()).map((id) => slides.loadSlide(id)))
  const copies = structuredClone(loaded)
  const { missing } = await localizeLibraryAssetRefs(
    copies.filter((slide) => slide !== null),
    project.assetService,
  )
  if (missing.length) console.warn('[ExportManager] Library media that the export goes without:', missing)
  return copies
}

/** By preference as the slide was designed, not one of its snapshots. */
export function variantIn(slide: SlideRecord, language: string, formatId: string) {
  const variants = Object.values(slide.variants).filter(
    (variant) => variant.languageCode === language && sameFormat(variant.formatId, formatId),
  )
  return variants.find(({ snapshotId }) => snapshotId === 'main') ?? variants[0]
}

async function designsOf(lent: BundleProject, slides: (SlideRecord | null)[], language: string, formats: Format[]) {
  const designs: ProPresenterExportDesign[] = []
  const flattenedImages = new Map<string, Background>()
  const values = valuesFor({ languageCode: language })
  for (const format of formats)
    for (const [at, slide] of slides.entries()) {
      const variant = slide && variantIn(slide, language, format.id)
      if (!slide || !variant) continue
      const id = `${slide.id}_${format.id}`
      const { layers, canvasSize: dimensions, backgroundColor: color } = variant
      const background = await lent.readBackground(
        slide.id,
        variant.key,
        layers.some(({ type }) => type === 'text'),
      )
      if (background) flattenedImages.set(id, background)
      else console.warn(`[ExportManager] No notext export found for slide ${at + 1}, format ${format.id}`)
      const name = slide.name || `Slide ${at + 1} - ${format.label ?? format.id}`
      designs.push(convertDesign({ id, name, layers, dimensions, background: { color } }, 'editable-text', values))
    }
  return { designs, flattenedImages }
}

/** Every slide of every format as a cue, with its texts editable over its exported picture. Null when there is none. */
export async function generateProPresenterBundle(
  lent: BundleProject,
  { force, splitByFormat }: BundleOptions,
): Promise<Blob[] | null> {
  const manifest = await lent.project.loadProject()
  const slides = manifest ? await loadSlides(lent) : []
  if (!manifest || !slides.length) {
    console.warn(`[ExportManager] ${manifest ? 'No slides found' : 'Project not found'} for ProPresenter export`)
    return null
  }
  const formats = manifest.settings?.availableFormats ?? []
  const language = manifest.settings?.availableLanguages?.[0]?.code ?? 'en'
  const painter = createDesignPainter((hash) => lent.project.assetService.getAssetUrl(hash))
  const bundle = async (name: string, ofFormats: Format[]): Promise<Blob[]> => {
    const path = bundlePathOf(name)
    const existing = force ? null : await lent.read(path)
    if (existing) return [existing]
    const { designs, flattenedImages } = await designsOf(lent, slides, language, ofFormats)
    if (!designs.length) return []
    const { blob } = await exportDesignsToProPresenter(designs, { name, format: 'probundle', painter, flattenedImages })
    await lent.write(path, blob)
    return [blob]
  }
  try {
    const blobs = splitByFormat ? [] : await bundle(manifest.name, formats)
    for (const format of splitByFormat ? formats : [])
      blobs.push(...(await bundle(`${manifest.name}_${format.id}`, [format])))
    return blobs.length ? blobs : null
  } catch (error) {
    console.error('[ExportManager] Failed to generate ProPresenter bundle:', error)
    return null
  }
}
