import { isRecord } from '../../../model/equality.ts'
import type { EditorDocument, RichTextNode } from '../../../model/records.ts'
import { readTextFile } from '../../app/readTextFile.ts'
import type { AssetService } from '../../projectFolder/assets/AssetService.ts'
import { contentOf, readDocumentContent } from '../editor/documentSchema.ts'
import { wordHighlightPrefix } from '../highlights/coloredHighlights.ts'
import { restoreImportedHighlightTypes } from '../highlights/highlightTag.ts'
import { htmlToDocumentNode, tidyForeignHtml } from '../html/htmlToContent.ts'
import { extractPageMetadata } from '../html/pageMetadata.ts'
import { markdownToDocumentNode } from '../markdown.ts'
import { chordProToContent, plainTextToContent } from './plainText.ts'

export type ImportedDocument = Pick<EditorDocument, 'name' | 'content'> &
  Partial<Pick<EditorDocument, 'type' | 'pageMetadata' | 'chordProContent'>> & { source?: object }
type ImportErrorCode = 'too_large' | 'unsupported_extension' | 'password_protected' | 'empty_document' | 'corrupt_file'

class DocumentImportError extends Error {
  readonly code: ImportErrorCode
  readonly fileName: string
  /** What the person can do about it. */
  readonly hint: string | undefined
  constructor(code: ImportErrorCode, fileName: string, hint?: string) {
    super(
      hint ??
        (code === 'unsupported_extension'
          ? 'This is no kind of document that can be opened'
          : 'The file seems to be damaged'),
    )
    this.name = 'DocumentImportError'
    this.code = code
    this.fileName = fileName
    this.hint = hint
  }
}

const largestBytes = 50 * 1024 * 1024
const nameOf = ({ name }: File, fallback = 'Imported Document') =>
  name
    .replace(/\.(pdf|docx|txt|html?|md|markdown|json|chopro|chordpro)$/i, '')
    .replace(/[\s_-]+/g, ' ')
    .trim() || fallback
const reasonOf = (error: unknown) => (error instanceof Error ? `${error.name} ${error.message}` : String(error))
const foreignContent = (html: string) => contentOf(htmlToDocumentNode(tidyForeignHtml(html)))

async function importHtmlAsDocument(file: File): Promise<ImportedDocument> {
  const html = await readTextFile(file)
  const title = new DOMParser().parseFromString(html, 'text/html').title.trim()
  return { name: title || nameOf(file), content: foreignContent(html), pageMetadata: extractPageMetadata(html) }
}

const wordColors =
  'black blue cyan darkBlue darkCyan darkGray darkGreen darkMagenta darkRed darkYellow green lightGray magenta red yellow'.split(
    ' ',
  )
const wordStyles = [
  ...wordColors.map((color) => `highlight[color='${color}'] => mark.${wordHighlightPrefix}${color}`),
  "p[style-name='Title'] => h1:fresh",
  "p[style-name='Subtitle'] => h2:fresh",
  "p[style-name='Quote'] => blockquote > p:fresh",
  'u => u',
]
async function importDocxAsDocument(file: File): Promise<ImportedDocument> {
  const [{ default: mammoth }, arrayBuffer] = await Promise.all([import('mammoth'), file.arrayBuffer()])
  try {
    const { value } = await mammoth.convertToHtml({ arrayBuffer }, { styleMap: wordStyles })
    return { name: nameOf(file), content: foreignContent(value) }
  } catch (error) {
    // Word puts a protected document into a container of its older format, and the converter only sees no archive.
    const isLocked = new TextDecoder('utf-16le').decode(arrayBuffer).includes('EncryptedPackage')
    if (!isLocked && !/password|encrypted/i.test(reasonOf(error))) throw error
    const hint = 'Remove the password in Word (File → Info → Protect Document) and try again'
    throw new DocumentImportError('password_protected', file.name, hint)
  }
}

async function importPdfAsDocument(file: File): Promise<ImportedDocument> {
  const [{ readPdfText }, { pdfTextToContent }] = await Promise.all([
    import('./readPdfText.ts'),
    import('./pdfBlocks.ts'),
  ])
  const text = await readPdfText(await file.arrayBuffer()).catch((error: unknown) => {
    console.error('[pdfImporter] importPdfAsDocument failed:', error)
    throw /password/i.test(reasonOf(error))
      ? new DocumentImportError(
          'password_protected',
          file.name,
          'Remove the password (print to PDF without protection) and try again',
        )
      : new DocumentImportError('corrupt_file', file.name, error instanceof Error ? error.message : undefined)
  })
  if (!text.items.length)
    throw new DocumentImportError(
      'empty_document',
      file.name,
      'This PDF has no text layer (likely a scan). OCR support is coming.',
    )
  return { name: nameOf(file, 'Imported PDF'), content: pdfTextToContent(text) }
}

