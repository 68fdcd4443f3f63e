import type { OutputSlidePayload } from '../../src/layers/renderState.ts'
import type { AudioPlanPayload, AudioWireBlock, AudioWireStats } from '../audioPlans.ts'
import { message, request, subscription } from '../members.ts'

export interface Rect {
  x: number
  y: number
  width: number
  height: number
}
export interface PopoutOptions {
  displayId?: number | string
  fullscreen?: boolean
  allowEditorDisplay?: boolean
  width?: number
  height?: number
}
export interface PopoutAnswer {
  ok: true
  alreadyOpen: boolean
  /** The display asked for was not found. */
  fallback?: boolean
  refusedEditorDisplay?: boolean
}
export interface OutputDisplayInfo {
  id: number | string
  label: string
  bounds: Rect
  workArea: Rect
  size: { width: number; height: number }
  primary: boolean
  internal: boolean
  hasEditorWindow: boolean
}
export interface SenderOptions {
  width?: number
  height?: number
  fps?: number
  renderKey?: string
}
export interface NdiOptions extends SenderOptions {
  sourceName?: string
  alpha?: boolean
}
export interface DecklinkOptions {
  devicePersistentId?: string
  displayMode?: string
  keying?: 'external' | 'none'
  premultiply?: boolean
  sharedTexture?: boolean
  renderKey?: string
  diagnostic?: boolean
}
export interface EncoderOptions extends SenderOptions {
  container?: 'mp4' | 'mov'
  videoCodec?: 'h264' | 'hevc' | 'prores'
  proresProfile?: '422' | '422hq' | '4444'
  videoBitrateKbps?: number
  keyframeSeconds?: number
  audioBitrateKbps?: number
}
export interface StartedAnswer {
  ok: true
  alreadyOpen: boolean
}
export interface RecordingAnswer extends StartedAnswer {
  startedAtMs: number
  /** Another than the one asked for when that was taken. */
  filePath: string
}
/** One connector of a card. */
export interface DecklinkDevice {
  index: number
  name: string
  persistentId: string
  supportsPlayback: boolean
  supportsExternalKeying: boolean
  /** "inactive": the card's profile doesn't use it. */
  duplex: string
  modes: { mode: string }[]
}
export interface SinkOpenResult {
  ok: boolean
  alreadyOpen?: boolean
  reason: string
  message: string
  streamName: string
}
export interface VirtualcamStatus {
  available: boolean
  state: string
  deviceAvailable: boolean
  feeding: boolean
  sinkOpen: boolean
  sinkStreamName: string
  /** Negative when the camera never took one. */
  lastFrameAgeMs: number
  enqueueAvgMicros: number
  enqueueMaxMicros: number
  message: string
  errorCode: number
  unsupportedLocation: boolean
  missingEntitlement: boolean
  blockedReason: string
  framesEnqueued: number
  framesDropped: number
}
type CaptureFigure = 'capPaintsPerSec' | 'capLongGapsPerSec' | 'capGapMaxMs' | 'capHandlerP95Ms' | 'capHandlerMaxMs'
type CardCount = 'overwritten' | 'buffered' | 'repeated' | 'late' | 'scheduleFailures' | 'completedPerSec'
type CardSound = 'audioBuffered' | 'audioUnderruns' | 'audioShed'
type CardTiming = 'mainLagP95Ms' | 'mainLagMaxMs' | 'tickJsPerSec' | 'tickSentPerSec'
/** Twice a second from every output that feeds a device or an encoder. */
export interface OutputStats extends Partial<Record<CaptureFigure | CardCount | CardSound | CardTiming, number>> {
  destinationId: string
  /** Frames of the last second; `sourceFps` without the repeats. */
  fps: number
  sourceFps?: number
  framesSent: number
  droppedFrames: number
  captureWidth: number
  captureHeight: number
  bitrateKbps?: number
  sinkOpen?: boolean
  sinkReason?: string
}
export interface OutputRecoveryEvent {
  destinationId: string
  phase: 'lost' | 'recovered' | 'failed'
  /** Empty with "recovered". */
  reason: string
}
export interface OutputDisplayState {
  destinationId: string
  displayName: string
  covering: boolean
  disconnected?: boolean
  refusedEditorDisplay?: boolean
}
export interface OutputTraceReport {
  destinationId?: string
  trace: unknown
  [field: string]: unknown
}

