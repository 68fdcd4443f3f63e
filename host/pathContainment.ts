import { parse, posix, resolve, sep } from 'node:path'

const foldsCase = (platform: NodeJS.Platform) => platform === 'darwin' || platform === 'win32'

/** True for the root itself and everything below it. Looks at the text alone, never at the disk. */
export function isPathUnderRoot(
  candidate: string,
  root: string,
  platform: NodeJS.Platform = process.platform,
): boolean {
  if (!root) return false
  const fold = (path: string) => (foldsCase(platform) ? resolve(path).toLowerCase() : resolve(path))
  const [inner, outer] = [fold(candidate), fold(root)]
  return inner === outer || inner.startsWith(outer.endsWith(sep) ? outer : outer + sep)
}

export const hasTraversalSegment = (candidate: string): boolean =>
  candidate.includes('\0') || candidate.split(/[/\\]/).includes('..')

/**
 * The path of a name inside a folder, or null when it would leave it. An empty name yields the folder itself:
 * a caller that must never act on the folder compares with it.
 */
export function resolveInsideRoot(resolvedRoot: string, name: string): string | null {
  if (name.includes('\0')) return null
  const path = resolve(resolvedRoot, name)
  const prefix = resolvedRoot.endsWith(sep) ? resolvedRoot : resolvedRoot + sep
  return path === resolvedRoot || path.startsWith(prefix) ? path : null
}

/** True strictly below the root: the root itself is no place for a file. */
export function isDestPathSafe(destPath: unknown, root: string, platform?: NodeJS.Platform): boolean {
  if (typeof destPath !== 'string' || !destPath || !root || destPath.includes('\0')) return false
  return isPathUnderRoot(destPath, root, platform) && !isPathUnderRoot(root, destPath, platform)
}

/** Where an archive's entry belongs below a folder; null for a name that leads out of it. Old drives are cut off. */
export function containedEntryPath(entryName: string, extractDir: string): string | null {
  const name = entryName
    .replaceAll('\\', '/')
    .replace(/^[a-z]:/i, '')
    .replace(/^\/+/, '')
  if (!name || !extractDir) return null
  const path = resolve(extractDir, name)
  return isDestPathSafe(path, extractDir) ? path : null
}

/** True when a project-file request must be refused. Absolute paths without ".." pass wherever they point. */
export function escapesProject(filePath: unknown): boolean {
  if (typeof filePath !== 'string' || !filePath) return true
  if (!hasTraversalSegment(filePath)) return false
  console.warn('[heskfile] refused a path that escapes its project:', filePath)
  return true
}

export interface ContainmentOptions {
  workspaceRoot: string | null
  /** Folders that the candidate must neither hold nor lie in. */
  existing: { path: string; label: string }[]
  /** Throws when the path can't be resolved. */
  realpath: (path: string) => string
  isDirectory: (path: string) => boolean
  platform?: NodeJS.Platform
}
export type ContainmentCode = 'missing' | 'alias' | 'volume' | 'inside-workspace' | 'contains-workspace' | 'overlap'
export type ContainmentVerdict = { ok: true } | { ok: false; code: ContainmentCode; reason: string }

const refuse = (code: ContainmentCode, reason: string): ContainmentVerdict => ({ ok: false, code, reason })

/** Whether a folder may become a shared project: a real folder that overlaps neither the workspace nor its peers. */
export function checkContainment(candidateRaw: string, options: ContainmentOptions): ContainmentVerdict {
  const { workspaceRoot, existing, realpath, isDirectory, platform } = options
  const real = (path: string) => {
    try {
      return realpath(path)
    } catch {
      return null
    }
  }
  const candidate = real(candidateRaw)
  if (candidate === null) return refuse('missing', 'That folder does not exist.')
  if (!isDirectory(candidate))
    return refuse('alias', "That's a Finder alias, not a folder — pick the real folder it points at.")
  if (candidate === parse(candidate).root || candidate === '/Volumes')
    return refuse('volume', 'Pick a folder, not a whole volume.')
  if (workspaceRoot) {
    const workspace = real(workspaceRoot) ?? workspaceRoot
    if (isPathUnderRoot(candidate, workspace, platform))
      return refuse('inside-workspace', "That folder is inside your workspace — it's already in your Projects list.")
    if (isPathUnderRoot(workspace, candidate, platform)) {
      const reason = `That folder contains your workspace — pick a folder outside ${workspaceRoot}.`
      return refuse('contains-workspace', reason)
    }
  }
  const peer = existing.find(
    ({ path }) => isPathUnderRoot(candidate, path, platform) || isPathUnderRoot(path, candidate, platform),
  )
  if (!peer) return { ok: true }
  return refuse('overlap', `That folder overlaps the shared project "${peer.label || peer.path}".`)
}

export const normalizeAssetPath = (path: string): string => posix.normalize(path.replace(/\/+/g, '/'))

/** Nothing under a dead root is served: a request for it would wait on a volume that doesn't answer. */
export function isServableAssetPath(filePath: string, roots: string[], deadRoots: string[]): boolean {
  const path = normalizeAssetPath(filePath)
  if (deadRoots.some((root) => isPathUnderRoot(path, root))) return false
  return path.includes('/assets/') || roots.some((root) => isPathUnderRoot(path, root))
}
