import { readLocal, readLocalText, removeLocal, writeLocal, writeLocalText } from '../app/localValues.ts'
import type { Address, BackendType } from './records.ts'

export interface ConnectionSettings extends Address {
  autoConnect: boolean
}
interface StoredProPresenterSettings extends ConnectionSettings {
  /** The user chose `autoConnect` themselves. */
  autoConnectExplicit: boolean
  libraryPath: string | null
}
interface RememberedPort {
  port: number
  consecutiveFailures: number
}

export const defaultProPresenterPort = 1025
export const defaultFreeShowPort = 5506
const proPresenterKey = 'pp_connection_settings'
const freeShowKey = 'fs_connection_settings'
const backendKey = 'ctrl_backend_type'
const portKey = (host: string) => `pp_remembered_port:${host}`
const failuresToForget = 2

const storedProPresenter = () => readLocal<Partial<StoredProPresenterSettings>>(proPresenterKey) ?? {}

export function readPPConnectionSettings(): StoredProPresenterSettings {
  const {
    host = 'localhost',
    port,
    autoConnect = true,
    autoConnectExplicit = false,
    libraryPath,
  } = storedProPresenter()
  return {
    host,
    port: readLocal<RememberedPort>(portKey(host))?.port ?? port ?? defaultProPresenterPort,
    autoConnect,
    autoConnectExplicit,
    libraryPath: libraryPath ?? null,
  }
}
export const savePPConnectionSettings = (change: Partial<StoredProPresenterSettings>): void =>
  void writeLocal(proPresenterKey, { ...storedProPresenter(), ...change })

export function recordConnectionOutcome(host: string, port: number, outcome: 'connected' | 'failed'): void {
  if (outcome === 'connected') return void writeLocal(portKey(host), { port, consecutiveFailures: 0 })
  const remembered = readLocal<RememberedPort>(portKey(host))
  if (remembered?.port !== port) return
  const consecutiveFailures = remembered.consecutiveFailures + 1
  if (consecutiveFailures >= failuresToForget) removeLocal(portKey(host))
  else writeLocal(portKey(host), { port, consecutiveFailures })
}

export const readFreeShowSettings = (): ConnectionSettings => ({
  host: 'localhost',
  port: defaultFreeShowPort,
  autoConnect: false,
  ...readLocal<Partial<ConnectionSettings>>(freeShowKey),
})
export const saveFreeShowSettings = (change: Partial<ConnectionSettings>): void =>
  void writeLocal(freeShowKey, { ...readLocal<object>(freeShowKey), ...change })

export const readBackendType = (): BackendType =>
  readLocalText(backendKey) === 'freeshow' ? 'freeshow' : 'propresenter'
export const saveBackendType = (type: BackendType): void => writeLocalText(backendKey, type)
