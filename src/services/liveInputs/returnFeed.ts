import type { ReturnFeedSource } from '../../../bridge/guestSlots.ts'

type VideoSender = Pick<RTCRtpSender, 'replaceTrack'>
interface ReturnFeedOptions {
  provider: { getTrack(source: ReturnFeedSource): Promise<MediaStreamTrack | null> }
  initialSource?: ReturnFeedSource
  onError?: (error: unknown) => void
}

/** Switches what a guest sees. Of several switches only the last one lands, however long a camera takes. */
export function createReturnFeedSender({ provider, initialSource = 'program', onError }: ReturnFeedOptions) {
  let source = initialSource
  let sender: VideoSender | null = null
  let isStopped = false
  let switches = 0

  async function apply(): Promise<void> {
    const target = sender
    if (isStopped || !target) return
    const own = ++switches
    const track = await provider.getTrack(source).catch((error: unknown) => {
      onError?.(error)
      return null
    })
    if (isStopped || sender !== target || own !== switches) return
    await target.replaceTrack(track).catch((error: unknown) => onError?.(error))
  }

  return {
    get source(): ReturnFeedSource {
      return source
    },
    bindSender(next: VideoSender | null): void {
      if (isStopped) return
      sender = next
      void apply()
    },
    setSource(next: ReturnFeedSource): void {
      if (isStopped || next === source) return
      source = next
      void apply()
    },
    refresh: (): void => void apply(),
    stop(): void {
      isStopped = true
      sender = null
    },
  }
}
