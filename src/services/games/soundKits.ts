import type { SoundKitName } from '../../content/games/catalogue.ts'
import { createSynth, type Synth } from './synth.ts'

export interface SoundKit {
  cues: Record<string, (...args: unknown[]) => unknown>
  /** Ends what would go on by itself. */
  stop?: () => void
}
const LONGEST_ROLL_SECONDS = 30
const { random } = Math
/** Arguments come from an outside page. */
const upTo = (most: number, value: unknown) => Math.min(most, Math.max(0, Number(value) || 0))
const share = (value: unknown) => upTo(1, value)

const common = ({ tone, notes }: Synth) => ({
  fanfare: () => notes([523, 659, 784, 1047, 784, 1047], 0.18, 0.11, 0.13, { last: 0.7 }),
  mercy: () => notes([523, 659, 784], 0.25, 0.09, 0.09),
  safe: () => notes([659, 988], 0.22, 0.1, 0.1),
  beep: (final: unknown) => (final ? tone(880, 0.22, 'sine', 0.12) : tone(520, 0.1, 'sine', 0.12)),
  lock: () => tone(160, 0.25, 'square', 0.12, { to: 60 }),
})

function SpinSoundKit({ tone, notes, context }: Synth): SoundKit {
  let tickedAt = -1
  const cues: SoundKit['cues'] = {
    tick(speed) {
      if (context.currentTime - tickedAt < 0.038) return
      tickedAt = context.currentTime
      const pitch = 1500 + random() * 180 - share(speed) * 300
      tone(pitch, 0.035, 'triangle', 0.07)
      tone(pitch / 2, 0.05, 'sine', 0.05)
    },
    rouletteTick: () => tone(880 + random() * 60, 0.05, 'square', 0.025),
    whoosh() {
      tone(220, 0.35, 'sine', 0.05)
      tone(330, 0.3, 'sine', 0.03, { at: 0.05 })
    },
    chosen: () => notes([523.25, 659.25, 783.99], 0.22, 0.08, 0.09),
    fanfare() {
      notes([523.25, 659.25, 783.99, 1046.5], 0.18, 0.1, 0.11, { last: 0.7 })
      tone(1318.5, 0.5, 'sine', 0.05, { at: 0.44 })
    },
  }
  return { cues }
}

function HopSoundKit(synth: Synth): SoundKit {
  const { tone, burst } = synth
  const { beep, lock, ...chords } = common(synth)
  const thud = (seconds: number, peak: number, cutoff: number) => burst(seconds, peak, 'lowpass', cutoff, { to: 60 })
  const cues: SoundKit['cues'] = {
    ...chords,
    countdown: beep,
    hop(level) {
      thud(0.07, 0.35, 2400 + share(level) * 1600)
      tone(180 + share(level) * 140, 0.06, 'triangle', 0.1)
    },
    lock() {
      lock()
      thud(0.18, 0.5, 900)
    },
    landed: () => tone(330, 0.5, 'sawtooth', 0.05, { to: 300 }),
    boom() {
      thud(1.1, 0.9, 1800)
      tone(110, 0.9, 'sine', 0.5, { to: 32 })
      tone(70, 0.6, 'square', 0.08, { at: 0.02, to: 30 })
    },
  }
  return { cues }
}

function DrumrollSoundKit(synth: Synth): SoundKit {
  const { tone, burst, context, output } = synth
  const { beep, lock, fanfare } = common(synth)
  const hit = { q: 0.9, isRandom: true }
  let roll: GainNode | null = null
  const stop = () => {
    const ending = roll
    roll = null
    ending?.gain.setTargetAtTime(0, context.currentTime, 0.02)
    setTimeout(() => ending?.disconnect(), 200)
  }
  const cues: SoundKit['cues'] = {
    drumroll(length) {
      stop()
      const [seconds, into] = [upTo(LONGEST_ROLL_SECONDS, length), (roll = new GainNode(context))]
      into.connect(output)
      for (let at = 0; at < seconds; at += 0.045)
        burst(0.05, 0.08 + 0.32 * (at / seconds) ** 2, 'bandpass', 1600 + (900 * at) / seconds, {
          ...hit,
          at: at + 0.02,
          into,
        })
    },
    stopDrumroll: stop,
    ding() {
      burst(0.35, 0.5, 'bandpass', 3000, hit)
      tone(1318, 1.6, 'sine', 0.18)
      tone(2637, 1.2, 'sine', 0.09)
      tone(3951, 0.8, 'sine', 0.06)
    },
    pop: (level) => tone(520 + share(level) * 500, 0.07, 'triangle', 0.06),
    line: (level) => tone(400 + share(level) * 300, 0.3, 'triangle', 0.08, { to: 800 + share(level) * 400 }),
    tick: beep,
    lock,
    fanfare,
  }
  return { cues, stop }
}

