import { mkdtempSync, readdirSync, readFileSync, realpathSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative, sep } from 'node:path'

/** A home in which the program has never run. */
export const emptyFolder = (): string => realpathSync(mkdtempSync(join(tmpdir(), 'hesk-road-')))

/** "**" stands for any folders, "*" for any name. */
function patternOf(glob: string): RegExp {
  const escaped = glob.replace(/[.+?^${}()|[\]\\]/g, '\\$&')
  const source = escaped.replace(/\*\*\/|\*/g, (star) => (star === '*' ? '[^/]*' : '(?:.*/)?'))
  return new RegExp(`^${source}$`)
}

/** Files below a folder, the latest first. */
export function findFiles(folder: string, glob: string): string[] {
  const pattern = patternOf(glob)
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((path) => pattern.test(relative(folder, path).split(sep).join('/')))
    .toSorted((a, b) => statSync(b).mtimeMs - statSync(a).mtimeMs)
}

export function readJson<Content>(folder: string, glob: string): Content {
  const [path] = findFiles(folder, glob)
  if (!path) throw new Error(`There is no file ${glob}`)
  return JSON.parse(readFileSync(path, 'utf8')) as Content
}
