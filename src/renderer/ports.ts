import type { VideoInputConfig } from '../fills/liveInput.ts'
import type { Container, Filter } from 'pixi.js'
import type { Fill, VideoFill } from '../fills/fill.ts'
import { resolveValueRef, type ResolverContext, type ResolveScope } from '../fills/resolveValue.ts'
import type { Size } from '../layers/mask.ts'
import { liveValues } from '../services/liveValues.ts'
import type { FrameClock } from './clocks.ts'
import { logHealthEvent } from './healthLog.ts'

/**
 * What the engine wants from areas that it must not import: playback, live inputs, live values, motion, effects.
 * The owner of an area sets its port once per window. Until then the stand-in answers honestly that there is nothing.
 */
export interface VideoPort {
  getVideo(fillId: string, source: string, options: VideoFill): Promise<HTMLVideoElement>
  peekVideo(fillId: string): HTMLVideoElement | null
  setPlaybackMode(fillId: string, mode: string): void
  setVolume(fillId: string, volume: number, muted: boolean): void
  setPlaybackRate(fillId: string, rate: number): void
  setBounds(fillId: string, bounds: { startTime?: number; endTime?: number }): void
  seek(fillId: string, seconds: number): void
  play(fillId: string): void
  pause(fillId: string): void
  /** Back to where their clips begin, but for those that are there within a tolerance. */
  seekVideosToStart(fillIds: readonly string[], options?: { unlessWithinSec?: number }): void
  registerStreamVideo(fillId: string, element: HTMLVideoElement): void
  isFillPlaying(fillId: string): boolean
  /** Some picture of this page shows its clip. */
  isOnGlass(fillId: string): boolean
  /** The fills that an owner keeps loaded, and those that it shows; each replaces the owner's previous set. */
  setPinnedFills(owner: symbol, fillIds: ReadonlySet<string>): void
  setOnGlassFills(owner: symbol, fillIds: ReadonlySet<string>): void
  resolveResidentFillId(fill: Pick<Fill, 'id' | 'video'>): string | null
  reassignFill(from: string, to: string): boolean
  onFrameUpdate(listener: (key: string) => void): () => void
}
/** A `name` is what a fill says, be it a swatch or a variable; a `key` is the source behind it. */
export interface LiveInputPort {
  retain(name: string, owner: symbol): void
  release(name: string, owner: symbol): void
  follow(name: string, key: string | null): void
  peekElement(key: string): HTMLVideoElement | null
  getConfig(key: string): Pick<VideoInputConfig, 'chromaKey' | 'effects' | 'transform'> | null
  onChange(listener: (key: string) => void): () => void
  /** Rises whenever an input comes, goes or is set up anew. */
  revision(): number
}
export interface ValuePort {
  /** The value behind a swatch, variable, binding or library reference; null when nothing resolves. */
  resolve(reference: unknown, context: ResolverContext, scope: unknown): unknown
  /** Rises whenever a value that layers may show has changed. */
  revision(): number
}
export interface LayerMotionPose {
  dx: number
  dy: number
  scale: number
  rotationDeg: number
  opacity: number
}
export interface MotionPort {
  /** Answers where the layer is now. By its marks one that is drawn anew is known, and goes on with its motion. */
  register(
    node: Container,
    motion: unknown,
    write: (pose: LayerMotionPose) => boolean | void,
    clock: 'slide' | 'background',
    bounds: Size | undefined,
    marks: readonly string[],
  ): LayerMotionPose
  unregister(node: Container): void
  evaluate(motion: unknown, elapsedMs: number, bounds?: Size): LayerMotionPose
}
export interface EffectOptions {
  resolveColor: (ref: unknown, literal: string) => string
  /** Seconds at which moving effects stand still. */
  stillT?: number
  /** What they follow otherwise. */
  clock?: FrameClock
  /** The box that the row lies over, in the coordinates of the node that carries the filters. */
  area?: { x: number; y: number; width: number; height: number }
}
export type LayerStyleName = 'colorOverlay' | 'gradientOverlay' | 'glow' | 'innerShadow' | 'bevel' | 'inkBleed'
export interface EffectPort {
  /**
   * The filters of one effect row, with its blend mode and opacity over what it changes; empty when it yields none.
   */
  filters(fill: Fill, options: EffectOptions): Filter[]
  /** One colour adjustment by its name and numbers; null for one that is unknown. */
  adjustment(name: string, parameters: Record<string, unknown>): Filter | null
  /** A filter that draws around or into a layer's outline; colours are resolved. Null for one that is unknown. */
  layerStyle(name: LayerStyleName, parameters: Record<string, unknown>): Filter | null
  /** Fades a video's picture in and out at the ends of what is played of it. */
  attachVideoFade(node: Container, element: HTMLVideoElement, video: VideoFill, surface: 'program' | 'editor'): void
}
export interface SlideRef {
  fileId: string
  slideId: string
  formatId?: string
}
/** Pictures of other slides, and media of the project that owns the slide. */
export interface SlidePicturePort {
  storedPreview(ref: SlideRef): Promise<string | null>
  /** Rises whenever that slide's stored preview is written anew. */
  previewRevision(ref: SlideRef): number
  ensurePreview(ref: SlideRef): Promise<void>
  /** Turns a media reference into an address; null when the project has no such media. */
  resolveMediaRef(reference: unknown, projectPath: string | null): Promise<string | null>
  /** A smaller rendition of a stored picture, for editing; null when there is none. */
  proxyUrl(address: string): Promise<string | null>
}
/** Exports give way to what the room is watching, but not for ever. */
export interface LiveOutputPort {
  whenIdle(): Promise<{ waitedMs: number; gaveUp: boolean }>
}
export interface HealthPort {
  record(event: string, fields: Record<string, string | number | boolean | null>): void
}

