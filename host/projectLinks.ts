import { access, lstat, readFile, realpath } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { isPathUnderRoot } from './pathContainment.ts'

const isThere = (path: string) =>
  access(path).then(
    () => true,
    () => false,
  )

/** The outermost: a link can lead to a folder that is a project itself. */
async function projectAround(path: string): Promise<string | null> {
  let project: string | null = null
  for (let folder = dirname(path); folder !== dirname(folder); folder = dirname(folder))
    if (await isThere(join(folder, 'project.hesk'))) project = folder
  return project ?? /^(.*?)[/\\]assets[/\\]/.exec(path)?.[1] ?? null
}

/**
 * True for a file of a project that is, or lies behind, a link to somewhere else. Projects come from other people:
 * such a link would bring any file of this computer onto a slide, and into what is sent on.
 */
export async function linksOutOfProject(path: string, knownProject?: string): Promise<boolean> {
  const target = await realpath(path).catch(() => null)
  if (target === null || target === resolve(path)) return false
  const project = knownProject ?? (await projectAround(resolve(path)))
  return project !== null && !isPathUnderRoot(target, await realpath(project).catch(() => project))
}

/** True for the file alone: a folder of a project may lie on a larger disk. */
export const isForeignLink = async (path: string): Promise<boolean> =>
  (await lstat(path).catch(() => null))?.isSymbolicLink() === true && linksOutOfProject(path)

export async function refuseLinkOutOfProject(path: string): Promise<void> {
  if (await linksOutOfProject(path)) throw new Error('Access denied: the file is a link that leads out of its project')
}

/** Null for what can't be read, and for such a link. */
export const readOwnFile = (path: string): Promise<Buffer | null> =>
  refuseLinkOutOfProject(path)
    .then(() => readFile(path))
    .catch(() => null)
