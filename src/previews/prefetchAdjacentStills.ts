import type { PlaylistItem } from '../services/playlists/records.ts'
import { locateLibraryFile, readLibraryPresentation } from '../services/playlists/libraryFiles.ts'
import type { SlideStills } from './slideStills.ts'

export interface PrefetchRequest {
  items: readonly PlaylistItem[]
  focusedItemId: string | null | undefined
  /** That of each slide when absent. */
  formatId?: string | null
  stills: Pick<SlideStills, 'warm'>
  stillWanted?: () => boolean
}

const limits = { presentations: 2, stills: 120, pauseMs: 500 }

/** Reads the stored pictures of what the service comes to next, so that they show at once. Answers how many. */
export async function prefetchAdjacentStills(request: PrefetchRequest): Promise<number> {
  const { items, focusedItemId, formatId, stills, stillWanted = () => true } = request
  const focused = items.findIndex(({ id }) => id === focusedItemId)
  const refs = items
    .slice(focused + 1)
    .flatMap((item) => (item.kind === 'item' && item.ref?.source === 'hesk' ? item.ref : []))
  let count = 0
  for (const ref of focused === -1 ? [] : refs.slice(0, limits.presentations)) {
    const found = stillWanted() && count < limits.stills ? locateLibraryFile(ref) : null
    const projectPath = found?.projectFolderPath
    const file = projectPath && (await readLibraryPresentation(found.entry).catch(() => null))
    if (!file || !stillWanted()) continue
    for (const { id: slideId, primaryFormatId } of file.slides.slice(0, limits.stills - count)) {
      void stills.warm(projectPath, { fileId: ref.fileId, slideId, formatId: formatId ?? primaryFormatId })
      count++
    }
    await new Promise((resolve) => setTimeout(resolve, limits.pauseMs))
  }
  return count
}