export const outputsArea = {
  orvanePopout: {
    open: request<(destinationId: string, opts?: PopoutOptions) => PopoutAnswer>(
      'orvane:openPopout',
      'destinationId',
      'opts',
    ),
    listDisplays: request<() => OutputDisplayInfo[]>('orvane:listDisplays'),
    /** By their ids. They outlive the editor's page. */
    listRunning: request<() => string[]>('orvane:listRunning'),
    close: request<(destinationId: string) => { ok: true }>('orvane:closePopout', 'destinationId'),
    postSlide: request<(destinationId: string, payload: OutputSlidePayload) => { ok: true }>(
      'orvane:postSlide',
      'destinationId',
      'payload',
    ),
    requestCurrentPayload: request<(outputKey: string) => OutputSlidePayload | null>(
      'orvane:requestCurrentPayload',
      'outputKey',
    ),
    startNdi: request<(destinationId: string, opts: NdiOptions) => StartedAnswer>(
      'orvane:startNdi',
      'destinationId',
      'opts',
    ),
    stopNdi: request<(destinationId: string) => { ok: true }>('orvane:stopNdi', 'destinationId'),
    startDecklink: request<(destinationId: string, opts: DecklinkOptions) => StartedAnswer>(
      'orvane:startDecklink',
      'destinationId',
      'opts',
    ),
    stopDecklink: request<(destinationId: string) => { ok: true }>('orvane:stopDecklink', 'destinationId'),
    listDecklinkDevices: request<() => DecklinkDevice[]>('orvane:listDecklink'),
    decklinkTimeline: request<(destinationId: string) => Record<string, unknown> | null>(
      'orvane:decklinkTimeline',
      'destinationId',
    ),
    requestCommit: message<() => void>('orvane:requestCommit'),
    reportTickDiagnostics: message<(report: Record<string, unknown>) => void>('orvane:tickDiag'),
    startVirtualcam: request<(destinationId: string, opts: SenderOptions) => StartedAnswer>(
      'orvane:startVirtualcam',
      'destinationId',
      'opts',
    ),
    stopVirtualcam: request<(destinationId: string) => { ok: true }>('orvane:stopVirtualcam', 'destinationId'),
    reconnectVirtualcam: request<(destinationId: string) => SinkOpenResult>(
      'orvane:reconnectVirtualcam',
      'destinationId',
    ),
    startRecord: request<(destinationId: string, opts: EncoderOptions & { filePath: string }) => RecordingAnswer>(
      'orvane:startRecord',
      'destinationId',
      'opts',
    ),
    stopRecord: request<(destinationId: string) => { ok: true }>('orvane:stopRecord', 'destinationId'),
    listEncoders: request<() => string[]>('orvane:listEncoders'),
    startRtmp: request<
      (
        destinationId: string,
        opts: EncoderOptions & { url: string; streamKeyRef: string },
      ) => StartedAnswer & { startedAtMs: number }
    >('orvane:startRtmp', 'destinationId', 'opts'),
    stopRtmp: request<(destinationId: string) => { ok: true }>('orvane:stopRtmp', 'destinationId'),
    onEncoderStopped: subscription<(info: { destinationId: string; reason: string }) => void>('orvane:encoderStopped'),
    openCameraExtensionSettings: request<() => { ok: boolean; message?: string }>('orvane:openCameraExtensionSettings'),
    virtualcamStatus: request<() => VirtualcamStatus>('orvane:virtualcamStatus'),
    activateVirtualcam: request<() => { ok: true }>('orvane:activateVirtualcam'),
    deactivateVirtualcam: request<() => { ok: true }>('orvane:deactivateVirtualcam'),
    onSlidePayload: subscription<(payload: OutputSlidePayload) => void>('orvane:slidePayload'),
    postAudioPlans: request<(payload: AudioPlanPayload) => { ok: true }>('orvane:postAudioPlans'),
    requestAudioPlans: request<() => AudioPlanPayload>('orvane:requestAudioPlans'),
    sendAudioBlock: message<(block: AudioWireBlock) => void>('orvane:audioBlock'),
    reportAudioUnavailable: message<(destinationId: string, reason: string | null) => void>(
      'orvane:audioUnavailable',
      'destinationId',
      'reason',
    ),
    onAudioWireStats: subscription<(stats: Record<string, AudioWireStats>) => void>('orvane:audioWireStats'),
    onAudioPlans: subscription<(plans: AudioPlanPayload) => void>('orvane:audioPlans'),
    onMosaicSlidePayload:
      subscription<(msg: { slotKey: string; payload: OutputSlidePayload }) => void>('orvane:mosaicSlidePayload'),
    onCardTick: subscription<() => void>('orvane:cardTick'),
    onPopoutClosed: subscription<(info: { destinationId: string }) => void>('orvane:popoutClosed'),
    onOutputRecovery: subscription<(info: OutputRecoveryEvent) => void>('orvane:outputRecovery'),
    onOutputDisplayState: subscription<(info: OutputDisplayState) => void>('orvane:outputDisplayState'),
    onOutputStats: subscription<(payload: OutputStats) => void>('orvane:outputStats'),
    reportTrace: message<(report: OutputTraceReport) => void>('orvane:outputTrace'),
    onOutputTrace: subscription<(report: OutputTraceReport) => void>('orvane:outputTrace'),
  },
  streamKeys: {
    set: request<(ref: string, key: string) => { ok: boolean; message?: string }>('streamKey:set', 'ref', 'key'),
    has: request<(ref: string) => boolean>('streamKey:has', 'ref'),
    clear: request<(ref: string) => { ok: true }>('streamKey:clear', 'ref'),
  },
}
