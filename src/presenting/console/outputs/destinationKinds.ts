import type {
  DestinationKind,
  LocalDestinationKind,
  OutputDestination,
} from '../../../hooks/editorStore/consoleRecords.ts'
import { generateUuid } from '../../../model/ids.ts'

const hd = { width: 1920, height: 1080 }
type Options = Record<string, unknown>

const localKinds: Record<LocalDestinationKind, { label: string; opts: (id: string) => Options }> = {
  popout: { label: 'Pop-out window', opts: () => ({ width: 1280, height: 720 }) },
  'native-display': { label: 'System display', opts: () => ({}) },
  ndi: { label: 'NDI output', opts: () => ({ sourceName: 'Hesk Editor', sourceNameIsDefault: true, ...hd, fps: 60 }) },
  decklink: {
    label: 'DeckLink',
    opts: () => ({ devicePersistentId: '', deviceLabel: '', displayMode: '1080p5994', keying: 'none' }),
  },
  virtualcam: { label: 'Virtual Camera', opts: () => ({ ...hd, fps: 30 }) },
  rtmp: {
    label: 'RTMP stream',
    opts: (id) => ({
      url: 'rtmp://a.rtmp.youtube.com/live2',
      // The key itself stays with the host.
      streamKeyRef: `stream-key:${id}`,
      ...hd,
      fps: 30,
      videoBitrateKbps: 6000,
      keyframeSeconds: 2,
      audioBitrateKbps: 128,
    }),
  },
  record: {
    label: 'Recording',
    opts: () => ({ ...hd, fps: 30, videoBitrateKbps: 12_000, keyframeSeconds: 2, audioBitrateKbps: 192 }),
  },
}
export const isLocalDestination = (kind: DestinationKind): kind is LocalDestinationKind =>
  Object.hasOwn(localKinds, kind)

export interface DestinationSeed {
  label?: string
  opts?: Options
}

function pairedScreen({ label, opts = {} }: DestinationSeed): { label: string; opts: Options } {
  const { deviceId = '', screenName, churchName } = opts as Record<string, string | undefined>
  return {
    label: label ?? screenName ?? 'Orvane screen',
    opts: { deviceId, screenName: screenName ?? 'Paired screen', ...(churchName !== undefined && { churchName }) },
  }
}

/** A record for a new output, not in the workspace yet; undefined for a kind that this version doesn't know. */
export function createOutputDestination(
  kind: DestinationKind,
  seed: DestinationSeed = {},
): OutputDestination | undefined {
  const id = generateUuid()
  const record = { id, kind, status: 'not-armed' as const }
  if (kind === 'broadcast') return { ...record, label: 'Orvane broadcast', opts: {} }
  if (kind === 'ov-device') return { ...record, ...pairedScreen(seed) }
  if (!isLocalDestination(kind)) return undefined
  const { label, opts } = localKinds[kind]
  // Its device is chosen afterwards, whatever the caller knew.
  if (kind === 'decklink') return { ...record, label, opts: opts(id) }
  return { ...record, label: seed.label ?? label, opts: { ...opts(id), ...seed.opts } }
}

/** The first is "Pop-out window", the next "Pop-out window 2". */
export function freeName(name: string, taken: readonly string[]): string {
  for (let number = 1; ; number++) {
    const wanted = number === 1 ? name : `${name} ${number}`
    if (!taken.includes(wanted)) return wanted
  }
}
