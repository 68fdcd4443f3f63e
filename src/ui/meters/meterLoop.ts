import type { AudioEngine } from '../../services/audio/AudioEngine.ts'
import { dbText, meterConstants, meterFraction, silentMeter, stepLevelMeter } from './levelMeter.ts'
import type { LevelMeterState } from './levelMeter.ts'

/** In silence the meters rest, and only listen this often: a frame of the window would cost more than they do. */
const restingMs = { audible: 250, withoutSound: 1000 }
export const zoneColors = { safe: '#3fb56b', loud: '#e6c23a', hot: '#e5534b' }
export const zoneStarts = { loud: -18, hot: -6 }

/** The elements of one channel that are there now; the loop writes past React. */
export type ChannelElements = Partial<Record<'bar' | 'readout', HTMLElement | null>>

const offsetOf = (db: number) => Math.round((1 - meterFraction(db)) * 1000) / 10

function paintBar(bar: HTMLElement, { levelDb, peakDb, clipUntil }: LevelMeterState, now: number): void {
  const values = {
    '--level': `${offsetOf(levelDb)}%`,
    '--peak': `${offsetOf(peakDb)}%`,
    '--peak-color': zoneColors[peakDb >= zoneStarts.hot ? 'hot' : peakDb >= zoneStarts.loud ? 'loud' : 'safe'],
  }
  for (const [name, value] of Object.entries(values))
    if (bar.style.getPropertyValue(name) !== value) bar.style.setProperty(name, value)
  const isClipped = String(now < clipUntil)
  if (bar.dataset['clipped'] !== isClipped) bar.dataset['clipped'] = isClipped
}

/** `onMutes` gets one entry for each channel of the mix, whenever they or their number change. Answers its end. */
export function startMeterLoop(mix: AudioEngine, elements: ChannelElements[], onMutes: (mutes: boolean[]) => void) {
  const meters: LevelMeterState[] = []
  let [frame, lastAt, readAt, knownMutes] = [0, 0, 0, '']
  let timer: ReturnType<typeof setTimeout> | undefined
  const ask = () => (frame = requestAnimationFrame(step))
  const rest = () =>
    (timer = setTimeout(listen, mix.contextState() === 'running' ? restingMs.audible : restingMs.withoutSound))
  function step(now: number): void {
    const peaks = mix.mixChannelPeaksDbfs()
    const isReadoutDue = now - readAt >= meterConstants.readoutMs
    meters.length = peaks.length
    for (const [channel, peak] of peaks.entries()) {
      const meter = stepLevelMeter((meters[channel] ??= silentMeter()), peak, lastAt && now - lastAt, now)
      const { bar, readout } = elements[channel] ?? {}
      if (bar) paintBar(bar, meter, now)
      const text = readout && (isReadoutDue || !readout.textContent) && dbText(meter.peakDb)
      if (text && readout.textContent !== text) readout.textContent = text
    }
    lastAt = now
    if (isReadoutDue) readAt = now
    const mutes = peaks.map((_, channel) => mix.mixChannelMuted(channel))
    if (mutes.join() !== knownMutes) onMutes(mutes)
    knownMutes = mutes.join()
    if (meters.some(({ peakDb }) => meterFraction(peakDb))) ask()
    else rest()
  }
  function listen(): void {
    const peaks = mix.mixChannelPeaksDbfs()
    const mutes = peaks.map((_, channel) => mix.mixChannelMuted(channel))
    if (peaks.some(meterFraction) || mutes.join() !== knownMutes) ask()
    else rest()
  }
  ask()
  return () => {
    cancelAnimationFrame(frame)
    clearTimeout(timer)
  }
}
