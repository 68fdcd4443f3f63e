import { packDownloadUrl, packFileAddress } from './packAddresses.ts'

export interface FormatDefinition {
  id: string
  label: string
  width: number
  height: number
}
export interface ExportFile {
  /** In the pack, below `exports/`. */
  path: string
  format: string
  slideNumber: number
  isNoText: boolean
  size: number
}
export interface FormatFile {
  formatId: string
  path: string
  size: number
}
interface DownloadsInput {
  slug: string
  projectName?: string
  exportFiles?: readonly ExportFile[]
  formatDefinitions?: readonly FormatDefinition[]
  languages?: readonly string[]
  propresenterFiles?: readonly FormatFile[]
  psdFiles?: readonly FormatFile[]
}

interface ListedFile {
  url: string
  size: number
  label: string
}
/** `downloads.json`, as it is written. */
export interface DownloadsManifest {
  version: 'v2'
  projectName: string
  formats: ReturnType<typeof listFormats>
  languages: readonly string[]
  downloads: Record<string, Record<string, ListedFile & { slideNumber: number; isNoText: boolean }>>
  bundles: Record<string, ListedFile>
  psd?: { files: (ListedFile & { formatId: string })[] }
  propresenter?: { files: (ListedFile & { formatId: string })[] }
}

const byTextThenNumber = (a: ExportFile, b: ExportFile): number =>
  Number(a.isNoText) - Number(b.isNoText) || a.slideNumber - b.slideNumber
export const twoDigits = (number: number): string => String(number).padStart(2, '0')
export const listFormats = (formats: readonly FormatDefinition[]) =>
  formats.map(({ id, label, width, height }, order) => ({ id, label, dimensions: { width, height }, order }))

/** Everything that can be had of a pack, as the content site and downloaders read it. */
export function buildDownloadsManifest(input: DownloadsInput): DownloadsManifest {
  const { slug, projectName = slug, exportFiles = [], formatDefinitions: formats = [], languages = ['en'] } = input
  const entryOf = ({ path, size, slideNumber, isNoText }: ExportFile) => {
    const label = `Slide ${slideNumber}${isNoText ? ' (No Text)' : ''}`
    const key = `slide_${twoDigits(slideNumber)}${isNoText ? '_notext' : ''}`
    return [key, { url: packFileAddress(slug, path), size, label, slideNumber, isNoText }] as const
  }
  const groups = [...new Set([...formats.map(({ id }) => id), ...exportFiles.map(({ format }) => format)])]
    .map((id) => [id, exportFiles.filter(({ format }) => format === id).sort(byTextThenNumber)] as const)
    .filter(([, files]) => files.length)
  const forProgram = (program: string, files: readonly FormatFile[]) => ({
    files: files.map(({ formatId, path, size }) => {
      const label = `${formats.find(({ id }) => id === formatId)?.label ?? formatId} ${program}`
      return { formatId, label, url: packFileAddress(slug, path), size }
    }),
  })
  const bundle = (label: string, id?: string) => ({
    url: packDownloadUrl(slug, id ? { formats: id } : {}),
    size: 0,
    label,
  })
  return {
    version: 'v2',
    projectName,
    formats: listFormats(formats),
    languages,
    downloads: Object.fromEntries(groups.map(([id, files]) => [id, Object.fromEntries(files.map(entryOf))])),
    bundles: {
      all: bundle('Download All'),
      ...Object.fromEntries(formats.map(({ id, label }) => [id, bundle(`${label} Only`, id)])),
    },
    ...(input.psdFiles?.length ? { psd: forProgram('Photoshop', input.psdFiles) } : {}),
    ...(input.propresenterFiles?.length ? { propresenter: forProgram('ProPresenter', input.propresenterFiles) } : {}),
  }
}
