import { PDFDocument, type PDFPage } from '@cantoo/pdf-lib'
import type { Size } from '../../layers/mask.ts'
import { opaqueGround, type ExportedSlide } from '../exportedSlides.ts'
import type { ExportManager } from '../ExportManager.ts'
import { makeSlideImage } from '../images/slideImage.ts'
import { drawCreditsBand } from './creditsBand.ts'

export interface PdfOptions {
  rasterFormat?: 'jpg' | 'png'
  /** 0 to 100. */
  quality?: number
  /** Pixels of a page's picture for each of its slide. At 1 the project's own exports serve. */
  scale?: number
  onProgress?: (index: number, total: number, slideName: string) => void
  postProcess?: (image: Blob) => Promise<Blob>
  /** Written at the foot of the last page. */
  creditFooterLines?: readonly string[]
  manager?: ExportManager | null
  signal?: AbortSignal
}

/** Documents measure in points: a slide's pixel is 1/96 inch. */
const pointsPerPixel = 0.75

async function addPage(pdf: PDFDocument, { width, height }: Size, image: Blob): Promise<PDFPage> {
  const bytes = await image.arrayBuffer()
  const picture = await (image.type === 'image/png' ? pdf.embedPng(bytes) : pdf.embedJpg(bytes))
  const size = { width: width * pointsPerPixel, height: height * pointsPerPixel }
  const page = pdf.addPage([size.width, size.height])
  page.drawImage(picture, { x: 0, y: 0, ...size })
  // Else every picture stays in memory as it came until the document is written.
  await picture.embed()
  return page
}

/** One page for each slide, as large as the slide. */
export async function renderSlidesToPdf(slides: readonly ExportedSlide[], options: PdfOptions = {}): Promise<Blob> {
  if (!slides.length) throw new Error('renderSlidesToPdf: no slides to export')
  const { quality = 90, scale = 2, manager = null, onProgress, postProcess, signal, creditFooterLines = [] } = options
  const format = options.rasterFormat === 'png' ? 'png' : 'jpg'
  const pdf = await PDFDocument.create()
  let page: PDFPage | null = null
  for (const [index, slide] of slides.entries()) {
    signal?.throwIfAborted()
    onProgress?.(index, slides.length, slide.slideName)
    const { blob } = await makeSlideImage(
      { ...slide, ...opaqueGround(slide) },
      'title',
      { format, quality, scale, transparent: false },
      manager,
    )
    page = await addPage(pdf, slide.canvasSize, postProcess ? await postProcess(blob) : blob)
  }
  onProgress?.(slides.length, slides.length, '')
  if (creditFooterLines.length) await drawCreditsBand(pdf, page!, creditFooterLines)
  return new Blob([(await pdf.save()) as Uint8Array<ArrayBuffer>], { type: 'application/pdf' })
}
