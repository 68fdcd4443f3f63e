/**
 * Files whose whole content this window holds, each with the id that its own JSON has. Only these may be written from
 * the store: the slides of any other file would be an empty or partial list.
 */
const loaded = new Map<string, string>()

/** Before a file is read: until its content is in the store, nothing overwrites it. */
export const beginFileLoad = (fileId: string): void => void loaded.delete(fileId)
/** Once its document or slides are in the store, or when it was made here. */
export const confirmFileLoaded = (fileId: string, storedId = fileId): void => void loaded.set(fileId, storedId)
export const isFileContentConfirmed = (fileId: string): boolean => loaded.has(fileId)
/** The project can know a file by another id than the file itself; under a new one it would count as another file. */
export const storedIdOf = (fileId: string): string => loaded.get(fileId) ?? fileId
/** When another project opens. */
export const forgetLoadedFiles = (): void => loaded.clear()