function startHumming({ context, output }: Synth): () => void {
  const now = context.currentTime
  const [filter, level] = [new BiquadFilterNode(context), new GainNode(context)]
  filter.frequency.setValueAtTime(220, now).linearRampToValueAtTime(900, now + 6)
  level.gain
    .setValueAtTime(0.0001, now)
    .exponentialRampToValueAtTime(0.05, now + 0.4)
    .linearRampToValueAtTime(0.1, now + 6)
  const saws = [55, 82.6].map((frequency) => new OscillatorNode(context, { type: 'sawtooth', frequency }))
  const tremble = new OscillatorNode(context, { frequency: 5.5 })
  tremble.connect(new GainNode(context, { gain: 0.018 })).connect(level.gain)
  for (const saw of saws) saw.connect(filter).connect(level).connect(output)
  for (const source of [...saws, tremble]) source.start()
  return () => {
    level.gain.cancelAndHoldAtTime(context.currentTime).exponentialRampToValueAtTime(0.0001, context.currentTime + 0.05)
    for (const source of [...saws, tremble]) source.stop(context.currentTime + 0.08)
  }
}
function HumSoundKit(synth: Synth): SoundKit {
  const { tone } = synth
  const { mercy, fanfare } = common(synth)
  let endHum: (() => void) | null = null
  const stop = () => {
    endHum?.()
    endHum = null
  }
  const cues: SoundKit['cues'] = {
    startHum() {
      stop()
      endHum = startHumming(synth)
    },
    stopHum: stop,
    ding() {
      stop()
      tone(1318, 0.9, 'sine', 0.22)
      tone(2637, 0.5, 'sine', 0.07)
      tone(1976, 0.6, 'triangle', 0.08, { at: 0.004 })
    },
    early: () => tone(140, 0.28, 'square', 0.09, { to: 90 }),
    tick: (level) => tone(1200 - share(level) * 500, 0.05, 'triangle', 0.06),
    medal(place) {
      const pitch = [1047, 880][Number(place) - 1] ?? 784
      tone(pitch, 0.18, 'triangle', 0.11)
      tone(pitch * 1.5, 0.22, 'triangle', 0.07, { at: 0.07 })
    },
    cut: () => tone(220, 0.35, 'sawtooth', 0.06, { to: 110 }),
    mercy,
    fanfare,
  }
  return { cues, stop }
}

const scale = [0, 2, 4, 7, 9]
function StackSoundKit(synth: Synth): SoundKit {
  const { tone, burst, notes } = synth
  const thock = (speed: unknown) => {
    const force = upTo(60, speed) / 60
    burst(0.06, 0.55, 'bandpass', 1100 + force * 500, { q: 2.5 })
    tone(190 + force * 60, 0.12, 'sine', 0.45, { to: 95 })
    tone(420 + force * 120, 0.05, 'triangle', 0.08)
  }
  const cues: SoundKit['cues'] = {
    thock,
    drop(kind, speed, combo) {
      if (kind === 'miss') {
        burst(0.35, 0.3, 'lowpass', 900)
        tone(300, 0.45, 'triangle', 0.12, { to: 90 })
        return tone(80, 0.3, 'sine', 0.35, { at: 0.28, to: 45 })
      }
      thock(speed)
      if (kind === 'slice') return burst(0.12, 0.18, 'highpass', 3200, { at: 0.01 })
      const nth = Math.floor(upTo(100, Number(combo) - 1))
      const pitch = 523.25 * 2 ** (Math.min(26, 12 * Math.floor(nth / scale.length) + scale[nth % scale.length]!) / 12)
      tone(pitch, 0.32, 'sine', 0.16, { at: 0.01 })
      tone(2 * pitch, 0.18, 'triangle', 0.05, { at: 0.01 })
    },
    grow: () => notes([784, 988, 1175], 0.18, 0.08, 0.06, { at: 0.05 }),
    countdown: (final) => (final ? tone(880, 0.3, 'triangle', 0.14) : tone(523, 0.12, 'sine', 0.14)),
    fall: () => tone(520, 0.14, 'triangle', 0.05, { to: 260 }),
    fanfare: common(synth).fanfare,
  }
  return { cues }
}

