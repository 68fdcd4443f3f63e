import type { AudioSinkPlan } from '../../bridge/audioPlans.ts'

/** A level is applied once, here, after the sound of all windows was summed. */
export function wireSinkGain(plan: Pick<AudioSinkPlan, 'gain'> | undefined): number {
  return plan && Number.isFinite(plan.gain) ? Math.min(1, Math.max(0, plan.gain)) : 1
}

/** At full level the samples themselves, else a copy. */
export const applyWireGain = (samples: Float32Array, gain: number): Float32Array =>
  gain === 1 ? samples : samples.map((sample) => (gain ? sample * gain : 0))

/** −1 dBFS. */
export const WIRE_CEILING = 10 ** (-1 / 20)
const RELEASE_PER_BLOCK = 0.05

function peakOf(samples: Float32Array): number {
  let peak = 0
  for (const sample of samples) peak = Math.max(peak, Math.abs(sample))
  return peak
}

/** Keeps a sum of several sounds from clipping, in place, and answers its peak. One sound alone passes as it is. */
export function limitBlock(
  samples: Float32Array,
  noSamples: number,
  state: { gain: number },
  isEngaged: boolean,
): number {
  const peak = peakOf(samples)
  const start = isEngaged ? state.gain : 1
  const target = isEngaged && peak > WIRE_CEILING ? WIRE_CEILING / peak : 1
  const isAttack = target < start
  state.gain = isAttack ? target : Math.min(1, start + RELEASE_PER_BLOCK)
  if (state.gain === 1 && start === 1) return peak
  const from = isAttack ? target : start
  for (let at = 0; at < samples.length; at++)
    samples[at]! *= from + ((state.gain - from) * (at % noSamples)) / noSamples
  return peakOf(samples)
}
