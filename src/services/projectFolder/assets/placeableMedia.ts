import type { LibraryAssetRef } from './assetPorts.ts'
import type { AssetDropDefaults } from './assetRecords.ts'

/** Media ready to put on a slide. */
export interface PlaceableMedia {
  kind: 'image' | 'video'
  /** Usable at once. */
  src: string
  assetHash?: string
  name?: string
  library?: LibraryAssetRef
  /** `src` stands in until the library's file is downloaded. */
  remotePending?: boolean
  clipProbe?: { hasAudio?: boolean; durationSec?: number }
  dropDefaults?: AssetDropDefaults
}

/** Under this type the editor's own lists put an item into drag data. */
export const mediaDragType = 'application/x-hesk-media'
/** The same for a whole slide of another project. */
export const slideRefDragType = 'application/x-hesk-slide-ref'
/** A theme's template, which begins a new slide. */
export const TEMPLATE_REF_DRAG_TYPE = 'application/x-hesk-template-ref'
/** The same for the reference to a swatch. */
export const SWATCH_DRAG_TYPE = 'application/x-hesk-swatch'
