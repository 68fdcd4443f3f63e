/** A property's link to a swatch; the literal value stays beside it, so a reader without swatches still draws. */
export type SwatchRef =
  | { swatchId: string; source?: 'project' | 'brand'; brandId?: string; overrides?: SwatchOverrides }
  | { brandRole: string; brandId?: string }
  | { themeRole: string }
export interface SwatchOverrides {
  values?: Record<string, unknown>
  locked?: Record<string, boolean>
}

/** How a layer or fill points at media. Its holder keeps `assetHash` and `src` beside it. */
export type AssetRef =
  | SwatchRef
  | {
      library: {
        projectId: string
        relPath: string
        packSlug?: string
        assetHash?: string
        expectedSize?: number
      }
      fallback?: unknown
    }
  | { binding: { providerId: string; variableId: string }; fallback?: unknown }

export type SwatchKind =
  | 'color'
  | 'gradient'
  | 'font'
  | 'media'
  | 'live-input'
  | 'text-style'
  | 'shape-style'
  | 'vector-style'
  | 'image-style'
  | 'video-style'
  | 'component'
  | 'effect'
  | 'action'
  | 'animation'
  | 'data-binding'

/** A named value of a project; `value` has the form of its kind. */
export interface Swatch {
  id: string
  kind: SwatchKind
  name: string
  value: unknown
  permissions: { editable: boolean; replaceable: boolean }
  pinned?: boolean
  recipe?: Record<string, unknown>
  createdAt: number
  lastModified: number
  /** Values of a colour swatch in theme modes other than the default one. */
  modes?: Record<string, unknown>
  roleSlot?: string
  /** Only present with two or more slots; `roleSlot` is the first. */
  roleSlots?: string[]
  unlocked?: boolean
  /** Made on the fly for a literal value in use; never stored. */
  ephemeral?: boolean
}
