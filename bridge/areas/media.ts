import type { ClipEdit } from '../../src/fills/videoBakeEdit.ts'
import type { RelayPlace } from '../collabRooms.ts'
import { message, request, subscription } from '../members.ts'

/** What ffprobe reports of a clip; sizes are those after rotation. */
export type ProPresenterDiscovery = { host: string; port: number } | { skippedReason: string } | null

export interface VideoProbe {
  width: number
  height: number
  /** Seconds. */
  duration: number
  /** Bytes. */
  size: number
  codec: string
  pixFmt: string
  fps: number
  hasAudio: boolean
  audioCodec: string | null
  /** The index stands at the end, so playback can't start before the whole file is there. */
  moovAtEnd: boolean
}
export interface RenditionOptions {
  inputPath: string
  outputPath: string
  width: number
  height: number
  fps: number
  /** Of the source; without it nobody is told how far the job is. */
  totalDurationSec?: number
  hasAudio?: boolean
}
export interface TranscodeOptions extends RenditionOptions {
  /** "8M", "2500k", or kilobits as a bare number. */
  maxBitrate?: string
  codec?: 'h264' | 'hevc'
}
export interface TvBakeOptions extends RenditionOptions {
  edit?: ClipEdit
}
/** A small silent WebM of a part of a clip; times in seconds. */
export interface PreviewClipOptions {
  inputPath: string
  outputPath: string
  offset?: number
  duration?: number
  crf?: number
  bitrate?: string
  fps?: number
}
interface ClipCut {
  startSec?: number
  endSec?: number
  rate?: number
  flipX?: boolean
  flipY?: boolean
}
/** A step of a film that is made from parts; the job's id ties its steps together. */
interface FilmStep {
  jobId: string
  outputPath: string
  width: number
  height: number
  fps: number
}
export interface QuickExportClipOptions extends FilmStep, ClipCut {
  inputPath: string
  hasAudio: boolean
  /** How a clip of another shape lies in its box; whole when absent. */
  fit?: 'cover' | 'contain' | 'fill'
  /** Which part of it stays, from 0 (left, top) to 1; the middle when absent. */
  align?: { x: number; y: number }
  /** In shares of the frame, which it covers; the frame itself when absent. */
  box?: { x: number; y: number; width: number; height: number }
  /** When it is shown for longer than it runs: its last frame holds. */
  lengthSec?: number
  /** 0 to 1. */
  volume?: number
  /** From black, and to it at the clip's end. */
  fadeInSec?: number
  fadeOutSec?: number
}
export interface QuickExportStillOptions extends FilmStep {
  framePath: string
  durationSec: number
}
/** How one part of a film becomes the next; `name` is ffmpeg's own. */
export type CutResolution = { kind: 'cut' } | { kind: 'xfade'; name: string; durationSec: number }
export interface QuickExportFoldOptions extends FilmStep {
  segmentPaths: string[]
  segmentDurationsSec: number[]
  /** One between each pair of neighbours. */
  cuts: CutResolution[]
}
export interface RgbaMask {
  maskData: Uint8Array
  width: number
  height: number
}
export interface ModelProgress {
  modelId: string
  downloadedBytes: number
  totalBytes: number
}
/** From 0 to 1 across the picture; label 1 is on the object, 0 off it. */
export interface PromptPoint {
  x: number
  y: number
  label: number
}
export interface SmartSelectRequest {
  image: Uint8Array
  stroke: Uint8Array
  width: number
  height: number
  radius: number
}
export interface ExpandRequest {
  imagePng: Uint8Array
  canvas: { width: number; height: number }
  placement: { x: number; y: number; width: number; height: number }
  prompt?: string
}
export type ImageEditAnswer =
  | { ok: true; imagePng: Uint8Array; width: number; height: number; ms: number }
  | { ok: false; code: string; message: string }
export interface LocalServerStatus {
  running: boolean
  port: number | null
  /** The per-launch token, shown to the user for the server's clients. */
  token: string
}
export type ControlCommand =
  | { kind: 'take'; busId: string; sceneRef?: unknown }
  | { kind: 'preview'; busId: string; sceneRef: unknown }
  | { kind: 'arm' | 'disarm'; destinationId: string }

