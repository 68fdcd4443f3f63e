import { fontFaceKey } from './fontFaceKey.ts'

export interface LentFace {
  family: string
  weight: number | string
  style: string
  bytes: Uint8Array
}
const channelName = 'hesk-project-fonts'
const request = 'wanted'

const lent = new Map<string, LentFace>()
let channel: BroadcastChannel | null = null

/** Output windows open no project: they get its own fonts from the window that did. */
export function lendFace(face: LentFace): void {
  lent.set(fontFaceKey(face), face)
  if (!channel) {
    channel = new BroadcastChannel(channelName)
    channel.onmessage = ({ data }) => {
      if (data === request) for (const one of lent.values()) channel!.postMessage(one)
    }
  }
  channel.postMessage(face)
}

/** All that were lent so far, and each that comes later. */
export function borrowFaces(take: (face: LentFace) => void): () => void {
  const own = new BroadcastChannel(channelName)
  const known = new Set<string>()
  own.onmessage = ({ data }: MessageEvent<LentFace | typeof request>) => {
    if (data === request) return
    // Sent again for every window that opens: taking it again would redraw the texts that are on air.
    const key = `${fontFaceKey(data)}|${data.bytes.length}`
    if (known.has(key)) return
    known.add(key)
    take(data)
  }
  own.postMessage(request)
  return () => own.close()
}
