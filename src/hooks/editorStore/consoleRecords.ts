import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import type { CanvasIntent } from '../../model/canvasFormats.ts'
import type { HeskFile } from '../../model/records.ts'

export type LocalDestinationKind = 'popout' | 'native-display' | 'ndi' | 'decklink' | 'virtualcam' | 'rtmp' | 'record'
/** Served by the audience service, and only while a session is live. */
export type AudienceDestinationKind = 'broadcast' | 'ov-device'
export type DestinationKind = LocalDestinationKind | AudienceDestinationKind
export type DestinationStatus = 'not-armed' | 'arming' | 'armed' | 'disarming' | 'error'

/** Stored only where the operator set them. */
export interface ContentFlags {
  showBackgrounds: boolean
  showOverlays: boolean
  showAnimations: boolean
}
/** What a presentation, or an action of one of its slides, shows: by the intent of a screen, or for "all". */
export type LayerTargets = Record<string, Partial<ContentFlags>>
export interface OutputDestination {
  id: string
  kind: DestinationKind
  label: string
  /** Only an armed one receives anything. */
  status: DestinationStatus
  errorMessage?: string
  /** What its kind needs, and content flags. */
  opts: Partial<ContentFlags> & Record<string, unknown>
  /** Absent: it shows nothing of the console. */
  renderSourceId?: string
  /** The operator had it on: the next start turns it on again. */
  armedIntent?: boolean
  encoderStartedAtMs?: number
  recordingFilePath?: string
  recovering?: boolean
  displayCoverage?: { covering: boolean; displayName?: string }
  comingSoon?: boolean
}
/** One picture that the console makes. */
export interface RenderSource {
  id: string
  label: string
  formatId?: string
  intent?: CanvasIntent | null
  layoutMode?: 'fixed' | 'fluid'
  themeId?: string
  themeConflict?: boolean
  pinConflict?: boolean
}
export interface ConsoleBus {
  id: string
  name: string
  renderSourceIds: string[]
  preview: { slideId: string | null }
  program: { slideId: string | null }
  /** "follow" shows what the primary bus takes. */
  mode: 'follow' | 'own'
  transition?: { type: string; durationMs: number }
}
export interface ConsoleViewPreferences {
  showButtonRow?: boolean
  /** Slides as their words alone. */
  textView?: boolean
  outputsView?: 'diagram' | 'list'
  audiencePanelHeight?: number
  videoSkipPresets?: number[]
  videoSkipLastUsed?: number
}
export interface PresentingWorkspace {
  renderSources: RenderSource[]
  buses: ConsoleBus[]
  destinations: OutputDestination[]
  /** Its picture is the console's program; it can't be removed. */
  programRenderSourceId: string
  diagramPositions: Record<string, { x: number; y: number }>
  activePlaylistRef: { fileId: string } | null
  layerVisibilityByFormat: Record<string, Partial<ContentFlags>>
  backgroundMotionByFormat: Record<string, string>
  ui: ConsoleViewPreferences
}

/** A place in the order of play. Arrangements repeat slides: only a position names a place. */
export interface PlayOrderEntry {
  id: string
  name: string
  designRole?: string
  groupId?: string
  projectId?: string
  fileId?: string
  tier?: unknown
  thumbnailUrl?: string
}
/** What a playlist says about the look of one of its presentations. */
export interface PlaylistThemes {
  playlistItemThemeId?: string | null
  playlistThemeId?: string | null
}
export interface LiveSlide {
  slideId: string
  entry: PlayOrderEntry
  /** Kept when the console loads another presentation. */
  file: HeskFile
  formatId: string
  projectPath: string | null
  order: PlayOrderEntry[]
  stepIndex: number
  /** As they were when it went on air: the playlist may have moved on since. */
  themes: PlaylistThemes
  buildStep: number | null
  /** Host milliseconds: when it was pressed, and when a timeline wanted it shown. */
  pressedAt: number
  cueAt?: number
}
export type CarriedBackground = {
  layer: Layer
  canvasSize?: Size
  projectPath?: string | null
  /** The presentation whose slide brought it. */
  fileId?: string
  /** Host milliseconds: when it came up. */
  since?: number
} | null
export interface ConsoleFormat {
  id: string
  name: string
  width?: number
  height?: number
}
export type VariantSource = 'authored' | 'reformat' | 'theme' | 'program-default' | 'primary'
export interface RenderTemplateInfo {
  templateSlideId: string
  templateName: string
  themeId: string | null
  /** The theme had no template for this kind of screen. */
  intentFallback?: { wantedIntent: string; templateRole?: string | null }
}
export interface OverlayLeave {
  startAtHostMs: number
  clearAtHostMs: number
  leaveMs: number
  offHint?: StoredMotion
}
export interface BusSceneMeta {
  slideName: string
  presentationName: string
  thumbnailUrl?: string
}
export interface StoredMotion {
  type: string
  direction?: string
  durationMs?: number
  params?: Record<string, unknown>
}
/** Whether one of the things that show the live picture is in order. */
export interface ScreenHealthRow {
  id: string
  kind: 'preview' | 'popout' | 'ndi' | 'decklink' | 'osr' | 'phones' | 'tv' | 'site'
  label: string
  /** Nothing arrives, though it should. */
  stalled: boolean
  /** What a screen still shows in an older form. */
  stale: { theme?: boolean; page?: boolean }
  armed: boolean
  /** Of receivers. */
  count?: number
  lastFrameAt?: number
  coverage?: OutputDestination['displayCoverage']
  audio?: true
  detail?: string
}
