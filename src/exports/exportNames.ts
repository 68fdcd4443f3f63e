import { sha256Hex } from '../model/digest.ts'
import { compactName, toSafeName } from '../services/projectFolder/fileNames.ts'
import { normalizeFormatId } from '../model/canvasFormats.ts'
import type { ProjectFormatSetting } from '../model/records.ts'
import type { ExportNaming } from '../services/projectFolder/previews/exportNaming.ts'

/** The slide as designed, and the same without its words. */
export type ExportVariant = 'title' | 'notext'
export type ExportExtension = 'jpg' | 'png' | 'webp'
export type ExportPreviewSize = 'hero' | 'preview' | 'thumb'
export interface ExportNameContext {
  fileLabel?: string
  slideName: string
  hasMultipleLanguages: boolean
  language: string
}

/** Short names of formats in files. Lists of downloads read them back. */
const formatCodes: Readonly<Record<string, string>> = {
  widescreen: 'W',
  vertical: 'V',
  broadcast: 'B',
  social: 'S',
  square: 'SQ',
  portrait: 'P',
  landscape: 'L',
  instagram_story: 'I',
  twitter: 'T',
  hd: 'HD',
  'orvane-fluid': 'ORV',
  stage: 'STA',
}
/** By the canonical id: projects spell their formats in more than one way over time. */
function codeOf(formatId: string): string {
  const id = normalizeFormatId(formatId)
  const letters = id.replace(/[^a-z]/gi, '').slice(0, 3)
  return formatCodes[id] ?? (letters.toUpperCase() || 'X')
}

const formatOfCode = (code: string): string =>
  Object.keys(formatCodes).find((id) => formatCodes[id] === code.toUpperCase()) ?? code.toLowerCase()

/** What the name of an exported picture tells; null for any other file. */
export function parseExportFileName(filename: string) {
  const coded = /^.*_.*_([a-z]{1,3})(\d+)(?:_[a-z]{2})?(_notext)?\.\w+$/i.exec(filename)
  const [, format, number, notext] = coded ?? /^.*_([^_]+)_(\d+)(_notext)?\.\w+$/i.exec(filename) ?? []
  if (!format) return null
  const isNoText = notext !== undefined
  return {
    filename,
    format: coded ? formatOfCode(format) : format.toLowerCase(),
    slideNumber: Number(number),
    isNoText,
  }
}

export const exportNamePrefix = (projectName: string): string => compactName(projectName) || 'Project'

export const formatFolderSlug = ({ id, width, height, folderSlug }: ProjectFormatSetting): string =>
  toSafeName(
    typeof folderSlug === 'string' && folderSlug ? folderSlug : `${normalizeFormatId(id)}-${width}x${height}`,
    'format',
  )

const folderIn =
  (root: string) =>
  (hasMultipleLanguages: boolean, _hasMultipleFormats: boolean, language: string, format: ProjectFormatSetting) =>
    [root, ...(hasMultipleLanguages ? [toSafeName(language, 'language')] : []), formatFolderSlug(format)].join('/')
export const exportFolderPath = folderIn('exports')
export const previewFolderPath = folderIn('previews')

/** Of a file called "❤️" only an invisible mark would remain, as of many others. */
const compactLabel = (label: string): string =>
  !label || /[\p{L}\p{N}]/u.test(label) ? compactName(label) : sha256Hex(new TextEncoder().encode(label)).slice(0, 8)

function stemOf(
  projectName: string,
  formatId: string,
  slideNumber: number,
  variant: string,
  { fileLabel = '', slideName, hasMultipleLanguages, language }: ExportNameContext,
): string {
  const number = String(slideNumber).padStart(2, '0')
  return [
    exportNamePrefix(projectName),
    [compactLabel(fileLabel), compactName(slideName) || `Slide${slideNumber}`].filter(Boolean).join('-'),
    codeOf(formatId) + number,
    ...(hasMultipleLanguages ? [toSafeName(language, 'language')] : []),
    ...(variant === 'notext' ? ['notext'] : []),
  ].join('_')
}

export const exportFileName: ExportNaming['exportFileName'] = (name, formatId, number, variant, extension, context) =>
  `${stemOf(name, formatId, number, variant, context)}.${extension}`
export const previewFileName: ExportNaming['previewFileName'] = (name, formatId, number, size, variant, context) =>
  `${stemOf(name, formatId, number, variant, context)}_${size}.webp`

/** Its pieces are those of `stemOf`; a preview ends with its size. */
const exportName =
  /^[^_]+_[^_]+_[A-Z]{1,3}\d{2,}(_[a-z]{2}(-[A-Za-z]+)*)?(_notext)?(_(hero|preview|thumb))?\.(jpg|png|webp)$/

export const exportNaming: ExportNaming = {
  exportFolderPath,
  previewFolderPath,
  exportFileName,
  previewFileName,
  exportNamePrefix,
  isExportName: (name) => exportName.test(name),
  variants: ['title', 'notext'] satisfies ExportVariant[],
  extensions: ['jpg', 'png', 'webp'] satisfies ExportExtension[],
  previewSizes: ['hero', 'preview', 'thumb'] satisfies ExportPreviewSize[],
}
