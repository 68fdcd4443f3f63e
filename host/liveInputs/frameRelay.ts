import type { LiveInputFrame, LiveInputState } from '../../bridge/areas/liveInputs.ts'
import type { SubscriptionMember } from '../../bridge/members.ts'
import { sendIfAlive } from '../ipc/router.ts'
import { createFrameDistributor, type FrameDistributor, type Picture } from '../orvane/frameDistributor.ts'
import type { Win } from '../shell/shell.ts'

export interface FrameSink {
  /** Makes the state "live". */
  frame(picture: Picture): void
  state(state: 'no-frames' | 'ended'): void
}
/** Answers the end of it. */
export type StartSource = (source: string, sink: FrameSink) => () => void
interface Channels {
  onFrame: SubscriptionMember<(frame: LiveInputFrame) => void>
  onState: SubscriptionMember<(state: LiveInputState) => void>
}
interface Running {
  frames: FrameDistributor
  told: LiveInputState
  stop?: () => void
}

/** Runs each source of one kind once, for as long as a window shows it. */
export function createFrameRelay(protocol: string, { onFrame, onState }: Channels, start: StartSource) {
  const running = new Map<string, Running>()
  const keyOf = (source: string) => `${protocol}:${source}`

  function end(key: string): void {
    running.get(key)?.stop?.()
    running.delete(key)
  }
  function begin(sourceName: string): Running {
    const inputKey = keyOf(sourceName)
    const frames = createFrameDistributor(onFrame, inputKey)
    const entry: Running = { frames, told: { inputKey, sourceName, state: 'connecting' } }
    const setState = (state: string) => {
      if (running.get(inputKey) !== entry || entry.told.state === state) return
      entry.told = { ...entry.told, state }
      for (const win of frames.targets()) sendIfAlive(win, onState, entry.told)
      if (state === 'ended') end(inputKey)
    }
    running.set(inputKey, entry)
    entry.stop = start(sourceName, {
      state: setState,
      frame(picture) {
        if (running.get(inputKey) !== entry) return
        setState('live')
        frames.distribute(picture)
        if (!frames.size()) end(inputKey)
      },
    })
    return entry
  }
  function leave(win: Win, key: string): void {
    const frames = running.get(key)?.frames
    if (frames?.remove(win) && !frames.size()) end(key)
  }

  return {
    subscribe(win: Win, source: string): void {
      const entry = running.get(keyOf(source)) ?? begin(source)
      entry.frames.add(win, false)
      sendIfAlive(win, onState, entry.told)
    },
    unsubscribe: (win: Win, source: string): void => leave(win, keyOf(source)),
    unsubscribeAll: (win: Win): void => Array.from(running.keys()).forEach((key) => leave(win, key)),
    ack: (win: Win, inputKey: string, seq: number): void => running.get(inputKey)?.frames.ack(win, seq),
    stats: () =>
      Array.from(running.values(), ({ told, frames }) => ({ ...told, windows: frames.size(), ...frames.stats() })),
    close: (): void => Array.from(running.keys()).forEach(end),
  }
}
