import { existsSync } from 'node:fs'
import { mkdtemp, readFile, rename, rm } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { findProgram } from '../../scripts/findPrograms.mjs'
import { runProgram } from '../shell/runProgram.ts'

export type Transcript = { ok: true; txt: string; srt: string } | { ok: false; reason: string }

async function runOrFail(program: string, values: string[]): Promise<void> {
  const { exitCode, errors } = await runProgram(program, values)
  if (exitCode !== 0) throw new Error(`${program} exited ${exitCode}: ${errors.slice(-500)}`)
}
const firstThere = (paths: (string | undefined)[]) => paths.find((path) => path && existsSync(path)) ?? null

/** Streamed videos lack their length and index until they are written anew, which needs no encoding. */
export async function remuxWebmFile(path: string, ffmpeg: string | null): Promise<void> {
  if (!ffmpeg) return
  const rewritten = `${path}.remux.webm`
  try {
    await runOrFail(ffmpeg, ['-y', '-i', path, '-c', 'copy', rewritten])
    await rename(rewritten, path)
  } catch (error) {
    console.warn('[recording] remux skipped:', (error as Error).message)
    await rm(rewritten, { force: true })
  }
}

function resolveWhisperBin(variables: NodeJS.ProcessEnv): string | null {
  const places = [variables.WHISPER_CLI, '/opt/homebrew/bin/whisper-cli', '/usr/local/bin/whisper-cli']
  return firstThere(places) ?? findProgram(['whisper-cli'])
}
function resolveModelPath(variables: NodeJS.ProcessEnv): string | null {
  const cached = join(variables.HOME || homedir(), '.cache/whisper-models')
  return firstThere([
    variables.WHISPER_MODEL,
    join(cached, 'ggml-base.en.bin'),
    join(cached, 'ggml-base.bin'),
    '/opt/homebrew/share/whisper-cpp/ggml-base.en.bin',
  ])
}

/** Writes down what is said in a video, with a speech program that the machine may have. Nothing leaves it. */
export async function transcribeWebmFile(
  path: string,
  ffmpeg: string | null,
  temporaryFolder: string,
  variables = process.env,
): Promise<Transcript> {
  const failed = (reason: string): Transcript => ({ ok: false, reason })
  if (!ffmpeg) return failed('ffmpeg unavailable')
  let folder = ''
  try {
    folder = await mkdtemp(join(temporaryFolder, 'hesk-transcribe-'))
    const [sound, prefix] = [join(folder, 'in.wav'), join(folder, 'transcript')]
    await runOrFail(ffmpeg, ['-y', '-i', path, '-vn', '-ar', '16000', '-ac', '1', '-c:a', 'pcm_s16le', sound])
    const program = resolveWhisperBin(variables)
    if (!program) return failed('whisper-cli not found')
    const model = resolveModelPath(variables)
    if (!model) return failed('whisper model not found')
    await runOrFail(program, ['-m', model, '-f', sound, '-of', prefix, '--output-srt', '--output-txt'])
    const read = (ending: string) => readFile(`${prefix}.${ending}`, 'utf8').catch(() => '')
    return { ok: true, txt: await read('txt'), srt: await read('srt') }
  } catch (error) {
    return failed((error as Error).message)
  } finally {
    if (folder) void rm(folder, { recursive: true, force: true }).catch(() => {})
  }
}
