import { readLocal, writeLocal } from '../app/localValues.ts'

const key = 'hesk-editor-live-collaboration'
let enabled = readLocal<boolean>(key) !== false

/** While it is off, no document feeds the editor: the store holds the layers alone. */
export const isLiveCollabEnabled = (): boolean => enabled
/** The editor changes it through `switchLiveCollab`, which also attaches or detaches the open file. */
export function storeLiveCollabEnabled(next: boolean): void {
  enabled = next
  writeLocal(key, next)
}
