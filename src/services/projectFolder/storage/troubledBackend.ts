import { foldName } from '../fileNames.ts'
import { MemoryStorageBackend } from './memoryStorageBackend.ts'
import { toBytes, type StorageBackend } from './storageBackend.ts'

type Match = string | RegExp
const fits = (path: string, match: Match) => (typeof match === 'string' ? path === match : match.test(path))

/** For tests: a disk that can ignore letter case, refuse chosen files and answer some of them late. */
export class TroubledBackend extends MemoryStorageBackend implements StorageBackend {
  /** These exist and read as nothing, as a locked file or one that waits in a cloud. */
  unreadable: Match[] = []
  failingWrites: Match[] = []
  slow: { match: Match; wait: Promise<void> }[] = []
  /** Every path written, in order. */
  writes: string[] = []
  private readonly ignoreCase: boolean

  constructor({ ignoreCase = false } = {}) {
    super()
    this.ignoreCase = ignoreCase
  }
  private at(path: string) {
    if (!this.ignoreCase) return path
    return this.getAllPaths().find((known) => foldName(known) === foldName(path)) ?? path
  }
  private async waitFor(path: string) {
    for (const { match, wait } of this.slow) if (fits(path, match)) await wait
  }
  override async readFile(path: string) {
    await this.waitFor(path)
    return this.unreadable.some((match) => fits(path, match)) ? null : super.readFile(this.at(path))
  }
  override async readJSON<T>(path: string) {
    const bytes = await this.readFile(path)
    return bytes ? (JSON.parse(new TextDecoder().decode(bytes)) as T) : null
  }
  override async writeFile(path: string, data: Uint8Array | ArrayBuffer | Blob) {
    await this.waitFor(path)
    if (this.failingWrites.some((match) => fits(path, match))) throw new Error(`write refused: ${path}`)
    const bytes = await toBytes(data)
    this.writes.push(path)
    await super.writeFile(this.at(path), bytes)
  }
  override deleteFile(path: string) {
    return super.deleteFile(this.at(path))
  }
  override fileExists(path: string) {
    return super.fileExists(this.at(path))
  }
  /** For a test's own look at the disk. */
  async json<T = Record<string, object>>(path: string): Promise<T> {
    return JSON.parse((await this.textOf(path)) || 'null') as T
  }
  async textOf(path: string): Promise<string> {
    return new TextDecoder().decode((await super.readFile(this.at(path))) ?? undefined)
  }
  text(path: string, content: string): Promise<void> {
    return super.writeFile(path, new TextEncoder().encode(content))
  }
}
