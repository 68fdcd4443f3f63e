import { readSettingsFile, writeSettingsFile } from '../../app/settingsFiles.ts'
import { toastService } from '../../app/toastService.ts'
import { onWorkspaceRootChanged } from '../../app/workspaceRoot.ts'
import type { EditorDocument } from '../../projectFolder/model/records.ts'

/**
 * A linked document is in no project. What was last fetched of it, and what was typed and highlighted in it since, is
 * kept here: for a Sunday without a network, and for the next start.
 */
const fileNameOf = (linkId: string) => `docBodies/${linkId.replace(/[^\w-]/g, '_')}.json`
const held = new Map<string, EditorDocument | null>()
let writes: Promise<unknown> = Promise.resolve()
onWorkspaceRootChanged(() => held.clear())

export async function readWorkingCopy(linkId: string): Promise<EditorDocument | null> {
  if (held.has(linkId)) return held.get(linkId)!
  const bytes = await readSettingsFile(fileNameOf(linkId))
  try {
    const copy = bytes && (JSON.parse(new TextDecoder().decode(bytes)) as Partial<EditorDocument>)
    return copy?.content ? (copy as EditorDocument) : null
  } catch (error) {
    console.warn(`[docBodyCache] the copy of link ${linkId} is damaged`, error)
    return null
  }
}

/** Null forgets it. */
export function keepWorkingCopy(linkId: string, document: EditorDocument | null): void {
  held.set(linkId, document)
  writes = writes
    .then(() => (held.get(linkId) === document ? writeSettingsFile(fileNameOf(linkId), document ?? {}) : undefined))
    .catch((error: unknown) => {
      console.error('[docBodyCache] not written:', error)
      if (document) toastService.error(`Your changes to "${document.name}" could not be kept on this computer.`)
    })
}
export const workingCopiesWritten = (): Promise<unknown> => writes
