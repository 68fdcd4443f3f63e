import { joinExportPorts } from '../exports/index.ts'
import { findDocument, slidesOfPresentation } from '../hooks/documents/documentSlides.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import type { StoreFile } from '../model/records.ts'

const get = useEditorStore.getState
const pdf = () => import('./export/pdfExportService.ts')

function songKeyOf({ id, song }: StoreFile): string | null {
  const { type, chordProContent, songMetadata } = findDocument(get(), id) ?? {}
  const named =
    song?.key ||
    /\{key:\s*([^}\s]+)/i.exec(chordProContent ?? '')?.[1] ||
    (songMetadata as { key?: string } | undefined)?.key
  return named || (song || chordProContent || type === 'song' ? 'C' : null)
}

export function joinDocumentExports(): void {
  joinExportPorts({
    documentPdf: {
      hasSlideLinks: ({ id }) => slidesOfPresentation(get(), id).length > 0,
      write: async ({ id }, options) => (await pdf()).exportDocumentToPDFBlob(id, options),
    },
    chordChart: {
      songKeyOf,
      write: async ({ id, name }, options) => (await pdf()).exportChordChart(id, name, options),
    },
  })
}

/** With the rich-text editor, which nobody needs before the first document. */
export const loadDocumentScreen = async () => (await import('./workspace/DocumentScreen.tsx')).DocumentScreen
export const loadSlideSourceOpener = async () => (await import('./openSlideSourceDocument.ts')).openSlideSourceDocument
export const loadDocumentImport = async () => (await import('./import/importToProject.ts')).importDocumentFileToProject
export const loadLinkedDocuments = async () => (await import('./drive/LinkedDocumentsList.tsx')).LinkedDocumentsList
export const loadDriveCopies = async () => (await import('./drive/ProjectDriveCopies.tsx')).ProjectDriveCopies
export { useDocLinks } from './drive/useDocLinks.ts'
