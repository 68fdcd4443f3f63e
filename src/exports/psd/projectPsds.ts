import { sameFormat } from '../../model/canvasFormats.ts'
import type { SlideRecord } from '../../services/projectFolder/previews/slideRecords.ts'
import type { OnExportProgress } from '../ExportManager.ts'
import { psdOfSlide } from '../officeFiles.ts'
import { loadSlides, variantIn, type BundleProject } from '../proPresenter/bundles.ts'
import { psdFileName } from './psdNames.ts'

interface PsdProject extends Pick<BundleProject, 'project' | 'slides' | 'write'> {
  /** Tells the slides of this file from those of the project's others; empty for the first. */
  fileLabel: string
}

function slideForPsd(slide: SlideRecord, at: number, language: string, formatId: string) {
  const variant = variantIn(slide, language, formatId)
  return (
    variant && {
      slideId: slide.id,
      slideNumber: at + 1,
      slideName: slide.name || `Slide ${at + 1}`,
      variantKey: variant.key,
      languageCode: language,
      layers: variant.layers,
      canvasSize: variant.canvasSize,
      backgroundEnabled: Boolean(variant.backgroundColor),
      ...(variant.backgroundColor && { backgroundColor: variant.backgroundColor }),
    }
  )
}

/** A layered file of each slide in each of the formats, or in all. Answers the paths of those that could be made. */
export async function generatePsdFiles(
  lent: PsdProject,
  formatIds: readonly string[] = [],
  onProgress?: OnExportProgress,
): Promise<string[]> {
  const manifest = await lent.project.loadProject()
  const slides = manifest ? await loadSlides(lent) : []
  if (!manifest || !slides.length) {
    console.warn(`[ExportManager] ${manifest ? 'No slides found' : 'Project not found'} for PSD generation`)
    return []
  }
  const isWanted = ({ id }: { id: string }) => !formatIds.length || formatIds.some((wanted) => sameFormat(wanted, id))
  const formats = (manifest.settings?.availableFormats ?? []).filter(isWanted)
  const language = manifest.settings?.availableLanguages?.[0]?.code ?? 'en'
  const paths: string[] = []
  for (const [at, slide] of slides.entries())
    for (const [place, { id }] of formats.entries()) {
      const shown = slide && slideForPsd(slide, at, language, id)
      if (shown) {
        const slideName = [lent.fileLabel, shown.slideName].filter(Boolean).join('-')
        const path = `psd/${psdFileName(manifest.name, { ...shown, slideName })}`
        try {
          const file = await psdOfSlide(shown, {})
          await lent.write(path, file)
          console.info(`[ExportManager] PSD saved: ${path} (${Math.round(file.size / 1024)}KB)`)
          paths.push(path)
        } catch (error) {
          console.error(`[ExportManager] Failed to generate PSD for ${path}:`, error)
        }
      }
      onProgress?.(at * formats.length + place + 1, slides.length * formats.length)
    }
  return paths
}
