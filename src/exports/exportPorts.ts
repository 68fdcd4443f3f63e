import type { StoreFile } from '../model/records.ts'
import type { ChordChartPdfOptions, DocumentPdfOptions } from './pdf/pdfOptions.ts'

/** What the export dialog wants from areas that join it later. Null: nothing offers it. */
export const exportPorts = {
  /** A document file, as a person reads it. */
  documentPdf: null as {
    hasSlideLinks: (file: StoreFile) => boolean
    write: (file: StoreFile, options: DocumentPdfOptions) => Promise<Blob>
  } | null,
  /** A song's words and chords for musicians: one PDF, or an archive of one for each version. */
  chordChart: null as {
    /** Null for a file without a song. */
    songKeyOf: (file: StoreFile) => string | null
    write: (file: StoreFile, options: ChordChartPdfOptions) => Promise<Blob>
  } | null,
}
export function joinExportPorts(parts: Partial<typeof exportPorts>): void {
  Object.assign(exportPorts, parts)
}
