import { readSettingsFile, settingsPathOf, writeSettingsFile } from '../app/settingsFiles.ts'
import { onWorkspaceRootChanged } from '../app/workspaceRoot.ts'
import { isRecord } from '../../model/equality.ts'
import { countAsWrite } from '../projectFolder/project/fileWriteChain.ts'
import { withKeyLock } from '../projectFolder/project/projectPathLock.ts'
import { UnreadableFileError } from '../projectFolder/project/swatchesFile.ts'
import { parseRecord } from '../projectFolder/storage/readRecord.ts'
import type { Schedule, ScheduleRun } from './schedules.ts'

interface ScheduleRegistry {
  schedules: Schedule[]
}
const fileName = 'schedules.json'
const channelName = 'hesk-schedules'
const listeners = new Set<() => void>()
let cached: Schedule[] | null = null
let channel: BroadcastChannel | null = null

/** Null for a file that is no registry. */
async function readRegistry(): Promise<ScheduleRegistry | null> {
  const bytes = await readSettingsFile(fileName)
  const registry = bytes ? parseRecord<ScheduleRegistry>(bytes) : { schedules: [] }
  return Array.isArray(registry?.schedules) ? { ...registry, schedules: registry.schedules.filter(isRecord) } : null
}

export const loadScheduleRegistry = (): Promise<Schedule[]> =>
  withKeyLock(fileName, async () => {
    if (cached) return cached
    const registry = await readRegistry()
    if (!registry)
      console.warn(
        `[scheduleStore] schedules.json at ${await settingsPathOf(fileName)} is malformed — using empty registry without overwriting.`,
      )
    return (cached = registry?.schedules ?? [])
  })

const readAnew = () => void withKeyLock(fileName, async () => publish(null))
/** Only the main editor plays schedules, and a second one can change them. */
function otherWindows(): BroadcastChannel {
  if (!channel) {
    channel = new BroadcastChannel(channelName)
    channel.onmessage = readAnew
  }
  return channel
}

export function subscribeSchedules(listener: () => void): () => void {
  otherWindows()
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
function publish(schedules: Schedule[] | null): void {
  cached = schedules
  for (const listener of Array.from(listeners)) listener()
}

const changeSchedules = (change: (schedules: Schedule[]) => Schedule[]): Promise<void> =>
  countAsWrite(
    withKeyLock(fileName, async () => {
      const registry = await readRegistry()
      if (!registry) throw new UnreadableFileError(await settingsPathOf(fileName))
      const schedules = change(registry.schedules)
      await writeSettingsFile(fileName, { ...registry, schedules })
      publish(schedules)
      otherWindows().postMessage(null)
    }),
  )

/** What the engine noted while the editor was open stays. */
export const saveSchedule = (saved: Schedule): Promise<void> =>
  changeSchedules((schedules) =>
    schedules.some(({ id }) => id === saved.id)
      ? schedules.map((one) => (one.id === saved.id ? { ...saved, lastRun: one.lastRun } : one))
      : [...schedules, saved],
  )
export const deleteSchedule = (scheduleId: string): Promise<void> =>
  changeSchedules((schedules) => schedules.filter(({ id }) => id !== scheduleId))
export const recordLastRun = (scheduleId: string, lastRun: ScheduleRun): Promise<void> =>
  changeSchedules((schedules) => schedules.map((one) => (one.id === scheduleId ? { ...one, lastRun } : one)))

onWorkspaceRootChanged(readAnew)
