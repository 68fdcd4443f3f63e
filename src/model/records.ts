import type { Layer } from '../layers/layer.ts'
import type { Size } from '../layers/mask.ts'
import type { SwatchRef } from '../fills/swatchRef.ts'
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
export interface TextBuildSpec {
  type: string
  durationMs?: number
  params?: Record<string, unknown>
  [field: string]: unknown
}
/** A face that a slide was laid out with. */
export interface FontPin {
  family: string
  weight: number
  style: string
  binaryHash?: string
  /** The face was missing, and another was measured in its place. */
  substituted?: boolean
}
/** How a variant was laid out from words. */
export interface ProjectionStamp {
  origin: 'projected' | 'detached'
  contentHash?: string
  projectorVersion?: number
  hash?: string
  /** Of the texts that were put on the variant. */
  wordsHash?: string
  themeId?: string
  themeVersion?: string
  fonts?: FontPin[]
  degraded?: string[]
  projectedAt?: string
  [field: string]: unknown
}
/** The blocks that a slide shows; the offsets count in the first and in the last of them. */
export interface ContentSlice {
  from: string
  to: string
  fromOffset?: number
  toOffset?: number
}
/** A place in a block's text, with enough of its surroundings to find it again after an edit. */
export interface RangeAnchor {
  start: number
  end: number
  anchorWord?: string
  offsetWithinWord?: number
  endWord?: string
  endOffsetWithinWord?: number
  before?: string
  after?: string
}
export interface AnchoredRange {
  blockId: string
  anchor: RangeAnchor
}
export interface ContentMark extends AnchoredRange {
  id: string
  type: 'hidden' | 'note' | 'emphasis' | 'chord' | (string & {})
  value?: string
  /** A chord's nudge in pixels. */
  offsetX?: number
}
export interface ContentFlow {
  /** Blocks that come first. */
  order?: string[]
  excluded?: string[]
  hidden?: AnchoredRange[]
  slideBreaks?: AnchoredRange[]
  /** Of a song; 0 for a whole section on each slide. Without it, as many as fit. */
  linesPerSlide?: number
  /** The source's copy of the slide's text flows. */
  boxes?: TextFlow[]
  [field: string]: unknown
}
/** Where a projected slide's words come from; slides of one stream flow together, and each holds all of it. */
export interface ContentSource {
  v?: number
  streamId?: string
  slice?: ContentSlice
  /** Names the schema that says which fields the source has and which slots they fill. */
  role?: string
  fields?: Record<string, unknown>
  blocks?: ContentBlock[]
  marks?: ContentMark[]
  flow?: ContentFlow
  lang?: string
  origin?: string
  [field: string]: unknown
}
export interface ContentBlock {
  id: string
  kind: string
  text: string
  /** The section of a song. */
  group?: string
  ordinal?: number
  /** The field that the block mirrors. */
  fieldKey?: string
  slot?: string
  [field: string]: unknown
}
/** Which layers of a role take the words, in order. One entry for each role. */
export interface TextFlow {
  role: string
  members: string[]
  excluded?: string[]
  overflow?: unknown
  /** Milliseconds. */
  touchedAt?: number
  [field: string]: unknown
}