const still: LayerMotionPose = Object.freeze({ dx: 0, dy: 0, scale: 1, rotationDeg: 0, opacity: 1 })

export const rendererPorts: {
  video: VideoPort
  liveInputs: LiveInputPort
  values: ValuePort
  motion: MotionPort
  effects: EffectPort
  slidePictures: SlidePicturePort
  liveOutput: LiveOutputPort
  health: HealthPort
} = {
  video: {
    getVideo: () => Promise.reject(new Error('Video does not play in this window.')),
    peekVideo: () => null,
    setPlaybackMode: () => {},
    setVolume: () => {},
    setPlaybackRate: () => {},
    setBounds: () => {},
    seek: () => {},
    play: () => {},
    pause: () => {},
    seekVideosToStart: () => {},
    registerStreamVideo: () => {},
    isFillPlaying: () => false,
    isOnGlass: () => false,
    setPinnedFills: () => {},
    setOnGlassFills: () => {},
    resolveResidentFillId: () => null,
    reassignFill: () => false,
    onFrameUpdate: () => () => {},
  },
  liveInputs: {
    retain: () => {},
    release: () => {},
    follow: () => {},
    onChange: () => () => {},
    peekElement: () => null,
    getConfig: () => null,
    revision: () => 0,
  },
  values: {
    resolve: (reference, context, scope) =>
      resolveValueRef(reference, context, (scope as ResolveScope | undefined) ?? liveValues.scope()),
    revision: liveValues.revision,
  },
  motion: { register: () => still, unregister: () => {}, evaluate: () => still },
  effects: {
    filters: () => [],
    adjustment: () => null,
    layerStyle: () => null,
    attachVideoFade: () => {},
  },
  slidePictures: {
    storedPreview: async () => null,
    previewRevision: () => 0,
    ensurePreview: async () => {},
    resolveMediaRef: async () => null,
    proxyUrl: async () => null,
  },
  liveOutput: { whenIdle: async () => ({ waitedMs: 0, gaveUp: false }) },
  health: { record: logHealthEvent },
}
