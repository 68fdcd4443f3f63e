import { readPageSettings } from '../../../bridge/pageSettings.ts'
import { createSnapshot } from '../../services/collab/snapshot.ts'

const shown = createSnapshot(readPageSettings(globalThis.location?.search).isSecondEditor)
/** Whether the co-editing panel lies over the window. It is loaded only then; a second editor is there to join. */
export const collabPanel = {
  isOpen: shown.get,
  subscribe: shown.subscribe,
  toggle: (): void => shown.set(!shown.get()),
  close: (): void => shown.set(false),
}
