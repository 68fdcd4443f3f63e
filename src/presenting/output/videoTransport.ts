import { videoManager } from '../../renderer/video/VideoManager.ts'

/** What the operator does with the clip on air; each page that shows it does the same. */
export interface VideoTransport {
  op: 'play' | 'pause' | 'seek'
  fillId: string
  timeSec?: number
}

export function applyVideoTransport(command: unknown): void {
  const { op, fillId, timeSec } = (command ?? {}) as Partial<VideoTransport>
  if (typeof fillId !== 'string') return
  if (op === 'play') videoManager.play(fillId)
  else if (op === 'pause') videoManager.pause(fillId)
  else if (op === 'seek' && typeof timeSec === 'number') videoManager.seek(fillId, timeSec)
}
