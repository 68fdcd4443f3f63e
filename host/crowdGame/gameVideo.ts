import { readFile } from 'node:fs/promises'
import type { GameVideo } from '../../bridge/areas/liveInputs.ts'
import { writeFileWhole } from '../files/moveAndCopy.ts'

export interface Raster {
  width: number
  height: number
}
export const GAME_VIDEO_LONG_EDGE = { '1080p': 1920, '720p': 1280 }
export const GAME_VIDEO_WINDOW_MS = 10_000
const GAME_RASTER_MIN_LONG_EDGE = 960
const GAME_RASTER_MAX_LONG_EDGE = 1280
const GAME_VIDEO_DEFAULT: GameVideo = { mode: '1080p', lowered: false }
const GAME_VIDEO_MIN_FRAMES = 150
const GAME_VIDEO_GAP_BUDGET = 0.05

/** Then games play in their own window alone. */
export const gameCaptureDisabled = (env: NodeJS.ProcessEnv): boolean => env.HESK_DISABLE_GAME_CAPTURE === '1'
export const gameDirectCaptureAvailable = (platform: string, env: NodeJS.ProcessEnv): boolean =>
  platform === 'darwin' && env.HESK_DISABLE_GAME_DIRECT_CAPTURE !== '1'

/** Always 16:9 or 9:16. */
export function normalizeGameRaster(raw: Partial<Raster> | undefined, limit = GAME_RASTER_MAX_LONG_EDGE): Raster {
  const usable = (side = 0, otherwise = 0) => (Number.isFinite(side) && side > 0 ? side : otherwise)
  const [width, height] = [usable(raw?.width, 1920), usable(raw?.height, 1080)]
  const long = Math.round(Math.min(limit, Math.max(GAME_RASTER_MIN_LONG_EDGE, width, height)))
  const short = Math.round((long * 9) / 16)
  return width >= height ? { width: long, height: short } : { width: short, height: long }
}

/** In the units of a display that shows so many pixels for each of them. */
export function gameWindowContentSize({ width, height }: Raster, scale: number): Raster {
  const inUnits = (side: number) => Math.max(1, Math.round(side / (scale > 0 ? scale : 1)))
  return { width: inUnits(width), height: inUnits(height) }
}

export function createGameVideoStore(path: string) {
  let known: Promise<GameVideo> | undefined
  const read = async (): Promise<GameVideo> => {
    const stored = await readFile(path, 'utf8')
      .then((text) => JSON.parse(text) as Partial<GameVideo> | null)
      .catch(() => null)
    return stored?.mode === '720p' ? { mode: '720p', lowered: stored.lowered === true } : GAME_VIDEO_DEFAULT
  }
  return {
    get: (): Promise<GameVideo> => (known ??= read()),
    async set(state: GameVideo): Promise<void> {
      known = Promise.resolve(state)
      await writeFileWhole(
        path,
        Buffer.from(JSON.stringify({ ...state, at: new Date().toISOString() }, null, 2)),
      ).catch((error: unknown) => console.warn('[crowdGame] could not save the game video mode:', error))
    },
  }
}

/** Takes what a window reports. Answers its sums once too many of its recent frames came late. */
export function createGameVideoGovernor(now = Date.now) {
  const reports = new Map<number, { at: number; frames: number; gaps: number }[]>()
  const whole = (count: number) => (Number.isFinite(count) ? Math.max(0, Math.floor(count)) : 0)
  const sums = (windowId: number) => {
    const recent = reports.get(windowId) ?? []
    const sum = (field: 'frames' | 'gaps') => recent.reduce((total, report) => total + report[field], 0)
    return { frames: sum('frames'), gaps: sum('gaps') }
  }
  const judge = (windowId: number, presented: number, late: number) => {
    const recent = (reports.get(windowId) ?? []).filter(({ at }) => now() - at <= GAME_VIDEO_WINDOW_MS)
    recent.push({ at: now(), frames: whole(presented), gaps: Math.min(whole(late), whole(presented)) })
    reports.set(windowId, recent)
    const { frames, gaps } = sums(windowId)
    return frames >= GAME_VIDEO_MIN_FRAMES && gaps > GAME_VIDEO_GAP_BUDGET * frames ? { frames, gaps } : null
  }
  /** What each window has reported lately. */
  const health = () => Object.fromEntries(Array.from(reports.keys(), (windowId) => [windowId, sums(windowId)]))
  return Object.assign(judge, { health })
}
