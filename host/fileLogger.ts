import { appendFileSync, mkdirSync } from 'node:fs'
import { dirname } from 'node:path'

const levels = ['info', 'warn', 'error', 'debug'] as const
export type FileLogger = Record<(typeof levels)[number], (...parts: unknown[]) => void>

/** Each line is on the disk at once: what it tells about may end the program. */
export function createFileLogger(file: string, tag: string): FileLogger {
  const write = (level: (typeof levels)[number], parts: unknown[]) => {
    console[level](tag, ...parts)
    try {
      mkdirSync(dirname(file), { recursive: true })
      appendFileSync(file, `${new Date().toISOString()} [${level}] ${parts.join(' ')}\n`)
    } catch {
      // A log that can't be written must not stop what it tells about.
    }
  }
  return Object.fromEntries(levels.map((level) => [level, (...parts) => write(level, parts)])) as FileLogger
}
