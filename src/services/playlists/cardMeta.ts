import { keyDistance, parseKey, transposeKey } from '../../content/songs/keys.ts'
import type { LibraryFileEntry } from '../projectFolder/library/libraryEntries.ts'
import { getLibraryService } from '../projectFolder/library/LibraryService.ts'
import { isPendingRef, isSectionHeader, planItemIdOf } from './items.ts'
import { locateItemFile, savedPlaylistItemTitle } from './libraryFiles.ts'
import type { PlaylistItem, PresentationItem } from './records.ts'

export type RowKind = 'header' | 'segment' | 'song' | 'presentation' | 'document' | 'video' | 'clip' | 'other'
/** Why a row would not play as planned. */
export type Attention = 'no-presentation' | 'no-lyrics' | 'not-in-library'

/** What every list shows of a row beside the row's own fields. */
export interface PlaylistItemCardMeta {
  kind: RowKind
  title: string
  attention: Attention | null
  arrangement?: string
  /** The key that it will be played in, else by how much it is moved. */
  keyLabel?: string
  isProPresenter: boolean
  pcoLinked: boolean
  file?: LibraryFileEntry
}

/** The key that a row's `transpose` counts from. */
export const baseKeyOf = (item: PresentationItem, file?: LibraryFileEntry): string | undefined =>
  [file?.song?.key, item.pcoOrigin?.keyAtImport].find((key) => parseKey(key))

/** Undefined for the base key itself. */
export const transposeFor = (baseKey: string, key: string): number | undefined => keyDistance(baseKey, key) || undefined

function keyLabelOf(item: PresentationItem, file?: LibraryFileEntry): string | undefined {
  const [baseKey, semitones = 0] = [baseKeyOf(item, file), item.transpose]
  if (baseKey) return transposeKey(baseKey, semitones)
  return semitones ? `${semitones > 0 ? '+' : ''}${semitones}` : undefined
}

function kindOf(item: PresentationItem, file?: LibraryFileEntry): RowKind {
  if (file?.isSong || file?.song || item.pcoOrigin?.songId) return 'song'
  const heskType = file?.type ?? 'presentation'
  return (['presentation', 'document', 'video', 'clip'] as const).find((kind) => kind === heskType) ?? 'other'
}

function attentionOf({ ref }: PresentationItem, file?: LibraryFileEntry): Attention | null {
  if (!ref || isPendingRef(ref)) return 'no-presentation'
  if (file?.needsLyrics) return 'no-lyrics'
  // Before the library is read, everything would seem lost.
  return ref.source === 'hesk' && !file && getLibraryService().isInitialized() ? 'not-in-library' : null
}

export function playlistItemCardMeta(item: PlaylistItem): PlaylistItemCardMeta {
  const common = { title: savedPlaylistItemTitle(item), pcoLinked: planItemIdOf(item) !== undefined }
  if (item.kind !== 'item')
    return { ...common, kind: isSectionHeader(item) ? 'header' : 'segment', attention: null, isProPresenter: false }
  const file = locateItemFile(item)?.entry
  return {
    ...common,
    kind: kindOf(item, file),
    attention: attentionOf(item, file),
    arrangement: item.ref?.arrangement,
    keyLabel: keyLabelOf(item, file),
    isProPresenter: item.ref?.source === 'pp',
    file,
  }
}
