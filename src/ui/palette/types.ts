import type { ComponentType } from 'react'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import type {
  LibraryFileEntry,
  LibraryOrigin,
  LibraryProjectEntry,
} from '../../services/projectFolder/library/libraryEntries.ts'
import type { MediaDragItem } from '../../services/projectFolder/assets/readDroppedMedia.ts'

export type Icon = ComponentType<{ sx?: object }>

/** A presentation as playlists point at it. */
export interface PresentationRef {
  source: string
  projectId?: string
  fileId?: string
  [field: string]: unknown
}
export interface NamedPresentation {
  ref: PresentationRef
  name?: string
}
/** The item of a playlist that the search was opened for. */
export interface PaletteFillTarget {
  itemId: string
  label: string
  /** A heading rather than a presentation. */
  isDivider: boolean
}

/** What the editor can do right now with a result. */
export interface PaletteContext {
  mode: string
  /** Of the workspace's library. */
  openInEditor: (file: LibraryFileEntry) => void
  openProject: (project: LibraryProjectEntry) => void
  openScripture: (reference: string) => void
  setMode: (mode: string) => void
  /** While a slide is being designed. */
  insertImageOnCanvas?: (source: string, assetHash?: string) => void
  insertIconOnCanvas?: (pack: string, name: string) => void
  /** The one shape that is chosen there. */
  setImageFill?: (source: string, assetHash?: string) => void
  /** While a playlist is in view. */
  addToCurrentPlaylist?: (presentation: NamedPresentation) => void
  addMediaToCurrentPlaylist?: (media: PlaceableMedia, defaultName: string) => void
  playlistFillTarget?: Pick<PaletteFillTarget, 'label'>
}

export interface PaletteAction {
  id: string
  label: string
  Icon: Icon
  run: (context: PaletteContext) => unknown
}
export interface PaletteResult {
  /** Of its own among all results. */
  id: string
  providerId: string
  title: string
  subtitle?: string
  thumbnailUrl?: string
  kind: 'project' | 'presentation' | 'song' | 'document' | 'asset' | 'stock-photo' | 'icon' | 'scripture' | 'command'
  /** The first is what Enter does; none when nothing can be done now. */
  actions: (context: PaletteContext) => PaletteAction[]
  /** The item can be dragged to a playlist as this. */
  presentation?: NamedPresentation
  /** Or to whatever takes pictures, as this. */
  media?: MediaDragItem
  origin?: LibraryOrigin
  sharedLabel?: string
  available?: boolean
}
export interface PaletteProvider {
  id: string
  label: string
  Icon: Icon
  /** Words that bring its group to the top. */
  keywords: readonly string[]
  minQueryLength?: number
  /** Words to offer while nothing is typed. */
  suggestions?: () => readonly string[]
  isReady?: () => boolean
  ensureReady?: () => Promise<unknown>
  /** Answers at once: asked at every key. */
  searchNow?: (query: string, context: PaletteContext) => PaletteResult[]
  /** Reaches the disk: asked when the person pauses. */
  search?: (query: string, context: PaletteContext, signal: AbortSignal) => Promise<PaletteResult[]>
}
export interface PaletteGroup {
  provider: PaletteProvider
  results: PaletteResult[]
  isLoading: boolean
}
