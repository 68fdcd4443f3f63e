import { setTimeout as wait } from 'node:timers/promises'
import { internalApi } from '../../bridge/contract.ts'
import { gameInputKey } from '../../bridge/gameSource.ts'
import { broadcastToAllWindows, sendIfAlive } from '../ipc/router.ts'
import { createFrameDistributor, type Picture } from '../orvane/frameDistributor.ts'
import { watchPhotos } from '../orvane/windowFrames.ts'
import type { Shell, Win } from '../shell/shell.ts'

export const GAME_CAPTURE_FPS = 30
const GAME_STALL_MS = 1000
/** A capture that was asked for while the page was still loading may never deliver. */
const RESTART_MS = 5000

/** The paints of one game's window, captured only while somebody shows them. */
export function createGameFrameHub(shell: Shell, gameWindow: Win, source: string) {
  const inputKey = gameInputKey(source)
  const frames = createFrameDistributor(internalApi.gameFrame, inputKey)
  let stopCapture: (() => void) | null = null
  let stallTimer: NodeJS.Timeout | undefined
  let restart: NodeJS.Timeout | undefined
  let state = ''

  function setState(next: string): void {
    if (state !== (state = next)) broadcastToAllWindows(shell, internalApi.gameState, { inputKey, source, state })
  }
  function take(photo: Picture): void {
    frames.distribute(photo)
    setState('live')
    clearTimeout(restart)
    expectFrame()
    if (!frames.size()) stop()
  }
  /** A game at rest paints nothing either, but its page answers. */
  async function judgeSilence(): Promise<void> {
    const silent = stallTimer
    const answers = gameWindow.run('true').catch(() => false)
    const isAwake = await Promise.race([answers, wait(GAME_STALL_MS, false, { ref: false })])
    if (stallTimer !== silent) return
    if (isAwake) expectFrame()
    else setState('stalled')
  }
  function expectFrame(): void {
    clearTimeout(stallTimer)
    stallTimer = setTimeout(() => void judgeSilence(), GAME_STALL_MS).unref()
  }
  function capture(): void {
    stopCapture?.()
    stopCapture = watchPhotos(gameWindow, take)
    restart = setTimeout(capture, RESTART_MS).unref()
    expectFrame()
  }
  function stop(): void {
    clearTimeout(restart)
    clearTimeout(stallTimer)
    stallTimer = undefined
    stopCapture?.()
    stopCapture = null
    frames.forget()
  }
  return {
    inputKey,
    ack: (win: Win, seq: number): void => frames.ack(win, seq),
    subscribe(win: Win): void {
      frames.add(win, true)
      if (state) sendIfAlive(win, internalApi.gameState, { inputKey, source, state })
      if (!stopCapture) capture()
    },
    stats: () => ({ source, state, subscribers: frames.size(), ...frames.stats() }),
    resetStats: frames.resetStats,
    unsubscribe(win: Win): void {
      if (frames.remove(win) && !frames.size()) stop()
    },
    close(): void {
      stop()
      setState('closed')
    },
  }
}