export const mediaArea = {
  ffmpeg: {
    probe: request<(inputPath: string) => VideoProbe>('ffmpeg:probe'),
    transcode: request<(options: TranscodeOptions) => void>('ffmpeg:transcode'),
    thumbnail: request<(inputPath: string, outputPath: string, offset?: number) => void>('ffmpeg:thumbnail'),
    still: request<(inputPath: string, outputPath: string, offset?: number) => void>('ffmpeg:still'),
    waveform:
      request<(inputPath: string, outputPath: string, width: number, height: number, color: string) => void>(
        'ffmpeg:waveform',
      ),
    filmstrip:
      request<
        (
          inputPath: string,
          outputPath: string,
          durationSec: number,
          frameCount: number,
          frameWidth: number,
          frameHeight: number,
        ) => void
      >('ffmpeg:filmstrip'),
    preview: request<(options: PreviewClipOptions) => void>('ffmpeg:preview'),
    encodeFrames:
      request<
        (options: {
          frameDir: string
          framePattern: string
          outputPath: string
          fps: number
          width: number
          height: number
        }) => void
      >('ffmpeg:encodeFrames'),
    onTranscodeProgress: subscription<(percent: number) => void>('ffmpeg:transcode:progress'),
    transcodeRendition: request<(options: RenditionOptions) => void>('ffmpeg:transcodeRendition'),
    onTranscodeRenditionProgress: subscription<(percent: number) => void>('ffmpeg:transcodeRendition:progress'),
    remuxFaststart: request<(options: { inputPath: string; outputPath: string }) => void>('ffmpeg:remuxFaststart'),
    transcodePhoneRendition: request<(options: RenditionOptions) => void>('ffmpeg:transcodePhoneRendition'),
    onTranscodePhoneRenditionProgress: subscription<(percent: number, outputPath: string) => void>(
      'ffmpeg:transcodePhoneRendition:progress',
    ),
    transcodeTvBake: request<(options: TvBakeOptions) => void>('ffmpeg:transcodeTvBake'),
    onTranscodeTvBakeProgress: subscription<(percent: number, outputPath: string) => void>(
      'ffmpeg:transcodeTvBake:progress',
    ),
    quickExportBakeClip: request<(options: QuickExportClipOptions) => void>('ffmpeg:quickExportBakeClip'),
    quickExportBakeStill: request<(options: QuickExportStillOptions) => void>('ffmpeg:quickExportBakeStill'),
    quickExportFold: request<(options: QuickExportFoldOptions) => void>('ffmpeg:quickExportFold'),
    quickExportCancel: request<(jobId: string) => void>('ffmpeg:quickExportCancel'),
    onQuickExportProgress: subscription<(jobId: string, percent: number) => void>('ffmpeg:quickExport:progress'),
  },
  ai: {
    isModelCached: request<(modelId: string) => boolean>('ai:isModelCached'),
    removeBackground:
      request<(imageData: Uint8Array, width: number, height: number) => RgbaMask>('ai:removeBackground'),
    sam2Encode:
      request<
        (imageData: Uint8Array, width: number, height: number) => { embeddingId: string; width: number; height: number }
      >('ai:sam2Encode'),
    sam2Decode:
      request<(embeddingId: string, points: PromptPoint[], width: number, height: number) => RgbaMask>('ai:sam2Decode'),
    sam2ClearEmbedding: request<(embeddingId: string) => void>('ai:sam2ClearEmbedding'),
    onDownloadProgress: subscription<(progress: ModelProgress) => void>('ai:downloadProgress'),
    separateLayers:
      request<(jobId: string, pngBytes: Uint8Array, options: { numLayers: number }) => { jobId: string }>(
        'ai:separateLayers',
      ),
    separateLayersClaim:
      request<(jobId: string) => { images: Uint8Array[]; meta: { names: string[] } }>('ai:separateLayers:claim'),
    separateLayersCancel: request<(jobId: string) => void>('ai:separateLayers:cancel'),
    onSeparateLayersProgress:
      subscription<(progress: { jobId: string; phase: string; elapsedMs: number }) => void>(
        'ai:separateLayers:progress',
      ),
    smartSelect:
      request<
        (req: SmartSelectRequest) => { ok: true; alpha: Uint8Array } | { ok: false; code: string; message: string }
      >('ai:smartSelect'),
    /** Why nobody may use the two below now; null when they can be asked. */
    briaRefusal: request<() => string | null>('ai:briaRefusal'),
    briaErase: request<(req: { imagePng: Uint8Array; maskPng: Uint8Array }) => ImageEditAnswer>('ai:briaErase'),
    briaExpand: request<(req: ExpandRequest) => ImageEditAnswer>('ai:briaExpand'),
  },
}

export const showControlArea = {
  collab: {
    start: request<(roomId: string) => RelayPlace>('collab:start'),
    status:
      request<() => { running: boolean; port: number | null; rooms: { roomId: string; clients: number }[] }>(
        'collab:status',
      ),
    stop: request<() => { ok: true }>('collab:stop'),
    openWindow: request<() => { ok: true }>('collab:openWindow'),
  },
  renderApi: {
    start: request<(port?: number) => LocalServerStatus & { renderWindowUp: boolean }>('renderApi:start'),
    stop: request<() => LocalServerStatus & { renderWindowUp: boolean }>('renderApi:stop'),
    status: request<() => LocalServerStatus & { renderWindowUp: boolean }>('renderApi:status'),
    worker: {
      ready: message<() => void>('renderApi:workerReady'),
      onJob: subscription<(job: { id: string; kind: 'fields' | 'render'; payload: unknown }) => void>('renderApi:job'),
      result:
        message<(payload: { id: string; bytes?: Uint8Array; [field: string]: unknown }) => void>(
          'renderApi:workerResult',
        ),
    },
  },
  controlApi: {
    start: request<(port?: number) => LocalServerStatus>('controlApi:start'),
    stop: request<() => LocalServerStatus>('controlApi:stop'),
    status: request<() => LocalServerStatus>('controlApi:status'),
    onCommand: subscription<(command: ControlCommand) => void>('control:command'),
  },
  proPresenter: {
    checkInstalled: request<() => boolean>('pp:checkInstalled'),
    discover: request<() => ProPresenterDiscovery>('pp:discover'),
    pathExists: request<(filePath: string) => boolean>('pp:pathExists'),
    writeFile: request<(filePath: string, data: Uint8Array) => true>('pp:writeFile'),
    readFile: request<(filePath: string) => Uint8Array>('pp:readFile'),
    deleteFile: request<(filePath: string) => true>('pp:deleteFile'),
    detectLibraries: request<() => { path: string; name: string; proCount: number }[]>('pp:detectLibraries'),
  },
  probe: request<(url: string, timeoutMs?: number) => { ok: boolean; status: number }>('net:probe'),
}
