import type { ChildProcess } from 'node:child_process'
import { stat } from 'node:fs/promises'
import { refuseLinkOutOfProject } from '../projectLinks.ts'
import { placeOutput, runFfmpeg, type RunOptions } from './ffmpegRunner.ts'

export interface MediaJob extends Omit<RunOptions, 'onStart'> {
  /** Begins the sentence that tells of its failure. */
  name: string
  inputPath: string
  outputPath: string
  values: (temporary: string) => string[]
}

const statOf = (path: string) => stat(path, { bigint: true }).catch(() => null)
async function isSameFile(one: string, other: string): Promise<boolean> {
  const [a, b] = await Promise.all([statOf(one), statOf(other)])
  return a !== null && b !== null && a.ino !== 0n && a.ino === b.ino && a.dev === b.dev
}

/** Jobs that make one file of another, each in one run of ffmpeg. */
export class MediaJobs {
  private readonly children = new Set<ChildProcess>()
  private readonly running = new Set<Promise<void>>()
  private readonly program: () => string | null
  private hasEnded = false
  constructor(program: () => string | null) {
    this.program = program
  }

  async run({ name, inputPath, outputPath, values, ...options }: MediaJob): Promise<void> {
    if (await isSameFile(inputPath, outputPath)) throw new Error(`${name} failed: it would replace its own source`)
    await refuseLinkOutOfProject(inputPath)
    const onStart = (child: ChildProcess) => {
      this.children.add(child)
      child.once('close', () => this.children.delete(child))
      if (this.hasEnded) child.kill('SIGKILL')
    }
    const job = placeOutput(outputPath, async (temporary) => {
      await runFfmpeg(this.program(), name, values(temporary), { ...options, onStart })
      // Asked for a moment after the clip's end, ffmpeg writes nothing and calls that a success.
      if (!(await statOf(temporary))?.size) throw new Error(`${name} failed: nothing came out`)
    })
    this.running.add(job)
    await job.finally(() => this.running.delete(job))
  }

  /** The program ends: so does what it started, and takes its half files away. */
  async end(): Promise<void> {
    this.hasEnded = true
    for (const child of this.children) child.kill('SIGKILL')
    await Promise.allSettled(this.running)
  }
}
