import type { EditorState } from '../../hooks/editorStore/state.ts'
import type { Layer } from '../../layers/layer.ts'
import { computeVariantContentHash } from '../../model/contentFingerprints.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import type { ExportArchive } from '../exportArchive.ts'
import { isText } from '../ExportFiles.ts'
import { isPreviewOnly, type ExportManager } from '../ExportManager.ts'
import { formatFolderSlug, type ExportVariant } from '../exportNames.ts'
import { opaqueGround } from '../exportedSlides.ts'
import type { OfferedFormat } from '../offeredFormats.ts'
import { usualQuality } from './slideImage.ts'

export interface PackSlide {
  id: string
  name: string
  /** From 1. */
  slideNumber: number
}
export interface ImagePackManifest {
  packName: string
  generatedAt: string
  items: { format: string; slide: string; path: string }[]
}
export interface ImagePackRequest {
  formats: readonly OfferedFormat[]
  slides: readonly PackSlide[]
  languageCode: string
  includeNoText: boolean
  packName: string
  onProgress: (done: number, total: number, message: string) => void
}
export interface ImagePackServices {
  getVariantLayers: EditorState['getVariantLayersForExport']
  exportImage: ExportManager['exportImage']
  archive: ExportArchive
}

const slideFileName = ({ name, slideNumber }: PackSlide) => name.replace(/[^\w-]/g, '') || `slide-${slideNumber}`
export const packFileName = (packName: string): string =>
  packName
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '') || 'export-package'

/** A picture of each slide in each format, with and without its words, and a list of them all. */
export async function buildImagePackZip(
  { formats, slides, languageCode, includeNoText, packName, onProgress }: ImagePackRequest,
  { getVariantLayers, exportImage, archive }: ImagePackServices,
): Promise<ImagePackManifest['items']> {
  const manifestEntries: ImagePackManifest['items'] = []
  const total = formats.length * slides.length
  let done = 0

  const addSlide = async (format: OfferedFormat, slide: PackSlide, message: string): Promise<boolean> => {
    const variant = getVariantLayers(slide.id, languageCode, format.id, 'main')
    if (!variant) return false
    const { canvasSize } = variant
    const { backgroundColor } = opaqueGround({ ...variant, backgroundEnabled: true })
    const add = async (exportVariant: ExportVariant, shown: Layer[], suffix: string) => {
      onProgress(done, total, suffix ? `${message} (no text)` : message)
      const { blob } = await exportImage({
        slideId: slide.id,
        variantKey: getVariantKey(languageCode, format.id, 'main'),
        slideNumber: slide.slideNumber,
        slideName: slide.name,
        layers: shown,
        canvasSize,
        backgroundColor,
        exportVariant,
        format: 'jpeg',
        quality: usualQuality / 100,
        contentHash: computeVariantContentHash({ layers: shown, canvasSize, backgroundColor }),
      })
      const wanted = `${formatFolderSlug({ ...format })}/${slideFileName(slide)}${suffix}.jpg`
      manifestEntries.push({ format: format.label, slide: slide.name, path: await archive.add(wanted, blob) })
    }
    const layers = variant.layers.filter((layer) => !isPreviewOnly(layer))
    const hasText = layers.some((layer) => isText(layer) && layer.visible !== false)
    // Without words the slide is its own version without text.
    if (hasText || !includeNoText) await add('title', layers, '')
    const wordless = layers.filter((layer) => !isText(layer))
    if (includeNoText) await add('notext', wordless, hasText ? '_notext' : '')
    return true
  }

  for (const format of formats)
    for (const slide of slides) {
      const message = `${format.label} — ${slide.name}`
      const hasContent = await addSlide(format, slide, message)
      onProgress(++done, total, hasContent ? message : `${message} (no content)`)
    }
  const manifest: ImagePackManifest = { packName, generatedAt: new Date().toISOString(), items: manifestEntries }
  await archive.add('manifest.json', new Blob([JSON.stringify(manifest, null, 2)], { type: 'application/json' }))
  return manifestEntries
}