const importTxtAsDocument = async (file: File): Promise<ImportedDocument> => ({
  name: nameOf(file),
  content: plainTextToContent(await readTextFile(file)),
})

async function chordProToImportedDocument(file: File): Promise<ImportedDocument> {
  const text = await readTextFile(file)
  const title = [...text.matchAll(/^\{title:(.*)\}/gim)].at(-1)?.[1]!.trim()
  return { name: title || nameOf(file, 'Song'), type: 'song', content: chordProToContent(text), chordProContent: text }
}

async function readDocumentRecord(file: File): Promise<ImportedDocument> {
  const record: unknown = JSON.parse(await file.text())
  if (!isRecord(record) || !isRecord(record['content'])) throw new Error('It holds no document')
  const { name, chordProContent } = record
  return {
    name: (typeof name === 'string' && name) || nameOf(file),
    content: contentOf(readDocumentContent(record['content'] as unknown as RichTextNode)),
    ...(typeof chordProContent === 'string' && { type: 'song', chordProContent }),
  }
}

type Importer = (file: File) => Promise<ImportedDocument>
const importMarkdown: Importer = async (file) => ({
  name: nameOf(file),
  content: contentOf(restoreImportedHighlightTypes(markdownToDocumentNode(await readTextFile(file)), [])),
})
const importers = new Map<string, Importer>([
  ['.pdf', importPdfAsDocument],
  ['.docx', importDocxAsDocument],
  ['.md', importMarkdown],
  ['.markdown', importMarkdown],
  ['.txt', importTxtAsDocument],
  ['.html', importHtmlAsDocument],
  ['.htm', importHtmlAsDocument],
  ['.chopro', chordProToImportedDocument],
  ['.chordpro', chordProToImportedDocument],
  ['.json', readDocumentRecord],
])
export const documentExtensionList = [...importers.keys()]
const extensionOfType: Record<string, string> = {
  'application/pdf': '.pdf',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document': '.docx',
  'text/markdown': '.md',
  'text/x-markdown': '.md',
  'text/plain': '.txt',
  'text/html': '.html',
}
function hintFor(extension: string): string | undefined {
  if (extension === '.doc') return 'Open in Word and Save As .docx, then try again'
  if (extension === '.pages') return 'Export as PDF or Word from Pages, then try again'
  const isKnown = ['.rtf', '.odt', '.epub', '.tex'].includes(extension)
  return isKnown ? "This format isn't supported yet. Convert to PDF or DOCX." : undefined
}

const tellUnpreserved = (error: unknown) => {
  console.warn('[documentImport] Failed to preserve source asset:', error)
  return null
}

interface ImportOptions {
  /** Keeps the file itself beside the document made of it. */
  preserveSource?: boolean
  assets?: Pick<AssetService, 'importAsset'>
}
async function sourceOf(file: File, extension: string, assets: Pick<AssetService, 'importAsset'>) {
  const { hash: assetId } = await assets.importAsset(file)
  const type = extension.slice(1).replace(/^html?$/, 'html')
  return { assetId, type, filename: file.name, importedAt: new Date().toISOString(), sizeBytes: file.size }
}

/** Fails with a `DocumentImportError` only. */
export async function importDocumentFile(
  file: File,
  { preserveSource = false, assets }: ImportOptions = {},
): Promise<ImportedDocument> {
  if (file.size > largestBytes) throw new DocumentImportError('too_large', file.name, 'Files must be under 50MB')
  const extension = /\.[^.]*$/.exec(file.name)?.[0].toLowerCase() ?? ''
  const importer = importers.get(extension) ?? importers.get(extensionOfType[file.type] ?? '')
  if (!importer) throw new DocumentImportError('unsupported_extension', file.name, hintFor(extension))
  const document = await importer(file).catch((error: unknown) => {
    if (error instanceof DocumentImportError) throw error
    console.error('[documentImport]', error)
    throw new DocumentImportError('corrupt_file', file.name)
  })
  const source = preserveSource && assets ? await sourceOf(file, extension, assets).catch(tellUnpreserved) : null
  return source ? { ...document, source } : document
}
