import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { findFfmpeg, findFfprobe } from '../../scripts/findPrograms.mjs'
import { programFolder } from '../launch.ts'

/** A build that was configured with one of these may not be handed on with this program. */
const FORBIDDEN_FLAGS = ['--enable-nonfree', '--enable-gpl']
const vendorFfmpegDir = join(programFolder, 'vendor', 'ffmpeg', `${process.platform}-${process.arch}`)
const versionWithinMs = 5000

const extractConfigurationLine = (version: string): string | null =>
  /^[ \t]*configuration:(.*)$/m.exec(version)?.[1]!.trim() ?? null

function checkLgplConfiguration(version: string): { ok: boolean; configuration: string | null; reason?: string } {
  const configuration = extractConfigurationLine(version)
  if (configuration === null)
    return { ok: false, configuration, reason: 'no "configuration:" line found in the version output' }
  const flag = FORBIDDEN_FLAGS.find((one) => configuration.includes(one))
  if (!flag) return { ok: true, configuration }
  return { ok: false, configuration, reason: `configuration contains ${flag} — not redistributable (#512)` }
}

function verifyFfmpegLicense(program: string, name: string): boolean {
  try {
    const version = execFileSync(program, ['-version'], { encoding: 'utf8', timeout: versionWithinMs })
    const { ok, configuration, reason } = checkLgplConfiguration(version)
    console.log(`[ffmpeg] ${program} configuration: ${configuration ?? '(none found)'}`)
    if (!ok)
      console.error(
        `[ffmpeg] REFUSING ${program}: ${reason}. Falling back to the system PATH "${name}" for this session. See the licences in the settings.`,
      )
    return ok
  } catch (error) {
    console.warn(`[ffmpeg] could not verify ${program}: ${(error as Error).message}`)
    return true
  }
}

/** The build that came with the program, unless it must not be handed on. */
export function shippedProgram(name: string, folder = vendorFfmpegDir): string | null {
  const program = join(folder, process.platform === 'win32' ? `${name}.exe` : name)
  return existsSync(program) && verifyFfmpegLicense(program, name) ? program : null
}

/** The system's is looked for each time: it may be installed while the program runs. */
function chooser(name: string, findOnSystem: () => string | null): () => string | null {
  let shipped: string | null | undefined
  return () => {
    if (shipped === undefined) shipped = shippedProgram(name)
    return shipped ?? findOnSystem()
  }
}
export const ffmpegProgram = chooser('ffmpeg', findFfmpeg)
export const ffprobeProgram = chooser('ffprobe', findFfprobe)
