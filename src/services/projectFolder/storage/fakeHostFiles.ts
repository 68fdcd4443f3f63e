import { foldName } from '../fileNames.ts'

interface Entry {
  bytes: Uint8Array
  mtime: number
}
const refuse = (message: string) => {
  throw new Error(message)
}

/** For tests: the host's file area over a map of absolute paths. Folders exist while something is in them. */
export class FakeHostFiles {
  readonly files = new Map<string, Entry>()
  readonly folders = new Set<string>()
  /** After so many changes the power fails, and nothing works until it is set anew. */
  changesLeft = Infinity
  private clock = 0
  private readonly ignoreCase: boolean
  constructor({ ignoreCase = false } = {}) {
    this.ignoreCase = ignoreCase
  }

  private at(path: string): string {
    const clean = path.replace(/\/+/g, '/').replace(/\/$/, '')
    if (!this.ignoreCase) return clean
    return [...this.files.keys(), ...this.folders].find((known) => foldName(known) === foldName(clean)) ?? clean
  }
  private spend(): void {
    if (this.changesLeft <= 0) refuse('the power is off')
    this.changesLeft--
  }
  private isFolder = (path: string) =>
    this.folders.has(path) || Array.from(this.files.keys()).some((known) => known.startsWith(`${path}/`))
  private newestBelow(path: string): number {
    const below = Array.from(this.files).filter(([known]) => known.startsWith(`${path}/`))
    return Math.max(0, ...below.map(([, entry]) => entry.mtime))
  }

  put(path: string, content: string | object): void {
    const text = typeof content === 'string' ? content : JSON.stringify(content)
    this.files.set(this.at(path), { bytes: new TextEncoder().encode(text), mtime: ++this.clock })
  }
  json<T = Record<string, unknown>>(path: string): T {
    return JSON.parse(new TextDecoder().decode(this.files.get(this.at(path))?.bytes)) as T
  }

  fs = {
    readFile: async (path: string) => this.files.get(this.at(path))?.bytes ?? null,
    writeFile: async (path: string, bytes: Uint8Array) => {
      this.spend()
      this.files.set(this.at(path), { bytes: new Uint8Array(bytes), mtime: ++this.clock })
    },
    deleteFile: async (path: string) => {
      this.spend()
      this.files.delete(this.at(path))
    },
    exists: async (path: string) => this.files.has(this.at(path)) || this.isFolder(this.at(path)),
    mkdir: async (path: string) => void this.folders.add(this.at(path)),
    rmdir: async (path: string) => this.move(path, null),
    rename: async (from: string, to: string) => {
      if (!(await this.fs.exists(from))) refuse(`missing: ${from}`)
      if (await this.fs.exists(to)) refuse(`taken: ${to}`)
      this.move(from, to)
    },
    moveFile: async (from: string, to: string) => {
      this.spend()
      this.move(from, to)
    },
    readdir: async (path: string) => {
      const prefix = `${this.at(path)}/`
      const below = [...this.files.keys(), ...this.folders].filter((known) => known.startsWith(prefix))
      const names = [...new Set(below.map((known) => known.slice(prefix.length).split('/')[0]!))]
      return names.map((name) => {
        const file = this.files.get(prefix + name)
        const mtime = file?.mtime ?? this.newestBelow(prefix + name)
        return { name, isDirectory: !file, mtime, size: file?.bytes.length ?? 0 }
      })
    },
    stat: async (path: string) => {
      const file = this.files.get(this.at(path))
      if (file) return { size: file.bytes.length, mtime: file.mtime, isDirectory: false }
      if (!this.isFolder(this.at(path))) refuse(`missing: ${path}`)
      return { size: 0, mtime: this.newestBelow(this.at(path)), isDirectory: true }
    },
    addAllowedPath: async () => {},
  }

  private move(from: string, to: string | null): void {
    const source = this.at(from)
    for (const [path, entry] of Array.from(this.files)) {
      if (path !== source && !path.startsWith(`${source}/`)) continue
      this.files.delete(path)
      if (to !== null) this.files.set(to + path.slice(source.length), entry)
    }
    for (const folder of Array.from(this.folders)) {
      if (folder !== source && !folder.startsWith(`${source}/`)) continue
      this.folders.delete(folder)
      if (to !== null) this.folders.add(to + folder.slice(source.length))
    }
  }
}
