export const videoTiming = {
  /** A file that has shown nothing by then is used as it is. */
  loadTimeoutMs: 10_000,
  /** After the last of them a clip is held as broken. */
  retryDelaysMs: [1000, 4000, 15_000],
  seekWaitMs: 1000,
  /** Less than this off its start is not worth a seek, which costs a decoded frame. */
  parkToleranceSec: 0.02,
  fadeMs: 300,
  /** Whoever has just asked for a clip is still drawing it. */
  graceMs: 3000,
}
/** Clips that nobody shows but that stay loaded: each holds a decoder. */
export const RESIDENT_CLIPS = 4

/** Addresses can hold whole files. */
export const shortSource = (source: string): string => (source.length > 80 ? `…${source.slice(-79)}` : source)
