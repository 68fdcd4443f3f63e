import type { MediaSource } from '../../fills/fill.ts'
import { mapMediaSpots } from '../../model/mediaSpots.ts'
import type { HeskSlide } from '../../model/records.ts'
import { assetPathFromSrc, isHostMediaUrl } from '../../services/projectFolder/assets/assetSources.ts'
import { folderKey } from '../../services/projectFolder/storage/scopeBackend.ts'

/** By a project's folder, those in which it lay before: presentations that are loaded still name media there. */
const formerFolders = new Map<string, string[]>()
const foldersOf = (projectPath: string | null): (string | null)[] =>
  projectPath ? [projectPath, ...(formerFolders.get(folderKey(projectPath)) ?? [])] : [null]
export const noteMovedProject = (from: string, to: string): void =>
  void formerFolders.set(folderKey(to), foldersOf(from) as string[])

/** A file names its media by paths that hold on every computer. */
export function withStoredMedia(slide: HeskSlide, projectPath: string | null): HeskSlide {
  const folders = foldersOf(projectPath)
  const nameOf = (src: string | undefined) =>
    folders.reduce<string | null>((name, folder) => name ?? assetPathFromSrc(src, folder), null)
  const asStored = (media: MediaSource): MediaSource => {
    const name = isHostMediaUrl(media.src) ? nameOf(media.src) : null
    return name ? { ...media, src: `../assets/${name}` } : media
  }
  const variants = Object.entries(slide.variants).map(
    ([key, variant]) =>
      [key, { ...variant, layers: variant.layers.map((layer) => mapMediaSpots(layer, asStored)) }] as const,
  )
  return { ...slide, variants: Object.fromEntries(variants) }
}
