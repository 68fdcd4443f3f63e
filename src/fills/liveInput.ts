import type { Fill, VideoFill } from './fill.ts'

interface NamedInput {
  id: string
  name: string
  /** Wherever the input is shown. */
  effects?: Fill[]
  chromaKey?: Record<string, unknown>
  transform?: { mirrorH?: boolean; mirrorV?: boolean }
}
/** Ids of devices and windows change, so their names are kept to find them again. */
type InputSource =
  | { kind: 'webcam'; opts: { deviceId: string; label?: string } }
  | { kind: 'display'; opts: { sourceId: string; sourceName?: string } }
  | { kind: 'ndi'; opts: { sourceName: string } }
  | { kind: 'guest'; opts: { slotAddress: string } }
  | { kind: 'renderer'; opts: { rendererId: string } }
export type VideoInputConfig = NamedInput & InputSource
export type NewVideoInput = Omit<NamedInput, 'id'> & { id?: string } & InputSource
export type LiveInputDescriptor = NonNullable<VideoFill['liveInput']>
export type LiveInputStatus = 'connecting' | 'live' | 'offline' | 'permission-denied'

function sourceOf(input: InputSource): string {
  switch (input.kind) {
    case 'webcam':
      return input.opts.deviceId
    case 'display':
      return input.opts.sourceId
    case 'ndi':
      return input.opts.sourceName
    case 'guest':
      return input.opts.slotAddress
    case 'renderer':
      return input.opts.rendererId
  }
}
/** What a fill keeps of an input. */
export const liveInputDescriptor = (input: InputSource): LiveInputDescriptor => ({
  protocol: input.kind,
  source: sourceOf(input),
})
/** Names one source in every window and in the host. */
export const liveInputKeyOf = (input: InputSource): string => `${input.kind}:${sourceOf(input)}`

export function parseLiveInputKey(key: string): { protocol: string; source: string } {
  const colon = key.indexOf(':')
  return colon > 0
    ? { protocol: key.slice(0, colon), source: key.slice(colon + 1) }
    : { protocol: 'webcam', source: '' }
}
export function keyOfDescriptor(value: unknown): string | null {
  const { protocol, source } = (value ?? {}) as Partial<LiveInputDescriptor>
  return typeof protocol === 'string' && typeof source === 'string' ? `${protocol}:${source}` : null
}
/** `resolve` answers the value behind a swatch, variable or binding. */
export function liveInputKeyOfFill({ video }: Fill, resolve: (reference: unknown) => unknown): string | null {
  if (video?.liveInput) return keyOfDescriptor(video.liveInput)
  return video?.source?.kind === 'live-input' ? keyOfDescriptor(resolve(video.source.ref)) : null
}
