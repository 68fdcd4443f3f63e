import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import type { SwatchRef } from '../../../fills/swatchRef.ts'
import type { CanvasFormat } from './canvasFormats.ts'
import type { VariantKey } from './variantKeys.ts'

export type FileKind = 'design' | 'presentation' | 'document' | 'print' | 'video' | 'surface' | 'clip' | 'playlist'

export interface ProjectFileEntry {
  /** Below `files/`, may hold folders. */
  filename: string
  type: FileKind
  order: number
  id?: string
  /** Set on files that the user added to a downloaded pack. */
  origin?: 'user'
}
export interface ProjectFormatSetting {
  id: string
  label: string
  width: number
  height: number
  isDefault?: boolean
  [field: string]: unknown
}
export interface ProjectSettings {
  defaultDesignSize: Size
  defaultLanguage: string
  availableLanguages: { code: string; label: string; isDefault?: boolean }[]
  availableFormats: ProjectFormatSetting[]
  autoSave: { enabled: boolean; intervalMs: number }
  [field: string]: unknown
}
/** `project.hesk`. It is always written whole, so fields that a writer does not know survive. */
export interface ProjectManifest {
  type: 'project'
  heskVersion: number
  id: string
  name: string
  pack?: true
  role?: 'library' | 'playlists' | 'theme' | 'download' | (string & {})
  files: ProjectFileEntry[]
  createdAt: string
  updatedAt: string
  slug: string
  version: number
  schemaVersion: string | number
  settings: ProjectSettings
  fonts: unknown[]
  [field: string]: unknown
}

export interface StoredTransition {
  type: string
  duration: number
  direction?: string
  easing?: string
  params?: Record<string, unknown>
}
export interface StoredTextBuild {
  type: string
  durationMs?: number
  params?: Record<string, unknown>
  [field: string]: unknown
}
/** How a variant was laid out from words. */
export interface ProjectionStamp {
  origin: 'projected' | 'detached'
  contentHash?: string
  projectorVersion?: number
  themeId?: string
  themeVersion?: unknown
  fonts?: unknown
  degraded?: unknown
  [field: string]: unknown
}
/** Where a projected slide's words come from; slides of one stream flow together. */
export interface ContentSource {
  streamId: string
  slice: { from: unknown; to: unknown }
  [field: string]: unknown
}

export interface HeskSlideVariant {
  canvasSize: Size
  backgroundColor?: string
  layers: Layer[]
  backgroundColorRef?: SwatchRef
  backgroundUrl?: string
  backgroundEnabledOverride?: boolean
  projection?: ProjectionStamp
  reformatRulesVersion?: number
  transition?: StoredTransition
  textBuild?: StoredTextBuild
  /** Milliseconds. */
  autoAdvance?: number
}

/** The optional fields that a slide keeps through every conversion. */
export interface SlideFields {
  slideType?: string
  designRole?: string
  groupId?: string
  backgroundCue?: unknown
  notes?: string
  tier?: unknown
  overlayFormats?: unknown
  displayDurationMs?: number
  autoAdvance?: unknown
  sourceHighlightText?: string
  sourceAnchor?: unknown
  textFlows?: unknown[]
  previewOnly?: boolean
  themeRef?: { themeId: string; [field: string]: unknown }
  stageTemplateRef?: unknown
  stageOnly?: boolean
  templateForGame?: string
  contentSource?: ContentSource
  styleOverrides?: { v: number; byTheme: Record<string, unknown> }
  actions?: unknown[]
  quickCreateQuestion?: unknown
  game?: unknown
  credits?: unknown[]
  triggers?: unknown[]
  variables?: unknown
  source?: string
}

export interface HeskSlide extends SlideFields {
  id: string
  name: string
  order: number
  primaryLanguage: string
  primaryFormatId: string
  variants: Record<VariantKey, HeskSlideVariant>
}

export interface PresentationSettings {
  mode?: 'normal' | 'loop' | 'trivia'
  autoAdvance?: { enabled: boolean; intervalMs: number }
  loopAtEnd?: boolean
  [field: string]: unknown
}
export interface Arrangement {
  id: string
  name: string
  slideIds: string[]
  sections?: unknown
  notes?: string
  [field: string]: unknown
}
export interface PresentationTimeline {
  cues: { id: string; atMs: number; slideId: string; buildStep?: number; continues?: boolean }[]
  endMs: number
  loop: boolean
  source?: string
  recordedAt?: unknown
  clearCues?: unknown[]
}

/** `files/<name>.hesk` of every kind that bears slides. */
export interface HeskFile {
  heskVersion: 1
  id: string
  name: string
  type: FileKind
  createdAt: string
  updatedAt: string
  languages: string[]
  formats: string[]
  defaultSize: Size
  slides: HeskSlide[]
  availableFormats?: CanvasFormat[]
  presentationSettings?: PresentationSettings
  arrangements?: Arrangement[]
  groupOverrides?: unknown[]
  themeId?: string
  derivedFrom?: { provider: string; externalId: string }
  script?: unknown
  page?: { sections: unknown; route: unknown; assembledHeight: unknown; assembledKey: unknown }
  timeline?: PresentationTimeline
  song?: unknown
}

export interface RichTextNode {
  type: string
  content?: RichTextNode[]
  text?: string
  marks?: { type: string; attrs?: Record<string, unknown> }[]
  attrs?: Record<string, unknown>
}
export interface DocumentFile {
  heskVersion: 1
  id: string
  name: string
  type: 'document'
  createdAt: string
  updatedAt: string
  documentFormat: string
  languages: string[]
  content: RichTextNode
  songMetadata?: unknown
  chordProContent?: string
  linkedPresentations?: unknown[]
  driveFileId?: string
  driveMimeType?: string
  driveLastSynced?: string
  driveModifiedTime?: string
}

/** The editor's working form of a variant: its address, times in milliseconds and transient marks beside the content. */
export interface StoreVariant extends Omit<HeskSlideVariant, 'transition' | 'autoAdvance'> {
  languageCode: string
  formatId: string
  snapshotId: string
  snapshotName: string
  createdAt: number
  updatedAt?: number
  transition?: {
    type: string
    durationMs: number
    direction?: string
    easing?: string
    params?: Record<string, unknown>
  }
  autoAdvance?: { enabled: boolean; afterMs: number }
  /** A rendered picture as a data URL; stale while `thumbnailDirty`. */
  thumbnail?: string
  thumbnailDirty?: boolean
  backgroundMedia?: unknown
  projectionStale?: unknown
}

/** The editor's working form of a slide; `layers` caches its primary variant. */
export interface StoreSlide extends SlideFields {
  id: string
  name: string
  order: number
  fileId?: string
  fileType?: FileKind
  createdAt: number
  updatedAt?: number
  primaryLanguage: string
  primaryFormatId: string
  layers: Layer[]
  variants: Record<VariantKey, StoreVariant>
}

/** A project file as the editor's `files` list holds it. */
export interface StoreFile {
  id: string
  name: string
  /** Below `files/`. */
  filename: string
  fileType: FileKind
  createdAt: number
  updatedAt: number
  defaultSize: Size
  /** Exists only in the editor. */
  isDraft?: boolean
  presentationSettings?: PresentationSettings
  arrangements?: Arrangement[]
  song?: unknown
  timeline?: PresentationTimeline
  derivedFrom?: HeskFile['derivedFrom']
  script?: unknown
  themeId?: string
  page?: HeskFile['page']
  formats?: string[]
}

export interface LanguageOption {
  code: string
  name: string
  nativeName: string
}
