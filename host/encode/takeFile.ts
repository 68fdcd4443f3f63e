import type { ChildProcess } from 'node:child_process'
import { mkdir, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, extname, isAbsolute } from 'node:path'
import { ACCESS_DENIED, type AllowedPaths } from '../allowedPaths.ts'
import { readFreeBytes } from '../files/readFreeBytes.ts'
import { placeOutput, runFfmpeg } from '../media/ffmpegRunner.ts'

/** What else is written meanwhile, such as the next take, must not find the disk full. */
const spareBytes = 1024 ** 3

/** The folder was chosen on another computer, or its disk is not plugged in. */
function explain(error: unknown, folder: string): unknown {
  const isAway = ['ENOENT', 'EACCES', 'EPERM', 'EROFS', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code ?? '')
  return isAway ? new Error(`The folder "${folder}" can't be written to. Is its disk connected?`) : error
}

/** Makes an empty file under the first free name ("… 2", "… 3"): no take ever replaces another. */
export async function reserveTakeFile(wanted: string, paths: Pick<AllowedPaths, 'isPathAllowed'>): Promise<string> {
  if (!paths.isPathAllowed(wanted) || !isAbsolute(wanted))
    throw new Error(`${ACCESS_DENIED}. Choose the recording's folder again in its settings.`)
  const folder = dirname(wanted)
  await mkdir(folder, { recursive: true }).catch((error: unknown) => Promise.reject(explain(error, folder)))
  const ending = extname(wanted)
  for (let number = 1; ; number++) {
    const path = number === 1 ? wanted : `${wanted.slice(0, wanted.length - ending.length)} ${number}${ending}`
    try {
      await writeFile(path, '', { flag: 'wx' })
      return path
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw explain(error, folder)
    }
  }
}

const joining = new Set<ChildProcess>()
/** For a program that ends: a take in pieces plays all the same. */
export const endJoins = (): void => joining.forEach((child) => void child.kill('SIGKILL'))
const noteJoin = (child: ChildProcess) => {
  joining.add(child)
  child.once('close', () => joining.delete(child))
}

/** From pieces to one whole, as every player and editor wants it. Where there is no room for that, the pieces stay. */
export async function joinTake(
  program: string,
  path: string,
  container: string,
  freeBytes = readFreeBytes,
): Promise<void> {
  const join = async (whole: string) => {
    const [{ size }, free] = await Promise.all([stat(path), freeBytes(dirname(path)).catch(() => Infinity)])
    if (free < size + spareBytes) throw new Error('The disk is nearly full')
    const source = ['-v', 'error', '-i', path, '-map', '0', '-c', 'copy']
    const target = ['-movflags', '+faststart', '-f', container, '-y', whole]
    return runFfmpeg(program, 'Finishing the recording', [...source, ...target], { onStart: noteJoin })
  }
  await placeOutput(path, join).catch((error: unknown) => console.warn('[encode] A take stays in pieces:', error))
}

/** A take that never began leaves nothing behind. */
export async function removeIfEmpty(path: string): Promise<void> {
  const file = await stat(path).catch(() => null)
  if (file?.size === 0) await rm(path, { force: true })
}
