import { storeFileFilename } from '../../services/projectFolder/fileNames.ts'
import { enqueueKeyedWrite, fileWriteKey } from '../../services/projectFolder/project/fileWriteChain.ts'
import type { ProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import type { EditorGet } from '../editorStore/state.ts'

/** Files that are just getting their place on disk, by id: created, renamed or deleted. */
const moves = new Map<string, Promise<unknown>>()

/** Whoever reads or writes the file waits until the work is done. */
export function holdFileWrites(fileId: string, work: Promise<unknown>): void {
  const settled: Promise<unknown> = Promise.allSettled([moves.get(fileId), work])
  moves.set(fileId, settled)
  void settled.then(() => moves.get(fileId) === settled && moves.delete(fileId))
}

/** When the project closes: on a silent drive they never end, and the next project would wait for them. */
export const forgetFileTurns = (): void => moves.clear()

export const filePlaced = async (fileId: string): Promise<unknown> => moves.get(fileId)
/** Once every file that was created, renamed or deleted until now has its place. */
export const filesPlaced = (): Promise<unknown> => Promise.all(moves.values())

export const inTurnOfPath = <T>(service: ProjectFileService, filename: string, job: () => Promise<T>): Promise<T> =>
  enqueueKeyedWrite(fileWriteKey(`${service.requireProject()}/files/${filename}`), job)

/** Runs a job in the turn of the file's path, wherever the file has moved by then. */
export async function inTurnOfFile(
  get: EditorGet,
  service: ProjectFileService,
  fileId: string,
  job: (filename: string) => Promise<void>,
): Promise<void> {
  for (let isDone = false; !isDone;) {
    await moves.get(fileId)
    const file = get().files.find((one) => one.id === fileId)
    if (!file || service.projectPath === null) return
    const filename = storeFileFilename(file)
    isDone = await inTurnOfPath(service, filename, async () => {
      // Never wait for a move in here: it needs this turn itself.
      if (moves.has(fileId)) return false
      await job(filename)
      return true
    })
  }
}
