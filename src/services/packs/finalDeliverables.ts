import type { StorageBackend } from '../projectFolder/storage/storageBackend.ts'
import { deliverablePathForKind, deliverablesForFileKind, packPsdZipPath, type DeliverableSpec } from './packLayout.ts'

export interface MissingDeliverable extends DeliverableSpec {
  fileId: string
  fileName: string
  fileType: string
  expectedPath: string
}
interface ShippedFile {
  id: string
  name: string
  fileType: string
  /** Those in which it has slides: each has its archive of layered designs. */
  formatIds: readonly string[]
}

export interface DeliverablesCheck {
  /** Nothing that is required is missing. */
  ready: boolean
  missing: MissingDeliverable[]
}

/** Looks on the disk for the finished files that a pack's files ship with. `project` counts from its folder. */
export async function checkFinalDeliverables(
  files: readonly ShippedFile[],
  project: Pick<StorageBackend, 'fileExists'>,
): Promise<DeliverablesCheck> {
  const missing: MissingDeliverable[] = []
  for (const { id: fileId, name: fileName, fileType, formatIds } of files)
    for (const spec of deliverablesForFileKind(fileType)) {
      const expectedPath = deliverablePathForKind(spec.kind, fileName)
      const paths = spec.kind === 'psd' ? formatIds.map((id) => packPsdZipPath(fileName, id)) : [expectedPath]
      const found = await Promise.all(paths.map((path) => project.fileExists(path)))
      if (found.includes(false)) missing.push({ ...spec, fileId, fileName, fileType, expectedPath })
    }
  return { ready: !missing.some(({ required }) => required), missing }
}
