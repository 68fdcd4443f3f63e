import { discoverFreeShow, probeFreeShow } from '../../services/freeShow/freeShowClient.ts'
import { saveFreeShowSettings } from '../../services/presentationSystems/connectionSettings.ts'
import type { Address, FoundProgram } from '../../services/presentationSystems/records.ts'
import type { FreeShowConnection } from '../editorStore/presentationSystemsSlice.ts'
import type { EditorGet, EditorSet } from '../editorStore/state.ts'
import { createTurns, watchHealth } from './turns.ts'

async function atAddress(address: Address): Promise<FoundProgram | null> {
  const version = await probeFreeShow(address.host, address.port)
  return version && { ...address, version }
}

export function createFreeShowConnection(set: EditorSet, get: EditorGet): FreeShowConnection {
  const beginTurn = createTurns()
  const disconnect = () => {
    beginTurn()
    set({ fsStatus: 'disconnected', fsVersion: null })
  }
  const connect = async (find: (saved: Address) => Promise<FoundProgram | null>) => {
    const turn = beginTurn()
    set({ fsStatus: 'connecting' })
    const found = await find({ host: get().fsHost, port: get().fsPort })
    if (!turn.isCurrent()) return
    if (!found) return set({ fsStatus: 'error', fsVersion: null })
    const { host, port, version } = found
    set({ fsHost: host, fsPort: port, fsStatus: 'connected', fsVersion: version.application })
    saveFreeShowSettings({ host, port })
    watchHealth(turn, () => probeFreeShow(host, port), disconnect)
  }
  return {
    connectToFreeShow: () => connect(atAddress),
    discoverAndConnectFreeShow: () => connect(discoverFreeShow),
    disconnectFromFreeShow: async () => disconnect(),
  }
}
