import {
  readPPConnectionSettings,
  recordConnectionOutcome,
  savePPConnectionSettings,
} from '../../services/presentationSystems/connectionSettings.ts'
import type { FoundProgram } from '../../services/presentationSystems/records.ts'
import {
  discoverProPresenter,
  logDiscoveryStep,
  probeProPresenter,
} from '../../services/proPresenter/network/discovery.ts'
import type { ProPresenterConnection } from '../editorStore/presentationSystemsSlice.ts'
import type { EditorGet, EditorSet } from '../editorStore/state.ts'
import { createTurns, watchHealth, type Turn } from './turns.ts'

const savedAddressLimitMs = 1200
const backOffMs = [2000, 5000, 15_000, 30_000, 60_000]
const notScanning = { ppScanning: false, ppScanPort: null }

export class ProPresenterConnector implements ProPresenterConnection {
  private readonly beginTurn = createTurns()
  private readonly set: EditorSet
  private readonly get: EditorGet

  constructor(set: EditorSet, get: EditorGet) {
    this.set = set
    this.get = get
  }

  async attemptLaunchConnect(): Promise<void> {
    const turn = this.beginTurn()
    await this.searchAndConnect(turn, true)
    if (!turn.isCurrent() || this.get().ppStatus !== 'error') return
    this.set({ ppStatus: 'reconnecting' })
    this.scheduleReconnect(turn, 0)
  }

  discoverAndConnect({ silent = false } = {}): Promise<void> {
    return this.searchAndConnect(this.beginTurn(), silent)
  }

  async connectToProPresenter(): Promise<void> {
    const turn = this.beginTurn()
    this.set({ ppStatus: 'connecting', ppSilentSearch: false, ...notScanning })
    const { ppHost: host, ppPort: port } = this.get()
    const version = await probeProPresenter(host, port)
    this.conclude(turn, version && { host, port, version })
  }

  async disconnectFromProPresenter(): Promise<void> {
    this.beginTurn()
    this.set({ ppStatus: 'disconnected', ppVersion: null, ppLibraries: [], ppSilentSearch: false, ...notScanning })
  }

  private async searchAndConnect(turn: Turn, isSilent: boolean): Promise<void> {
    this.set({ ppStatus: 'connecting', ppSilentSearch: isSilent })
    this.conclude(turn, await this.search(turn))
  }

  private async search(turn: Turn): Promise<FoundProgram | null> {
    this.set({ ppScanning: true, ppScanPort: null })
    const { ppHost: host, ppPort: port } = this.get()
    const startedAt = performance.now()
    const version = await probeProPresenter(host, port, savedAddressLimitMs)
    logDiscoveryStep({ rung: 'saved', host, port, isConnected: version !== null, startedAt })
    if (version) return { host, port, version }
    recordConnectionOutcome(host, port, 'failed')
    if (!turn.isCurrent()) return null
    return discoverProPresenter((ppScanPort) => {
      // Nobody sees the port of a silent search, and every change of the store wakes all who listen to it.
      if (turn.isCurrent() && !this.get().ppSilentSearch) this.set({ ppScanPort })
    })
  }

  private conclude(turn: Turn, found: FoundProgram | null): void {
    if (!turn.isCurrent()) return
    if (!found) return this.set({ ppStatus: 'error', ppVersion: null, ...notScanning })
    const { host, port, version } = found
    const stored = readPPConnectionSettings()
    const autoConnect = stored.autoConnect || !stored.autoConnectExplicit
    this.set({ ppHost: host, ppPort: port, ppAutoConnect: autoConnect, ppSilentSearch: false, ...notScanning })
    this.set({ ppStatus: 'connected', ppVersion: version.application })
    savePPConnectionSettings({ host, port, autoConnect })
    recordConnectionOutcome(host, port, 'connected')
    const reconnect = () => {
      this.set({ ppStatus: 'reconnecting', ppVersion: null })
      this.scheduleReconnect(turn, 0)
    }
    watchHealth(turn, () => probeProPresenter(host, port), reconnect)
    void this.get().loadPPLibraries()
  }

  /** A lost connection is sought for ever; only the search at launch gives up. */
  private scheduleReconnect(turn: Turn, step: number): void {
    turn.after(backOffMs[Math.min(step, backOffMs.length - 1)]!, async () => {
      const startedAt = performance.now()
      const found = await this.search(turn)
      if (!turn.isCurrent()) return
      logDiscoveryStep({ rung: 'reconnect', ...found, isConnected: found !== null, startedAt })
      if (found) return this.conclude(turn, found)
      if (this.get().ppSilentSearch && step + 1 >= backOffMs.length) return this.disconnectFromProPresenter()
      this.set(notScanning)
      this.scheduleReconnect(turn, step + 1)
    })
  }
}
