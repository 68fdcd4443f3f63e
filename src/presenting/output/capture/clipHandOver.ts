import { clipsOf } from '../shownClips.ts'

interface ClipTime {
  fillId: string
  time: number
  isPaused: boolean
}
/** Without clips: the question. */
interface Note {
  at: number
  clips?: ClipTime[]
}
const timing = {
  /** On a busy machine the other window answers late, and a clip that didn't wait for it would begin anew on air. */
  answerWithinMs: 10_000,
  askAgainMs: 1000,
  loadWithinMs: 5000,
  seekWithinMs: 3000,
  tries: 3,
  closeEnoughSec: 0.04,
}

const within = (ms: number, target: EventTarget, name: string) =>
  new Promise<Event | null>((resolve) => {
    const signal = AbortSignal.timeout(ms)
    target.addEventListener(name, resolve, { once: true, signal })
    signal.addEventListener('abort', () => resolve(null))
  })

/** A seek takes its time, in which the other one plays on: each try aims further ahead by what the last one fell short. */
export async function seekAlong(
  element: HTMLVideoElement,
  { time, isPaused }: Omit<ClipTime, 'fillId'>,
  at: number,
  nearSec = 0,
): Promise<void> {
  if (isPaused) element.pause()
  const { duration } = element
  const wanted = () => time + (isPaused ? 0 : ((Date.now() - at) / 1000) * element.defaultPlaybackRate)
  if (Math.abs(wanted() - element.currentTime) < nearSec) return
  let leadSec = 0
  for (let tries = 0; tries < timing.tries; tries++) {
    const target = wanted() + leadSec
    element.currentTime = element.loop && duration > 0 ? target % duration : target
    await within(timing.seekWithinMs, element, 'seeked')
    const behind = wanted() - target
    if (Math.abs(behind) < timing.closeEnoughSec) return
    leadSec += behind
  }
}

/** Once it is loaded, which it may not be yet with the first picture. */
async function ownClip(surface: string, wanted: string): Promise<HTMLVideoElement | undefined> {
  const until = performance.now() + timing.loadWithinMs
  for (;;) {
    const own = clipsOf(surface).find(({ fillId }) => fillId === wanted)?.element
    if (own || performance.now() > until) return own
    await new Promise((resolve) => setTimeout(resolve, 50))
  }
}

/** When another window takes an output over, its clips go on where they were. */
export function createClipHandOver(surface: string) {
  const name = `clip-hand-over ${surface}`
  const channel = new BroadcastChannel(name)
  // Held by every window that paints this output: after a crash there is no other to wait for.
  let leave = () => {}
  const staying = new Promise<void>((resolve) => (leave = resolve))
  const hasJoined = new Promise<void>((resolve) => {
    const stay = () => {
      resolve()
      return staying
    }
    navigator.locks.request(name, { mode: 'shared' }, stay).catch(() => resolve())
  })
  const isAlone = async () => {
    await hasJoined
    const { held = [] } = await navigator.locks.query()
    return held.filter((lock) => lock.name === name).length < 2
  }
  const answer = ({ data }: MessageEvent<Note>) => {
    const clips = clipsOf(surface).map(({ fillId, element }) => ({
      fillId,
      time: element.currentTime,
      isPaused: element.paused,
    }))
    if (!data.clips) channel.postMessage({ at: Date.now(), clips } satisfies Note)
  }
  channel.addEventListener('message', answer)
  async function ask(): Promise<Note | null> {
    const until = performance.now() + timing.answerWithinMs
    while (performance.now() < until && !(await isAlone())) {
      channel.postMessage({ at: Date.now() } satisfies Note)
      const told = (await within(timing.askAgainMs, channel, 'message')) as MessageEvent<Note> | null
      if (told?.data.clips) return told.data
    }
    return null
  }
  return {
    async catchUp(): Promise<void> {
      const { at = 0, clips = [] } = (await ask()) ?? {}
      await Promise.all(
        clips.map(async (clip) => {
          const element = await ownClip(surface, clip.fillId)
          if (element) await seekAlong(element, clip, at)
        }),
      )
    },
    end(): void {
      leave()
      channel.close()
    },
  }
}
