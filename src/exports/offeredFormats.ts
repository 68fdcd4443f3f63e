import type { EditorState } from '../hooks/editorStore/state.ts'
import { getCanvasFormat, normalizeFormatId, sameFormat } from '../model/canvasFormats.ts'
import { slidesForExport } from './exportedSlides.ts'

export interface OfferedFormat {
  id: string
  label: string
  width: number
  height: number
  /** Names its folders, where the project says so. */
  folderSlug?: string
  /** The snapshots in which slides of the file have it, the main one first. */
  variants: { id: string; name: string }[]
}

const isMain = ({ id }: { id: string }) => id === 'main'

/** The formats that the file's slides were laid out in, in the order of the file's own list. */
export function offeredFormats(state: EditorState, fileId: string): OfferedFormat[] {
  const snapshots = new Map<string, Map<string, string>>()
  for (const { slide } of slidesForExport(state, fileId)) {
    for (const { formatId, snapshotId, snapshotName } of Object.values(slide.variants)) {
      const id = normalizeFormatId(formatId)
      if (!snapshots.has(id)) snapshots.set(id, new Map())
      snapshots.get(id)!.set(snapshotId, snapshotName || snapshotId)
    }
  }
  const placeOf = (id: string) => {
    const place = state.availableFormats.findIndex((format) => sameFormat(format.id, id))
    return place < 0 ? Infinity : place
  }
  return Array.from(snapshots)
    .toSorted(([a], [b]) => placeOf(a) - placeOf(b) || 0)
    .flatMap(([id, names]) => {
      const format = getCanvasFormat(id, state.availableFormats)
      if (!format) return []
      const variants = Array.from(names, ([snapshotId, name]) => ({ id: snapshotId, name }))
      const { label, width, height, folderSlug } = format as typeof format & { folderSlug?: string }
      const common = { id: format.id, label, width, height, ...(folderSlug && { folderSlug }) }
      return { ...common, variants: variants.toSorted((a, b) => +isMain(b) - +isMain(a)) }
    })
}
