import { findDocument, findSlidesForSource, slidesOfPresentation } from '../../hooks/documents/documentSlides.ts'
import { holderOfSong, isSongDocument, isSongPresentationId, songOf } from '../../hooks/documents/songHolders.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { ChordChartPdfOptions, DocumentPdfOptions } from '../../exports/index.ts'
import { formatSequenceSummary, parseSequence } from '../../content/songs/sectionNames.ts'
import { creditFooterHtml, creditLinesOf, documentElement } from '../../services/document/export/htmlPage.ts'
import { defaultPage } from '../../services/document/html/pageMetadata.ts'
import { toSafeFileName } from '../../services/projectFolder/fileNames.ts'
import { fromBase64 } from '../../services/projectFolder/storage/dataUrl.ts'
import { displaySettingsOf } from '../song/displaySettings.ts'
import '../page/documentPage.css'

const get = useEditorStore.getState

/** Beside each block that a slide was made from, the numbers of its slides. */
function injectSlideMarkers(body: HTMLElement, documentId: string): void {
  const slides = slidesOfPresentation(get(), documentId)
  const seen = new Set<string>()
  for (const source of body.querySelectorAll<HTMLElement>('[data-highlight-id], [data-media-id]')) {
    const id = source.dataset['highlightId'] ?? source.dataset['mediaId']!
    const numbers = seen.has(id)
      ? []
      : findSlidesForSource(slides, { id, text: '' }, seen).map((slide) => slides.indexOf(slide) + 1)
    seen.add(id)
    if (!numbers.length) continue
    // A picture can show nothing beside itself.
    if (source.localName === 'img') {
      const line = body.ownerDocument.createElement('p')
      source.replaceWith(line)
      line.append(source)
    }
    const block = source.closest<HTMLElement>('body > *')!
    block.classList.add('slide-marker-host')
    block.dataset['slideNumbers'] = [block.dataset['slideNumbers'], ...numbers].filter(Boolean).join(', ')
  }
}

const markerRoomPx = 56
const buildMarkerStyleSheet = () => `
  .document-print .slide-marker-host { position: relative }
  .document-print .slide-marker-host::before {
    content: attr(data-slide-numbers);
    position: absolute; inset: 0 calc(100% + 8px) 0 auto; width: ${markerRoomPx - 20}px; padding-right: 6px; box-sizing: content-box;
    border-right: 3px solid #555; color: #555; font: 600 12px/24px Inter, sans-serif; text-align: right;
  }`
const cssText = (text: string) => `"${text.replace(/["\\]/g, '\\$&').replace(/\s+/g, ' ')}"`
function printStyles(documentId: string, options: DocumentPdfOptions): string {
  const { name, pageMetadata: { width, height, margins } = defaultPage } = findDocument(get(), documentId)!
  const inMargin = (place: string, content: string) =>
    `@${place} { content: ${content}; color: #666; font: 11px Inter, sans-serif }`
  const left = Math.max(margins.left, markerRoomPx + 16)
  return `
    @media screen { .document-print { display: none } }
    @media print {
      @page {
        size: ${width}px ${height}px;
        background: #fff;
        margin: ${margins.top}px ${margins.right}px ${margins.bottom}px ${left - markerRoomPx}px;
        ${options.includeTitleHeader ? inMargin('top-right', cssText(name)) : ''}
        ${options.footerText ? inMargin('bottom-left', cssText(options.footerText)) : ''}
        ${options.includePageNumbers ? inMargin('bottom-right', '"Page " counter(page) " of " counter(pages)') : ''}
      }
      html, body { height: auto !important; overflow: visible !important; background: #fff !important; color-scheme: light !important }
      body > :not(.document-print) { display: none !important }
      .document-print { padding-left: ${markerRoomPx}px; white-space: pre-wrap }
      .document-print :is(h1, h2, h3) { break-after: avoid }
      .document-print .slide-break { display: none }
      ${buildMarkerStyleSheet()}
    }`
}

/** The host prints the window, which for that moment holds nothing else for paper: the words stay text. */
export async function exportDocumentToPDFBlob(documentId: string, options: DocumentPdfOptions): Promise<Blob> {
  await get().flushAutoSaveNow()
  const [content, print] = [findDocument(get(), documentId)?.content, globalThis.desktopAPI?.print]
  if (!content) throw new Error('The document is not open.')
  if (!print) throw new Error('PDFs of documents need the desktop app.')
  const body = await documentElement(content)
  if (options.includeSlideMarkers) injectSlideMarkers(body, documentId)
  const paper = Object.assign(document.createElement('div'), { className: 'document-print document-editor-content' })
  const styles = Object.assign(document.createElement('style'), { textContent: printStyles(documentId, options) })
  paper.append(...body.childNodes)
  paper.insertAdjacentHTML('beforeend', creditFooterHtml(creditLinesOf(content)))
  document.body.append(styles, paper)
  try {
    await Promise.allSettled(Array.from(paper.querySelectorAll('img'), (picture) => picture.decode()))
    const printed = await print.toPDF()
    if (!printed.ok) throw new Error(printed.error)
    return new Blob([fromBase64(printed.base64)], { type: 'application/pdf' })
  } finally {
    paper.remove()
    styles.remove()
  }
}

export async function exportChordChart(id: string, name: string, options: ChordChartPdfOptions): Promise<Blob> {
  await get().flushAutoSaveNow()
  const document = findDocument(get(), id)
  if (!isSongPresentationId(id) && !(document && isSongDocument(document))) throw new Error('The song is not open.')
  const { exportChordChartVersions } = await import('../../services/document/export/chordChart.ts')
  const { metadata, ...song } = songOf(holderOfSong(id).read(), name)
  const arrangement = formatSequenceSummary(parseSequence(metadata.arrangement))
  // Only North America and a few others print on letter.
  const paperSize = /^(US|CA|MX|PH|CL|CO)$/.test(new Intl.Locale(navigator.language).maximize().region ?? 'US')
    ? 'letter'
    : 'a4'
  const page = { paperSize, orientation: 'portrait', fontSize: displaySettingsOf(document).fontSize } as const
  const request = { ...options, ...page, filename: toSafeFileName(name, 'Song'), versions: options.selectedVersions }
  return (
    await exportChordChartVersions({ ...song, metadata: { ...metadata, key: options.songKey, arrangement } }, request)
  ).blob
}
