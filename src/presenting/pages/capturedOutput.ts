import type { OutputSlidePayload } from '../../layers/renderState.ts'
import { BandCapture, findPaintRoad } from '../output/capture/bandCapture.ts'
import { createClipHandOver } from '../output/capture/clipHandOver.ts'
import { coverState } from '../output/capture/coverState.ts'
import { followPayloads } from '../output/outputPayloads.ts'
import { startOutputPicture } from './outputPicture.ts'

export type PayloadSource = Parameters<typeof followPayloads>[0]

const settling = { stepMs: 50, longestMs: 4000 }
const hd = { width: 1920, height: 1080 }

async function untilAtRest(isMoving: () => boolean): Promise<void> {
  for (let waitedMs = 0; waitedMs < settling.longestMs && isMoving(); waitedMs += settling.stepMs)
    await new Promise((resolve) => setTimeout(resolve, settling.stepMs))
}

/**
 * One output whose canvas goes to the host. Where it is on air already, as after a crash or when this window takes it
 * over, nothing is sent until the picture stands as it did before. Answers the end of it.
 */
export function startCapturedOutput(
  element: HTMLElement,
  surface: string,
  band: number,
  source?: PayloadSource,
): () => void {
  const address = new URLSearchParams(location.hash.split('?')[1])
  const road = findPaintRoad()
  const handOver = createClipHandOver(surface)
  let phase: 'asking' | 'drawing' | 'settling' | 'sending' = 'asking'
  let newest: OutputSlidePayload | null = null

  const reader = road && new BandCapture(road, band, () => picture.refresh())
  const picture = startOutputPicture({
    element,
    surface,
    fps: Number(address.get('fps')) || 60,
    onShown: () => void (phase === 'drawing' && settle()),
    ...(reader && {
      capture: {
        size: road,
        mayPaint: () => phase === 'sending' && reader.mayPaint(),
        countsFrames: address.has('diag'),
      },
      onPainted: (canvas) => void reader.read(canvas),
    }),
  })
  function send(): void {
    phase = 'sending'
    picture.refresh()
  }
  async function settle(): Promise<void> {
    phase = 'settling'
    await untilAtRest(picture.isMoving)
    await handOver.catchUp().finally(send)
  }
  async function show(payload: OutputSlidePayload): Promise<void> {
    newest = payload
    if (phase === 'asking') phase = 'drawing'
    const state = payload.renderState ?? (await coverState(payload, road ?? hd).catch(() => undefined))
    if (newest !== payload) return
    // A still that can't be read leaves the picture as it is.
    if (state !== undefined) picture.show(state)
    if (!state) send()
  }
  const requestCurrentPayload: PayloadSource['requestCurrentPayload'] = async (key) => {
    const payload = await source!.requestCurrentPayload(key)
    if (!payload && !newest) send()
    return payload
  }
  const stop =
    source &&
    followPayloads({ ...source, requestCurrentPayload }, surface, (payload) => void show(payload), picture.prewarm)
  return () => {
    stop?.()
    handOver.end()
    reader?.end()
    picture.stop()
  }
}
