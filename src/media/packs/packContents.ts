import { packRelativePath } from '../../services/packs/packAddresses.ts'
import { listProjectMotionClips } from '../../services/packs/packClips.ts'
import { findPackFolder } from '../../services/packs/packFolder.ts'
import { previewPath, type ListedDownload, type PackPreviews } from '../../services/packs/remotePack.ts'
import type { PackClip } from '../../services/projectFolder/library/libraryMedia.ts'
import { normalizeFormatId } from '../../model/canvasFormats.ts'
import type { StoreSlide } from '../../model/records.ts'
import { forgetProjectSlides, loadProjectSlides } from '../../services/projectFolder/project/folderReaders.ts'
import type { StorageBackend } from '../../services/projectFolder/storage/storageBackend.ts'

export interface PackSlide {
  slideNumber: number
  label: string
  previewThumbRel?: string
  previewHeroRel?: string
  /** The slide as a finished picture. */
  exportRel?: string
  exportSize: number
  localExport: boolean
}
export interface PackFormat {
  key: string
  width: number
  height: number
  slides: PackSlide[]
}
export interface PackContents {
  path: string
  clips: PackClip[]
  slides: PackSlide[]
  designs: StoreSlide[]
}
type PackFiles = Pick<StorageBackend, 'readJSON' | 'fileExists'>
interface Downloads {
  downloads?: Record<string, Record<string, ListedDownload & { slideNumber?: number; isNoText?: boolean }>>
}

const isWide = (key: string) => normalizeFormatId(key) === 'hd' || /^(hd|widescreen)\b|1920x1080/.test(key)
const preferredFirst = <Value>(byFormat: Record<string, Value> = {}) =>
  Object.entries(byFormat).toSorted(([a], [b]) => Number(isWide(b)) - Number(isWide(a)))

export async function readPackPreviewFormats(files: PackFiles): Promise<PackFormat[]> {
  const previews = await files.readJSON<PackPreviews>('previews/manifest.json').catch(() => null)
  return preferredFirst(previews?.formats).flatMap(([key, { dimensions, slides: listed = [] }]) => {
    const slides = listed.flatMap(({ number, title, hero }): PackSlide[] => {
      if (typeof number !== 'number') return []
      const pictures = { previewThumbRel: title && previewPath(title), previewHeroRel: hero && previewPath(hero) }
      return [{ slideNumber: number, label: `Slide ${number}`, ...pictures, exportSize: 0, localExport: false }]
    })
    return slides.length ? [{ key, width: dimensions?.width ?? 0, height: dimensions?.height ?? 0, slides }] : []
  })
}

/** Of the widescreen format where there is one, in their order. */
export async function readPackSlides(slug: string, files: PackFiles): Promise<PackSlide[]> {
  const [[format], listing] = await Promise.all([
    readPackPreviewFormats(files),
    files.readJSON<Downloads>('downloads.json').catch(() => null),
  ])
  const previews = format?.slides ?? []
  const [exported] = preferredFirst(listing?.downloads)
  const items = Object.values(exported?.[1] ?? {}).filter(({ isNoText }) => !isNoText)
  const slides = items.map(async ({ slideNumber: given, label, url, size = 0 }, index): Promise<PackSlide> => {
    const slideNumber = given ?? index + 1
    const exportRel = packRelativePath(slug, url) ?? undefined
    return {
      ...previews.find((preview) => preview.slideNumber === slideNumber),
      slideNumber,
      label: label || `Slide ${slideNumber}`,
      exportRel,
      exportSize: size,
      localExport: exportRel !== undefined && (await files.fileExists(exportRel).catch(() => false)),
    }
  })
  return (exported ? await Promise.all(slides) : previews).toSorted((a, b) => a.slideNumber - b.slideNumber)
}

/** What the pack's folder holds now. */
export async function readPackContents(slug: string): Promise<PackContents> {
  const { path, storage } = await findPackFolder(slug)
  forgetProjectSlides(path)
  const [clips, slides, designs] = await Promise.all([
    listProjectMotionClips(slug),
    readPackSlides(slug, storage),
    loadProjectSlides(path).catch(() => []),
  ])
  return { path, clips, slides, designs }
}