/** Changes made by hand to boxes that a theme laid out, applied again after every layout with that theme. */
export interface StyleOverrides {
  v: number
  byTheme: Record<string, StyleOverrideBucket>
}
export interface StyleOverrideBucket {
  touchedAt: number
  /** By variant key, or by "*" for every variant of the slide. */
  byVariant: Record<string, StyleOverrideEntry[]>
}
export interface StyleOverrideEntry {
  slot: string
  /** By style path. */
  set: Record<string, unknown>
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
  textBuild?: TextBuildSpec
  /** Milliseconds. */
  autoAdvance?: number
  /** Only when the user named the snapshot: else it follows from the id. */
  snapshotName?: string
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
  textFlows?: TextFlow[]
  previewOnly?: boolean
  themeRef?: { themeId: string; [field: string]: unknown }
  stageTemplateRef?: unknown
  stageOnly?: boolean
  templateForGame?: string
  contentSource?: ContentSource
  styleOverrides?: StyleOverrides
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
  /** Section labels in the order of play. */
  sections?: string[]
  /** Steps of a sequence that were replaced or skipped. */
  notes?: string[]
  timeline?: PresentationTimeline
  [field: string]: unknown
}
export type SongSource = { kind: 'chordpro' | 'manual' } | { kind: 'pco'; songId: string; arrangementId: string }
/** What makes a presentation a song. */
export interface SongBlock {
  key: string
  capo?: number
  ccliNumber?: string
  author?: string
  copyright?: string
  tempo?: number
  timeSignature?: string
  source?: SongSource
  /** It was made from a plan that had no words for it. */
  needsLyrics?: boolean
  pcoSequence?: string[]
}
export interface TimelineCue {
  id: string
  atMs: number
  slideId: string
  buildStep?: number
  /** It cuts to the next clip of the same slide, without entering the slide again. */
  continues?: boolean
}
export interface ClearCue {
  id: string
  atMs: number
  kind: 'all' | 'slide' | 'background' | 'overlays' | 'audio'
}
export interface PresentationTimeline {
  cues: TimelineCue[]
  endMs: number
  loop?: boolean
  /** "recorded" or "edited". */
  source?: string
  /** Of the order of slides that it was made for. */
  orderKey?: string
  recordedAt?: string
  clearCues?: ClearCue[]
}
/** The timing of a playlist's item for one service, and what it was made for. */
export interface TimingOverride {
  timeline: PresentationTimeline
  fileId?: string
  arrangement?: string | null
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
  song?: SongBlock
}

export interface RichTextNode {
  type: string
  content?: RichTextNode[]
  text?: string
  marks?: { type: string; attrs?: Record<string, unknown> }[]
  attrs?: Record<string, unknown>
}
/** In CSS pixels, 96 to the inch. */
export interface PageMetadata {
  width: number
  height: number
  margins: Record<'top' | 'right' | 'bottom' | 'left', number>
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
  driveFileId?: string | null
  driveMimeType?: string | null
  driveLastSynced?: string | null
  driveModifiedTime?: string | null
  pageMetadata?: PageMetadata
  creationThemeId?: string
  primaryLanguage?: string
  /** By language. */
  languageVariants?: Record<string, DocumentTranslation>
}

/** An open document as the editor holds it; times in milliseconds. */
export interface EditorDocument {
  id: string
  name: string
  /** The document's format, such as "generic". */
  type: string
  content: RichTextNode
  createdAt: number
  updatedAt: number
  songMetadata?: unknown
  chordProContent?: string
  driveFileId?: string | null
  driveMimeType?: string | null
  driveLastSynced?: number | null
  driveModifiedTime?: string | null
  pageMetadata?: PageMetadata
  /** Set on documents that live elsewhere; they are never written here. */
  linkId?: string
  linkUnavailable?: boolean
  creationThemeId?: string
  primaryLanguage?: string
  /** By language. */
  languageVariants?: Record<string, DocumentTranslation>
  openedFrom?: unknown
}

/** The editor's working form of a variant: its address, times in milliseconds and transient marks beside the content. */
export interface StoreVariant extends Omit<HeskSlideVariant, 'transition' | 'autoAdvance' | 'snapshotName'> {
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
  /** Stored fields that this version does not know; they go back into the file as they came. */
  unknownFields?: Record<string, unknown>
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
  /** As in `StoreVariant`. */
  unknownFields?: Record<string, unknown>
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
  /** Made for a document's slides, and not yet kept as a presentation of its own. */
  autoCreated?: boolean
  presentationSettings?: PresentationSettings
  arrangements?: Arrangement[]
  song?: SongBlock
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

/** A document's words in another language. */
export interface DocumentTranslation {
  content: RichTextNode
  chordProContent?: string
}
