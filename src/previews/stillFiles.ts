import type { Size } from '../layers/mask.ts'
import { normalizeFormatId } from '../model/canvasFormats.ts'
import { toSafeName } from '../services/projectFolder/fileNames.ts'
import { getProjectFileService, previewsRootFor } from '../services/projectFolder/project/ProjectFileService.ts'

export const LIVE_PREVIEW_ROOT = '_live'
/** The small one stands in lists and grids, the other wherever a slide is shown large. */
export type StillKind = 'tile' | 'display'
/** Of a slide in another language than its first, or in another snapshot than the main one. Never stored. */
export interface StillReading {
  languageCode: string
  snapshotId: string
}

export interface StillAddress {
  fileId: string
  slideId: string
  formatId: string
  reading?: StillReading | undefined
}
export const stillKey = ({ fileId, slideId, formatId, reading }: StillAddress): string =>
  [fileId, slideId, normalizeFormatId(formatId), ...(reading ? [reading.languageCode, reading.snapshotId] : [])].join(
    '::',
  )

/** Ids come from files: none may lead out of the folder. Those that this program makes stay as they are. */
export const stillSegment = (id: string): string => toSafeName(id, '_')
export const liveFolderOf = (fileId: string): string => `${LIVE_PREVIEW_ROOT}/${stillSegment(fileId)}`
/** Below the project's `previews`. */
export function stillPath({ fileId, slideId, formatId }: StillAddress, kind: StillKind): string {
  const name = `${stillSegment(slideId)}${kind === 'tile' ? '.tile' : ''}.webp`
  return `${liveFolderOf(fileId)}/${stillSegment(normalizeFormatId(formatId))}/${name}`
}

/** Never larger than the canvas. */
function fitInto({ width, height }: Size, box: Size): Size {
  const scale = Math.min(1, box.width / width, box.height / height)
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
}
export const livePreviewTileSize = (canvas: Size): Size => fitInto(canvas, { width: 320, height: 640 })
export const displayPreviewSize = (canvas: Size): Size => fitInto(canvas, { width: 1920, height: 1920 })

export interface PreviewFiles {
  read(path: string): Promise<Uint8Array | null>
  write(path: string, bytes: Uint8Array): Promise<void>
  /** Every file, with the folders that it lies in. */
  list(): Promise<string[]>
}
/** Where a project's pictures lie; null when this page can't reach them. */
export async function previewFilesOf(projectPath: string): Promise<PreviewFiles | null> {
  if (!projectPath) return null
  const open = getProjectFileService()
  if (open.projectPath === projectPath)
    return {
      read: open.readThumbnail,
      write: open.writeThumbnail,
      list: async () => (await open.listPreviews()) ?? [],
    }
  if (!globalThis.desktopAPI?.preview) return null
  const { preview, fs } = globalThis.desktopAPI
  const root = await previewsRootFor(projectPath)
  return {
    read: (path) => preview.read(root, path),
    async write(path, bytes) {
      // The folder of a project that was renamed meanwhile must not come back.
      if (await fs.exists(projectPath)) await preview.write(root, path, bytes)
    },
    list: () => preview.list(root),
  }
}
export const webpBlob = (bytes: Uint8Array): Blob => new Blob([new Uint8Array(bytes)], { type: 'image/webp' })
export const bytesOf = async (image: Blob): Promise<Uint8Array> => new Uint8Array(await image.arrayBuffer())