function ClockSoundKit(synth: Synth): SoundKit {
  const { tone, burst, notes } = synth
  const { safe, fanfare } = common(synth)
  const cues: SoundKit['cues'] = {
    tick(final) {
      burst(0.05, 0.9, 'bandpass', final ? 1700 : 2600, { q: 6 })
      tone(final ? 900 : 1300, 0.03, 'square', 0.03)
    },
    ready: () => tone(440, 0.12, 'triangle', 0.1),
    go() {
      tone(880, 0.28, 'triangle', 0.14)
      notes([1320], 0.2, 0.06, 0, { at: 0.02, type: 'sine' })
    },
    stop: (level) => tone(520 + share(level) * 500, 0.07, 'triangle', 0.05),
    hush: () => tone(300, 0.5, 'sine', 0.06, { to: 180 }),
    land: (level) => tone(360 + share(level) * 700, 0.09, 'triangle', 0.06),
    verdict() {
      burst(0.25, 0.8, 'bandpass', 500, { q: 6 })
      tone(150, 0.45, 'sawtooth', 0.07, { to: 70 })
    },
    buzzer() {
      tone(220, 0.6, 'square', 0.09)
      tone(233, 0.6, 'square', 0.06)
    },
    safe,
    fanfare,
  }
  return { cues }
}

function RoarSoundKit(synth: Synth): SoundKit {
  const { tone, burst, notes, context, output, noise } = synth
  const crowd = new AudioBufferSourceNode(context, { buffer: noise, loop: true })
  const band = new BiquadFilterNode(context, { type: 'bandpass', frequency: 500, Q: 0.6 })
  const [loudness, rope] = [
    new GainNode(context, { gain: 0 }),
    new BiquadFilterNode(context, { type: 'bandpass', Q: 6 }),
  ]
  crowd.connect(band).connect(loudness).connect(output)
  rope.connect(output)
  crowd.start()
  const cues: SoundKit['cues'] = {
    roar(level) {
      loudness.gain.setTargetAtTime(0.03 + share(level) * 0.42, context.currentTime, 0.25)
      band.frequency.setTargetAtTime(380 + share(level) * 1100, context.currentTime, 0.3)
    },
    creak(level) {
      const pitch = 70 + share(level) * 60 + random() * 20
      rope.frequency.value = 900 + share(level) * 700
      tone(pitch, 0.26, 'sawtooth', 0.16 + share(level) * 0.12, { to: pitch * (1.25 + random() * 0.3), into: rope })
    },
    countdown: () => tone(520, 0.14, 'square', 0.08),
    go() {
      tone(2750, 0.5, 'sine', 0.12, { to: 2900 })
      tone(3050, 0.5, 'triangle', 0.05, { to: 3200 })
      burst(0.5, 0.06, 'bandpass', 3200, { isRandom: true })
    },
    surge: () => notes([196, 247, 294], 0.28, 0.05, 0.03, { type: 'square' }),
    splash() {
      tone(120, 0.5, 'sine', 0.55, { to: 40 })
      burst(1.2, 0.8, 'lowpass', 2200, { to: 80, isRandom: true })
      burst(0.5, 0.25, 'lowpass', 900, { at: 0.08, to: 80, isRandom: true })
      tone(420, 0.35, 'sine', 0.2, { at: 0.05, to: 140 })
      for (let drop = 0; drop < 9; drop++)
        tone(700 + random() * 900, 0.07, 'sine', 0.06, { at: 0.35 + random() * 0.9, to: 300 })
    },
    cheer: () => burst(1.6, 0.35, 'bandpass', 2600, { isRandom: true }),
    fanfare: common(synth).fanfare,
  }
  return { cues, stop: () => crowd.stop() }
}

const LaneSoundKit = ({ tone }: Synth): SoundKit => ({
  cues: {
    laneChange: () => tone(660, 0.08, 'square', 0.06),
    countdownTick: (final) => (final ? tone(880, 0.25, 'sine', 0.09) : tone(440, 0.12, 'sine', 0.09)),
    crash: () => tone(120, 0.4, 'sawtooth', 0.12),
  },
})

const kits = {
  spin: SpinSoundKit,
  hop: HopSoundKit,
  drumroll: DrumrollSoundKit,
  hum: HumSoundKit,
  stack: StackSoundKit,
  clock: ClockSoundKit,
  roar: RoarSoundKit,
  lane: LaneSoundKit,
}
const attacks = {
  spin: 0.006,
  hop: 0.008,
  drumroll: 0.008,
  hum: 0.006,
  stack: 0.004,
  clock: 0.004,
  roar: 0.008,
  lane: 0,
}
export const createSoundKit = (name: SoundKitName, output: AudioNode): SoundKit =>
  kits[name](createSynth(output, attacks[name], name === 'roar'))
