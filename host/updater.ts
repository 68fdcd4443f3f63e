import { join } from 'node:path'
import type { UpdateChannel, UpdateState } from '../bridge/areas/app.ts'
import { desktopApi } from '../bridge/contract.ts'
import { createFileLogger, type FileLogger } from './fileLogger.ts'
import type { Host } from './host.ts'
import { readVersion } from './ipc/appHandlers.ts'
import { sendIfAlive } from './ipc/router.ts'
import { readStateFile, writeStateFile } from './stateFile.ts'
import { nextUpdateState, type UpdateEvent } from './updateState.ts'

const firstCheckMs = 15_000
const checkEveryMs = 14_400_000

/** Finds, verifies and downloads releases of an installed program. A program that runs from its source has none. */
export interface UpdateFacility {
  start(log: FileLogger, onEvent: (event: UpdateEvent) => void): void
  useChannel(channel: UpdateChannel, options: { allowDowngrade: boolean }): void
  /** Begins the download by itself. */
  check(): Promise<{ version: string; isDownloading: boolean } | null>
  /** Called when every service has ended. */
  install(options: { restart: boolean }): Promise<void>
}

const channelFile = (userDataFolder: string) => join(userDataFolder, 'update-settings.json')
export function getUpdateChannel(userDataFolder: string): UpdateChannel {
  const stored = readStateFile(channelFile(userDataFolder)) as { channel?: unknown } | null | undefined
  return stored?.channel === 'beta' ? 'beta' : 'latest'
}
export const persistUpdateChannel = (userDataFolder: string, channel: UpdateChannel): void =>
  writeStateFile(channelFile(userDataFolder), { channel })

type UpdaterHost = Pick<Host, 'router' | 'userDataFolder' | 'mainWindow' | 'atShutdown' | 'leave'>

function followFacility(host: UpdaterHost, facility: UpdateFacility, version: string) {
  const { userDataFolder, mainWindow } = host
  const log = createFileLogger(join(userDataFolder, 'logs', 'updater.log'), '[Updater]')
  let state: UpdateState = { status: 'idle' }
  let restart = false

  const applyChannel = (channel: UpdateChannel) =>
    // Whoever leaves the test versions gets the latest release, though its number may be lower.
    facility.useChannel(channel, { allowDowngrade: channel === 'latest' && version.includes('-') })
  const checkQuietly = () =>
    void facility.check().catch((error: Error) => log.warn(`update check failed: ${error.message}`))

  facility.start(log, (event) => {
    const next = nextUpdateState(state, event)
    if (next === state) return
    state = next
    sendIfAlive(mainWindow(), desktopApi.updater.onState, state)
  })
  applyChannel(getUpdateChannel(userDataFolder))
  const timers = [setTimeout(checkQuietly, firstCheckMs), setInterval(checkQuietly, checkEveryMs)]
  for (const timer of timers) timer.unref()
  host.atShutdown('update', async () => {
    for (const timer of timers) clearTimeout(timer)
    if (state.status === 'ready') await facility.install({ restart })
  })
  return {
    state: () => state,
    check: () => facility.check(),
    changeChannel(channel: UpdateChannel) {
      applyChannel(channel)
      checkQuietly()
    },
    async restartAndInstall() {
      if (state.status !== 'ready') return
      restart = true
      // A person who declines goes on working, and gets the update at the end of the day.
      restart = await host.leave()
    },
  }
}

export function initAutoUpdater(host: UpdaterHost, facility: UpdateFacility | null = null): void {
  const { router, userDataFolder } = host
  const { updater } = desktopApi
  const version = readVersion()
  const updates = facility && followFacility(host, facility, version)

  router.handle(updater.getState, () => ({
    version,
    channel: getUpdateChannel(userDataFolder),
    updatesAvailable: updates !== null,
    update: updates?.state() ?? { status: 'idle' as const },
  }))
  router.handle(updater.setChannel, (_from, wanted) => {
    const channel = wanted === 'beta' ? 'beta' : 'latest'
    persistUpdateChannel(userDataFolder, channel)
    updates?.changeChannel(channel)
  })
  router.handle(updater.checkNow, async () => {
    const found = await updates?.check()
    return { available: found?.isDownloading ?? false, version: found?.version ?? version }
  })
  router.handle(updater.restartAndInstall, () => updates?.restartAndInstall())
}
