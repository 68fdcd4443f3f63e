import { readPageSettings } from '../../../bridge/pageSettings.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { useEditorStore } from '../useEditorStore.ts'

const findLibraryAfterMs = 1000
const connectAfterMs = 1500

function whyNotProPresenter(): string | null {
  if (!hasHost()) return 'not running in the desktop app'
  // A test must not take hold of the ProPresenter that its developer has open.
  if (readPageSettings(location.search).automation) return 'driven by a test'
  return useEditorStore.getState().ppAutoConnect ? null : 'autoConnect disabled'
}

async function connect(): Promise<void> {
  const state = useEditorStore.getState()
  if (hasHost() && state.fsAutoConnect && state.fsStatus === 'disconnected') void state.discoverAndConnectFreeShow()
  const reason = whyNotProPresenter()
  if (reason) {
    const { logDiscoveryStep } = await import('../../services/proPresenter/network/discovery.ts')
    logDiscoveryStep({ rung: 'skipped', reason })
  } else if (state.ppStatus === 'disconnected') await state.attemptLaunchConnect()
}

/** Once for the window, and late enough to leave the first screen alone. */
export function connectAtLaunch(): void {
  if (hasHost()) setTimeout(() => void useEditorStore.getState().resolvePPLibraryPath(), findLibraryAfterMs)
  setTimeout(() => void connect(), connectAfterMs)
}
