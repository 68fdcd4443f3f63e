const SILENT = 0.0001

interface ToneOptions {
  /** Seconds from now. */
  at?: number
  /** The pitch that it glides to. */
  to?: number
  into?: AudioNode
}
interface BurstOptions extends ToneOptions {
  q?: number
  /** It begins somewhere in the noise, so that no two sound alike. */
  isRandom?: boolean
}

function makeNoise(context: BaseAudioContext, isDark: boolean): AudioBuffer {
  const buffer = context.createBuffer(1, 2 * context.sampleRate, context.sampleRate)
  const white = () => 2 * Math.random() - 1
  let slow = 0
  const dark = () => 3 * (slow = (slow + 0.04 * white()) / 1.04) + 0.25 * white()
  buffer.copyToChannel(Float32Array.from({ length: buffer.length }, isDark ? dark : white), 0)
  return buffer
}

/** The two sounds of which all cues are made. `attack`: seconds until a tone is at its peak. */
export function createSynth(output: AudioNode, attack: number, hasDarkNoise = false) {
  const { context } = output
  const noise = makeNoise(context, hasDarkNoise)
  function shape(
    source: AudioScheduledSourceNode,
    pitch: AudioParam,
    seconds: number,
    peak: number,
    rise: number,
    how: ToneOptions,
  ) {
    const start = context.currentTime + (how.at ?? 0)
    const level = new GainNode(context, { gain: 0 })
    level.gain.setValueAtTime(rise ? SILENT : peak, start)
    if (rise) level.gain.exponentialRampToValueAtTime(peak, start + rise)
    level.gain.exponentialRampToValueAtTime(SILENT, start + seconds)
    if (how.to) pitch.setValueAtTime(pitch.value, start).exponentialRampToValueAtTime(how.to, start + seconds)
    level.connect(how.into ?? output)
    source.addEventListener('ended', () => level.disconnect())
    return { level, start, end: start + seconds + 0.02 }
  }
  function tone(frequency: number, seconds: number, type: OscillatorType, peak: number, how: ToneOptions = {}): void {
    const source = new OscillatorNode(context, { type, frequency })
    const { level, start, end } = shape(source, source.frequency, seconds, peak, attack, how)
    source.connect(level)
    source.start(start)
    source.stop(end)
  }
  function burst(
    seconds: number,
    peak: number,
    type: BiquadFilterType,
    frequency: number,
    how: BurstOptions = {},
  ): void {
    const source = new AudioBufferSourceNode(context, { buffer: noise, loop: true })
    const filter = new BiquadFilterNode(context, { type, frequency, Q: how.q ?? 1 })
    const { level, start, end } = shape(source, filter.frequency, seconds, peak, 0, how)
    source.connect(filter).connect(level)
    source.start(start, how.isRandom ? Math.random() / 2 : 0)
    source.stop(end)
  }
  /** One after the other. `last`: the length of the last one. */
  function notes(
    pitches: number[],
    seconds: number,
    peak: number,
    step: number,
    more: { at?: number; last?: number; type?: OscillatorType } = {},
  ) {
    const { at = 0, last = seconds, type = 'triangle' } = more
    pitches.forEach((pitch, n) =>
      tone(pitch, n === pitches.length - 1 ? last : seconds, type, peak, { at: at + n * step }),
    )
  }
  return { context, output, noise, tone, burst, notes }
}
export type Synth = ReturnType<typeof createSynth>
