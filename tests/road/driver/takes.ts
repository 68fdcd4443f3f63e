import { execFileSync } from 'node:child_process'

const soundRate = 8000
const decode = (path: string, ...values: string[]) =>
  execFileSync('ffmpeg', ['-v', 'error', '-i', path, ...values, '-'], { maxBuffer: 2 ** 30 })

/** A recording as a player shows it: a colour of every frame, from its middle or nearer to a corner, and its sound. */
export function readTake(path: string, fps = 30, share = 1 / 2) {
  const crop = `crop=8:8:(iw-8)*${share}:(ih-8)*${share}`
  const pixels = decode(path, '-vf', `${crop},format=rgb24,scale=1:1`, '-vsync', 'passthrough', '-f', 'rawvideo')
  const colors = Array.from({ length: pixels.length / 3 }, (_, frame) =>
    Array.from(pixels.subarray(frame * 3, frame * 3 + 3)),
  )
  const samples = new Float32Array(
    Uint8Array.from(decode(path, '-af', 'pan=mono|c0=c0', '-ar', String(soundRate), '-f', 'f32le')).buffer,
  )
  return { colors, samples, pictureSec: colors.length / fps, soundSec: samples.length / soundRate }
}
export const isNear = (color: number[], wanted: number[], tolerance = 6): boolean =>
  wanted.every((part, at) => Math.abs(part - color[at]!) <= tolerance)

/** How strong one pitch is, from 0 to 1, in each stretch of the sound. */
export function strengthsOf(samples: Float32Array, hertz: number, stretchSec = 0.05): number[] {
  const length = soundRate * stretchSec
  return Array.from({ length: Math.floor(samples.length / length) }, (_, stretch) => {
    const part = samples.subarray(stretch * length, (stretch + 1) * length)
    const sum = (wave: (angle: number) => number) =>
      part.reduce((total, sample, at) => total + sample * wave((2 * Math.PI * hertz * at) / soundRate), 0)
    return (2 * Math.hypot(sum(Math.sin), sum(Math.cos))) / length
  })
}
