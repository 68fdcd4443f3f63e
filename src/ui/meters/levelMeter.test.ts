import { expect, it } from 'vitest'
import { meterConstants, silentMeter, stepLevelMeter } from './levelMeter.ts'

const { peakHoldMs, clipDbfs, clipLatchMs, decayDbPerMs, maxStepMs } = meterConstants

it('holds the peak while the level falls, and ends in silence', () => {
  const meter = stepLevelMeter(silentMeter(), -6, 0, 0)
  let now = 0
  const runUntil = (end: number) => {
    while (now < end) stepLevelMeter(meter, NaN, 20, (now += 20))
  }
  runUntil(peakHoldMs)
  expect(meter.peakDb).toBe(-6)
  expect(meter.levelDb).toBeCloseTo(-6 - decayDbPerMs * peakHoldMs)
  runUntil(peakHoldMs + 200)
  expect(meter.peakDb).toBeLessThan(-6)
  expect(meter.peakDb).toBeGreaterThan(meter.levelDb)
  runUntil(10_000)
  expect(meter.levelDb).toBe(-Infinity)
})

it('falls one step after a stall, and keeps the lamp lit from the last clip on', () => {
  const meter = stepLevelMeter(silentMeter(), clipDbfs, 0, 0)
  stepLevelMeter(meter, clipDbfs, 500, 500)
  stepLevelMeter(meter, -Infinity, 60_000, 60_500)
  expect(meter.levelDb).toBeCloseTo(clipDbfs - decayDbPerMs * maxStepMs)
  expect(meter.clipUntil).toBe(500 + clipLatchMs)
})
