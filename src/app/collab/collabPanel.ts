import { createSnapshot } from '../../services/collab/snapshot.ts'

const shown = createSnapshot(false)
/** Whether the co-editing panel lies over the window. It is loaded only then. */
export const collabPanel = {
  isOpen: shown.get,
  subscribe: shown.subscribe,
  toggle: (): void => shown.set(!shown.get()),
  close: (): void => shown.set(false),
}
