import type { WebsocketProvider } from 'y-websocket'
import type * as Y from 'yjs'
import { documentMapOf } from '../../services/collabDocument/manifest.ts'
import type { HeskFile, StoreFile } from '../../model/records.ts'
import { getCollabDocument } from '../collabDocument/documentRegistry.ts'
import { patchFile } from '../saving/fileActions.ts'
import { useEditorStore } from '../useEditorStore.ts'

/** What the editor's record of a file holds of it, beside its name and its slides. */
export const sharedFileFields = [
  'themeId',
  'page',
  'arrangements',
  'song',
  'timeline',
  'presentationSettings',
  'derivedFrom',
  'script',
] as const satisfies (keyof StoreFile & keyof HeskFile)[]

/**
 * Notes which of a file's own fields others change: its name, its theme, its arrangements. Saving takes these from the
 * editor's record of the file, which would undo them.
 */
export function watchPeerFields(fileId: string, doc: Y.Doc, provider: WebsocketProvider) {
  const changed = new Set<string>()
  const observe = (events: Y.YEvent<Y.AbstractType<unknown>>[], { origin }: Y.Transaction) => {
    if (origin !== provider) return
    for (const { path, keys } of events)
      for (const key of path.length ? [String(path[0])] : keys.keys()) changed.add(key)
  }
  documentMapOf(doc).observeDeep(observe)
  return {
    /** Brings them into the editor's record of the file. */
    take(): void {
      const cdoc = getCollabDocument(fileId)
      const keys = new Set(changed)
      changed.clear()
      const { getState: get, setState: set } = useEditorStore
      const file = get().files.find((one) => one.id === fileId)
      if (cdoc?.doc !== doc || !file) return
      const meta = cdoc.getDocumentMeta()
      const patch = Object.fromEntries(sharedFileFields.filter((key) => keys.has(key)).map((key) => [key, meta[key]]))
      if (Object.keys(patch).length) patchFile({ set, get }, fileId, patch)
      if (keys.has('name') && meta.name && meta.name !== file.name) get().renameFile(fileId, meta.name)
    },
    stop: () => documentMapOf(doc).unobserveDeep(observe),
  }
}
