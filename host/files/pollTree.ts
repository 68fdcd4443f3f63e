import { lstatSync, readdirSync, realpathSync, statSync, type Stats } from 'node:fs'
import { extname, join } from 'node:path'

export type TreeEvent = 'add' | 'change' | 'unlink' | 'addDir' | 'unlinkDir'
type Report = (kind: TreeEvent, path: string) => void

const pollEveryMs = 1000
/** Pictures and films seldom change in place: they are looked at in every third round. */
const roundsPerMediaLook = 3
/** A file is written once its size stays the same for so long. */
const settledAfterMs = 200
const settleCheckMs = 100
const textExtensions = new Set(['', '.hesk', '.json', '.txt', '.md', '.csv', '.xml', '.svg', '.html', '.css'])

interface Folder {
  /** Where it really lies, when links lead to it. */
  real: string
  parent: Folder | null
  files: Map<string, { size: number; mtimeMs: number }>
  folders: Map<string, Folder>
}
interface Settling {
  folder: Folder
  name: string
  size: number
  sinceMs: number
}

/** Null for what is gone; undefined when the disk can't say, as a share that drops out. */
function lookAt(path: string): Stats | null | undefined {
  try {
    return statSync(path, { throwIfNoEntry: false }) ?? null
  } catch {
    return undefined
  }
}
function list(path: string): string[] | null | undefined {
  try {
    return readdirSync(path).filter((name) => !name.startsWith('.'))
  } catch (error) {
    return ['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code ?? '') ? null : undefined
  }
}
const makeFolder = (real: string, parent: Folder | null): Folder => ({
  real,
  parent,
  files: new Map(),
  folders: new Map(),
})
function isWithinItself({ real, parent }: Folder): boolean {
  for (let above = parent; above; above = above.parent) if (above.real === real) return true
  return false
}

/**
 * Follows a folder by looking at it again and again, for disks that report nothing. It waits for the disk, so it
 * belongs into a process of its own. One record for each file: a library has tens of thousands.
 */
class TreePoller {
  private readonly root: string
  private readonly report: Report
  private tree: Folder | null = null
  private round = 0
  private isFirst = true
  private readonly settling = new Map<string, Settling>()
  private timer: ReturnType<typeof setTimeout> | undefined
  private settleTimer: ReturnType<typeof setInterval> | undefined

  constructor(root: string, report: Report) {
    this.root = root
    this.report = (kind, path) => this.isFirst || report(kind, path)
    this.poll()
  }
  close(): void {
    clearTimeout(this.timer)
    clearInterval(this.settleTimer)
  }

  private poll(): void {
    this.round++
    try {
      this.compareRoot()
      this.isFirst = false
    } catch {
      // A disk that dropped out in the middle: the next round goes on where this one ended.
    }
    this.timer = setTimeout(() => this.poll(), pollEveryMs)
  }

  private compareRoot(): void {
    if (this.tree) {
      if (this.compare(this.root, this.tree) === 'gone') {
        this.drop(this.root, this.tree)
        this.tree = null
      }
    } else if (lookAt(this.root)?.isDirectory()) {
      this.tree = makeFolder(realpathSync(this.root), null)
      this.report('addDir', this.root)
      this.compare(this.root, this.tree)
    }
  }

  private compare(path: string, folder: Folder): 'gone' | 'known' {
    const names = list(path)
    if (!names) return names === null ? 'gone' : 'known'
    const present = new Set(names)
    for (const name of folder.files.keys()) {
      if (present.has(name)) continue
      folder.files.delete(name)
      this.report('unlink', join(path, name))
    }
    for (const [name, inner] of folder.folders) {
      const innerPath = join(path, name)
      if (present.has(name) && this.compare(innerPath, inner) === 'known') continue
      folder.folders.delete(name)
      this.drop(innerPath, inner)
    }
    for (const name of names) if (!folder.folders.has(name)) this.visit(path, folder, name)
    return 'known'
  }

  private visit(folderPath: string, folder: Folder, name: string): void {
    const known = folder.files.get(name)
    if (known && this.round % roundsPerMediaLook && !textExtensions.has(extname(name).toLowerCase())) return
    const path = join(folderPath, name)
    if (this.settling.has(path)) return
    const entry = lookAt(path)
    if (entry?.isDirectory()) {
      if (folder.files.delete(name)) this.report('unlink', path)
      this.enter(path, folder, name)
    } else if (entry?.isFile() && (known?.size !== entry.size || known.mtimeMs !== entry.mtimeMs)) {
      if (this.isFirst) folder.files.set(name, { size: entry.size, mtimeMs: entry.mtimeMs })
      else this.settle(path, { folder, name, size: entry.size, sinceMs: Date.now() })
    }
  }

  private enter(path: string, parent: Folder, name: string): void {
    const isLink = lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink()
    const folder = makeFolder(isLink ? realpathSync(path) : join(parent.real, name), parent)
    if (isWithinItself(folder)) return
    parent.folders.set(name, folder)
    this.report('addDir', path)
    this.compare(path, folder)
  }

  private drop(path: string, folder: Folder): void {
    for (const name of folder.files.keys()) this.report('unlink', join(path, name))
    for (const [name, inner] of folder.folders) this.drop(join(path, name), inner)
    this.report('unlinkDir', path)
  }

  private settle(path: string, file: Settling): void {
    this.settling.set(path, file)
    this.settleTimer ??= setInterval(() => this.checkSettling(), settleCheckMs)
  }
  private checkSettling(): void {
    for (const [path, file] of this.settling) {
      const entry = lookAt(path)
      if (entry && entry.size !== file.size) Object.assign(file, { size: entry.size, sinceMs: Date.now() })
      else if (!entry || Date.now() - file.sinceMs >= settledAfterMs) {
        this.settling.delete(path)
        if (!entry) continue
        const { files } = file.folder
        const kind = files.has(file.name) ? 'change' : 'add'
        files.set(file.name, { size: entry.size, mtimeMs: entry.mtimeMs })
        this.report(kind, path)
      }
    }
    if (this.settling.size) return
    clearInterval(this.settleTimer)
    this.settleTimer = undefined
  }
}

/** Reports nothing of what is there already. The answer ends it. */
export function pollTree(root: string, report: Report): () => void {
  const poller = new TreePoller(root, report)
  return () => poller.close()
}
