import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import type { CanvasFormat } from '../../model/canvasFormats.ts'
import type { LanguageOption, StoreFile, StoreSlide } from '../../model/records.ts'
import { DEFAULT_LANGUAGE_OPTIONS } from '../../model/slides.ts'

/** Fields that several slices read or write. Everything else belongs to one slice and is declared there. */
export interface CoreFields {
  /** The working copy of the active variant's layers. Only `write.ts`, the projection and `loadVariantLayers` set it. */
  layers: Layer[]
  /** Rises with every change of `layers`; whoever draws them watches this. */
  renderVersion: number
  isDirty: boolean
  selectedLayerIds: string[]
  /** The slides of every open file. */
  slides: StoreSlide[]
  activeSlideId: string | null
  activeLanguageCode: string
  activeFormatId: string
  activeSnapshotId_v2: string
  slidesEnabled: boolean
  baseCanvasSize: Size | null
  backgroundColor: string
  backgroundEnabled: boolean
  backgroundUrl: string | null
  availableFormats: CanvasFormat[]
  availableLanguages: LanguageOption[]
  files: StoreFile[]
  activeFileId: string | null
  currentProjectId: string | null
  currentProjectName: string | null
  /** The folder of the open project; identity comes from its manifest, never from this. */
  currentProjectPath: string | null
}

export const initialCoreFields = (): CoreFields => ({
  layers: [],
  renderVersion: 0,
  isDirty: false,
  selectedLayerIds: [],
  slides: [],
  activeSlideId: null,
  activeLanguageCode: 'en',
  activeFormatId: 'widescreen',
  activeSnapshotId_v2: 'main',
  slidesEnabled: false,
  baseCanvasSize: null,
  backgroundColor: '#000000',
  backgroundEnabled: true,
  backgroundUrl: null,
  availableFormats: [],
  availableLanguages: [...DEFAULT_LANGUAGE_OPTIONS],
  files: [],
  activeFileId: null,
  currentProjectId: null,
  currentProjectName: null,
  currentProjectPath: null,
})
