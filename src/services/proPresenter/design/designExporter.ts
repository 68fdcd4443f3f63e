import { toSafeName } from '../../projectFolder/fileNames.ts'
import { exportedGroupLooks } from '../../songs/sectionGroups.ts'
import type { ProPresenterBuildInput, ProPresenterSlideInput } from '../writing/buildInput.ts'
import { buildProPresenterPresentation } from '../writing/buildPresentation.ts'
import { createBundle, proFileOf, storeBesideLibrary } from '../writing/mediaStores.ts'
import type { ProPresenterExportDesign } from './convertDesign.ts'
import { slideOfDesign, type SlideWork } from './designSlides.ts'

export type ExportFormat = 'pro' | 'probundle'
export interface ExportRequest
  extends
    Pick<ProPresenterBuildInput, 'name' | 'uuid' | 'ccli' | 'grouping'>,
    Pick<SlideWork, 'painter' | 'flattenedImages' | 'keepsBakedTexts'> {
  format: ExportFormat
  onProgress?: (done: number, total: number) => void
}
export interface ProPresenterExport {
  filename: string
  blob: Blob
  slideCount: number
}

/** A bundle carries its pictures. Those of a plain presentation go into ProPresenter's media folder. */
export async function exportDesignsToProPresenter(
  designs: readonly ProPresenterExportDesign[],
  request: ExportRequest,
): Promise<ProPresenterExport> {
  if (!designs.length) throw new Error('No designs to export')
  const { name, format, uuid, ccli, grouping = 'contiguous-runs' } = request
  const bundle = format === 'probundle' ? createBundle() : null
  const work = {
    keepsBakedTexts: true,
    ...request,
    presentationName: name,
    store: bundle?.store ?? storeBesideLibrary(),
  }
  const slides: ProPresenterSlideInput[] = []
  for (const design of designs) {
    request.onProgress?.(slides.length, designs.length)
    slides.push(await slideOfDesign(design, work))
  }
  // It lies behind every slide, and would cover their pictures.
  const isPlain = slides.every(({ slideData }) => !slideData.backgroundMedia && slideData.backgroundColor)
  const backgroundColor = isPlain ? slides[0]!.slideData.backgroundColor : undefined
  const looks = await exportedGroupLooks(slides.map(({ sectionName = '' }) => sectionName))
  const bytes = buildProPresenterPresentation({ name, uuid, slides, ccli, grouping, backgroundColor, ...looks })
  const base = toSafeName(name, 'Presentation')
  const blob = bundle ? await bundle.pack(`${base}.pro`, bytes) : proFileOf(bytes)
  return { filename: `${base}.${format}`, blob, slideCount: designs.length }
}
