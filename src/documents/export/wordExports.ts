import { defaultDocumentOptions, resolvePdfSaveTarget, saveExport } from '../../exports/index.ts'
import { findDocument } from '../../hooks/documents/documentSlides.ts'
import { songOf } from '../../hooks/documents/songHolders.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { ExportedWords } from '../../services/document/export/outline.ts'
import type { EditorSession } from '../session/editorSession.ts'
import { SongSession } from '../session/SongSession.ts'

export interface WordExport {
  label: string
  extension: string
  /** Of both when absent. */
  surface?: EditorSession['surface']
  write: (words: ExportedWords, session: EditorSession) => Promise<Blob> | Blob
}
const sourceText = (_words: ExportedWords, session: EditorSession) =>
  new Blob([session.readSource()], { type: 'text/plain' })

export const plainPdf: WordExport = {
  label: 'PDF',
  extension: 'pdf',
  write: async (_words, { documentId }) =>
    (await import('./pdfExportService.ts')).exportDocumentToPDFBlob(documentId, defaultDocumentOptions),
}
export const wordExports: readonly WordExport[] = [
  { label: 'ChordPro', extension: 'chordpro', surface: 'song', write: sourceText },
  { label: 'Markdown', extension: 'md', surface: 'prose', write: sourceText },
  {
    label: 'Web page',
    extension: 'html',
    surface: 'prose',
    write: async (words) =>
      new Blob([await (await import('../../services/document/export/htmlPage.ts')).documentToHtmlPage(words)], {
        type: 'text/html',
      }),
  },
  {
    label: 'PowerPoint',
    extension: 'pptx',
    write: async (words) =>
      (await import('../../services/document/export/slideDeck.ts')).exportDocumentAsSlideDeck(words),
  },
  {
    label: 'FreeShow',
    extension: 'show',
    write: async (words) =>
      (await import('../../services/document/export/showJson.ts')).exportDocumentAsShowJson(words),
  },
]

/** Into the person's downloads, over nothing that is there. */
export async function runWordExport({ extension, write }: WordExport, session: EditorSession): Promise<void> {
  session.flush()
  const document = findDocument(useEditorStore.getState(), session.documentId)!
  const song = session instanceof SongSession ? songOf(session.read(), document.name) : undefined
  const target = await resolvePdfSaveTarget(null, `${document.name || 'Untitled'}.${extension}`)
  await saveExport(target, await write({ ...document, song }, session))
}
