import { readSettingsFile, writeSettingsFile } from '../../app/settingsFiles.ts'
import { toastService } from '../../app/toastService.ts'
import { onWorkspaceRootChanged } from '../../app/workspaceRoot.ts'
import type { EditorDocument } from '../../../model/records.ts'

/**
 * A linked document is in no project. What was last fetched of it, and what was typed and highlighted in it since, is
 * kept here: for a Sunday without a network, and for the next start.
 */
const fileNameOf = (linkId: string) => `docBodies/${linkId.replace(/[^\w-]/g, '_')}.json`
const held = new Map<string, EditorDocument | null>()
const unwritten = new Set<string>()
let writes: Promise<unknown> = Promise.resolve()
onWorkspaceRootChanged(() => {
  held.clear()
  unwritten.clear()
})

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
  writes = writes.then(async () => {
    // A newer one is waiting.
    if (held.get(linkId) !== document) return
    try {
      await writeSettingsFile(fileNameOf(linkId), document ?? {})
      unwritten.delete(linkId)
    } catch (error) {
      console.error('[docBodyCache] not written:', error)
      if (document && !unwritten.has(linkId))
        toastService.error(`Your changes to "${document.name}" could not be kept on this computer.`)
      unwritten.add(linkId)
    }
  })
}

/** Tries again what failed before. False when a copy is still not on the disk. */
export async function workingCopiesWritten(): Promise<boolean> {
  for (const linkId of unwritten) if (held.has(linkId)) keepWorkingCopy(linkId, held.get(linkId)!)
  await writes
  return !unwritten.size
}
