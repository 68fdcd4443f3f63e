export interface StorageEntry {
  name: string
  type: 'file' | 'directory'
}

/**
 * What every place that can hold a project offers. Paths are relative, with "/" between segments. The operations
 * marked optional are tested for before use; without them the caller does less.
 */
export interface StorageBackend {
  /** Null when the file does not exist. */
  readFile(path: string): Promise<Uint8Array<ArrayBuffer> | null>
  /** A film, say, without all of it in memory; null where `readFile` does as well. */
  openLargeFile?(path: string): Promise<Blob | null>
  /** Creates missing parent folders. */
  writeFile(path: string, data: Uint8Array | ArrayBuffer | Blob): Promise<void>
  /** A missing file is no error. */
  deleteFile(path: string): Promise<void>
  fileExists(path: string): Promise<boolean>
  readJSON<T = unknown>(path: string): Promise<T | null>
  writeJSON(path: string, value: unknown): Promise<void>
  createDirectory?(path: string): Promise<void>
  deleteDirectory?(path: string): Promise<void>
  directoryExists?(path: string): Promise<boolean>
  renameDirectory?(from: string, to: string): Promise<void>
  /** Empty for a missing folder. */
  listDirectory?(path: string): Promise<StorageEntry[]>
  /** The path as the host's file system knows it. */
  getAbsolutePath?(path: string): string
  /** True when what was read last is another computer's, written since this one read or wrote the file. */
  isForeign?(path: string): boolean
  watch?(path: string): Promise<void>
  unwatch?(path: string): Promise<void>
}

/** A write that would have replaced what another computer wrote since the file was read here. The next read has that. */
export class ChangedElsewhereError extends Error {
  constructor(path: string) {
    super(`"${path}" was changed on another computer`)
  }
}

/** No leading, trailing or doubled "/", no "." segments; "\" counts as "/". */
export const normalizeStoragePath = (path: string): string =>
  path
    .replaceAll('\\', '/')
    .split('/')
    .filter((segment) => segment && segment !== '.')
    .join('/')

export const hasParentSegment = (path: string): boolean => path.replaceAll('\\', '/').split('/').includes('..')
export const joinStoragePath = (...parts: string[]): string => normalizeStoragePath(parts.join('/'))

export const toBytes = async (data: Uint8Array | ArrayBuffer | Blob): Promise<Uint8Array<ArrayBuffer>> =>
  data instanceof Blob
    ? new Uint8Array(await data.arrayBuffer())
    : data instanceof Uint8Array
      ? new Uint8Array(data)
      : new Uint8Array(data.slice(0))

export const jsonText = (value: unknown): string => JSON.stringify(value, null, 2)
export const jsonBlob = (value: unknown): Blob => new Blob([jsonText(value)], { type: 'application/json' })
