import { vi } from 'vitest'

interface Relay {
  token: string
  start(): Promise<number>
  status(): { rooms: { roomId: string; clients: number }[] }
}
/** Windows opened afterwards reach this relay. */
export function connectWindows(relay: Relay, socket: unknown): void {
  vi.stubGlobal('WebSocket', socket)
  vi.stubGlobal('desktopAPI', {
    collab: {
      start: async (roomId: string) => ({ port: await relay.start(), roomId, token: relay.token }),
      status: async () => relay.status(),
    },
  })
}

/** An editor window of its own: another copy of every module, as another page has. */
export async function openWindow() {
  vi.resetModules()
  const fixture = await import('../saving/savingFixture.ts')
  const session = await import('./session.ts')
  const { collabStatus, setFollowEnabled } = await import('./currentSession.ts')
  const { forgetCollabDocument, getCollabDocument } = await import('../collabDocument/documentRegistry.ts')
  const { switchLiveCollab } = await import('../collabDocument/liveCollabSwitch.ts')
  const { saveState } = await import('../saving/saveState.ts')
  const { openCollabSharedFile } = await import('./sharedFile.ts')
  const rooms = {
    ...(await import('./fileRooms.ts')),
    ...(await import('../../services/collab/relayConnection.ts')),
  }
  const { inProjectTurn, openPlace } = await import('../projectFolder/openProject.ts')
  const { hostWatchTiming } = await import('./hostWatch.ts')
  const { describeUnsaved } = await import('../saving/leaveProject.ts')
  const { saveTiming } = await import('../saving/autoSave.ts')
  const { editorTuning } = await import('../editorStore/constants.ts')
  saveTiming.delayMs = 100
  hostWatchTiming.graceMs = 50
  editorTuning.historyMergeMs = 0
  const { getState } = fixture
  const words = () => getState().layers.map((layer) => layer.text?.content)
  const parts = {
    collabStatus,
    setFollowEnabled,
    getCollabDocument,
    forgetCollabDocument,
    switchLiveCollab,
    saveState,
    describeUnsaved,
    rooms,
  }
  return { ...fixture, ...session, ...parts, openCollabSharedFile, inProjectTurn, openPlace, words }
}
export type Window = Awaited<ReturnType<typeof openWindow>>
