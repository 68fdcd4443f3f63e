import { execFile, spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { onTestFinished } from 'vitest'
import { strengthsOf } from './takes.ts'
import { within } from './within.ts'

const run = promisify(execFile)

/** Sound devices of the test's own: speakers by these names, the first the system's default, and a "Microphone". */
export async function startSoundServer(speakers: string[]) {
  const folder = mkdtempSync(join(tmpdir(), 'hesk-sound-'))
  const env = { PULSE_SERVER: `unix:${folder}/socket` }
  const options = { env: { ...process.env, ...env, HOME: folder, XDG_RUNTIME_DIR: folder } }
  const sinkOf = (name: string) =>
    `module-null-sink sink_name=${name} rate=48000 norewinds=1 sink_properties=device.description=${name}`
  const modules = [
    ...[...speakers, 'Stage'].map(sinkOf),
    // Monitors are not offered as inputs.
    'module-remap-source master=Stage.monitor source_name=Microphone source_properties=device.description=Microphone',
    `module-native-protocol-unix socket=${folder}/socket auth-anonymous=1`,
  ]
  const values = [
    '-n',
    '--daemonize=no',
    '--exit-idle-time=-1',
    '--use-pid-file=no',
    '--disable-shm',
    ...modules.flatMap((one) => ['-L', one]),
  ]
  const children = [spawn('pulseaudio', values, { ...options, stdio: 'ignore' })]
  onTestFinished(() => {
    for (const child of children) child.kill('SIGKILL')
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  })
  await within(20, () => run('pactl', ['set-default-sink', speakers[0]!], options))

  return {
    env,
    /** How strong this pitch comes out of these speakers now, from 0 to 1. */
    async hear(name: string, hertz: number): Promise<number> {
      const listening = [
        '-v',
        'error',
        '-f',
        'pulse',
        '-i',
        `${name}.monitor`,
        '-t',
        '1.5',
        '-af',
        'pan=mono|c0=c0',
        '-ar',
        '8000',
        '-f',
        'f32le',
        '-',
      ]
      const { stdout } = await run('ffmpeg', listening, { ...options, encoding: 'buffer' })
      // A busy machine leaves holes: such short stretches lie between them.
      const strengths = strengthsOf(new Float32Array(Uint8Array.from(stdout).buffer), hertz, 0.02)
      return strengths.sort((one, other) => one - other).at(-2)!
    },
    singIntoMicrophone(hertz: number): void {
      const singing = [
        '-v',
        'error',
        '-f',
        'lavfi',
        '-i',
        `aevalsrc=0.25*sin(2*PI*${hertz}*t):s=48000`,
        '-f',
        'pulse',
        '-device',
        'Stage',
        'voice',
      ]
      children.push(spawn('ffmpeg', singing, { ...options, stdio: 'ignore' }))
    },
    unplug: (name: string) => run('pactl', ['unload-module', String(speakers.indexOf(name))], options),
  }
}
