/** Levels are in dBFS, times in milliseconds. */
export interface LevelMeterState {
  levelDb: number
  peakDb: number
  peakAt: number
  clipUntil: number
}

export const meterConstants = {
  floorDb: -60,
  decayDbPerMs: 0.024,
  /** After a stall the level must not jump to the floor. */
  maxStepMs: 100,
  peakHoldMs: 1500,
  clipDbfs: -0.1,
  clipLatchMs: 2000,
  readoutMs: 150,
  scaleTicksDb: [0, -12, -24, -36, -48],
}

export const silentMeter = (): LevelMeterState => ({ levelDb: -Infinity, peakDb: -Infinity, peakAt: 0, clipUntil: 0 })

export const meterFraction = (db: number): number => Math.min(1, Math.max(0, 1 - db / meterConstants.floorDb))
export const dbText = (db: number, digits = 1): string =>
  meterFraction(db) ? db.toFixed(digits).replace('-', '−') : '−∞'

/** Changes the state in place: it runs for every channel in every frame. */
export function stepLevelMeter(state: LevelMeterState, peak: number, elapsedMs: number, now: number): LevelMeterState {
  const { decayDbPerMs, maxStepMs, peakHoldMs, clipDbfs, clipLatchMs } = meterConstants
  const decay = decayDbPerMs * Math.min(maxStepMs, Math.max(0, elapsedMs))
  const db = Number.isFinite(peak) ? peak : -Infinity
  const level = Math.max(db, state.levelDb - decay)
  state.levelDb = meterFraction(level) ? level : -Infinity
  if (db >= state.peakDb) {
    state.peakDb = db
    state.peakAt = now
  } else if (now - state.peakAt > peakHoldMs) state.peakDb = Math.max(state.levelDb, state.peakDb - decay)
  if (db >= clipDbfs) state.clipUntil = now + clipLatchMs
  return state
}
