import type { OutputDestination, ScreenHealthRow } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { hasStaleRepeaterBakes } from '../../../layers/repeater.ts'
import { rendererPorts } from '../../../renderer/ports.ts'
import { jsonValuesEqual } from '../../../model/equality.ts'
import { lastRecoveryEvent, LIVE_OUTPUT_SURFACE, onRecoveryEvent } from '../../output/deviceRecovery.ts'
import { isAnythingOnAir } from '../air/repost.ts'
import { findDestination, listDestinations, ovcArmDestination, ovcDisarmDestination } from '../outputs/destinations.ts'
import { consolePorts } from '../ports.ts'
import {
  buildOutputHealthRow,
  buildPreviewHealthRow,
  buildReceiverHealthRow,
  buildSiteHealthRow,
  hasFrameHeartbeat,
  isLiveSnapshotThemeStale,
} from './screenHealth.ts'

const { getState, setState, subscribe } = useEditorStore

const timing = { tickMs: 1000, selfHealAfterMs: 8000 }
const SITE_PROJECT_NAME = 'Website'

interface OutputRecord {
  lastFrameAt?: number
  armedSince?: number
  wasHealed?: boolean
}
const records = new Map<string, OutputRecord>()
function recordOf(id: string): OutputRecord {
  if (!records.has(id)) records.set(id, {})
  return records.get(id)!
}

export const screenHealthNoteActivity = (id: string): void => void (recordOf(id).lastFrameAt = Date.now())
/** Who turns an output on by hand gives it another chance to heal. */
export const screenHealthNoteArmed = (id: string): void => void (recordOf(id).wasHealed = false)
export const screenHealthClear = (id: string): void => void records.delete(id)

async function restart(id: string): Promise<void> {
  await ovcDisarmDestination(id, { silent: true })
  if (findDestination(id)?.armedIntent) await ovcArmDestination(id, { silent: true })
}

function checkOutput(destination: OutputDestination, now: number): ScreenHealthRow[] {
  const { id, kind, status } = destination
  const record = recordOf(id)
  record.armedSince = status === 'armed' ? (record.armedSince ?? now) : undefined
  const audioFlowing = consolePorts.outputs.isAudioFlowing(id)
  const row = buildOutputHealthRow(destination, { lastFrameAt: record.lastFrameAt, now, audioFlowing })
  const sinceArmedMs = now - (record.armedSince ?? now)
  if (kind === 'ndi' && row?.stalled && !record.wasHealed && sinceArmedMs >= timing.selfHealAfterMs) {
    record.wasHealed = true
    rendererPorts.health.record('ndi.selfHeal', { id, sinceArmedMs })
    void restart(id)
  }
  return row ? [row] : []
}

function checkSite(): ScreenHealthRow {
  const { currentProjectName, layers, swatches } = getState()
  const registered = currentProjectName === SITE_PROJECT_NAME
  return buildSiteHealthRow({ registered, anyStale: registered && hasStaleRepeaterBakes(layers, (id) => swatches[id]) })
}

export function screenHealthRecompute(now = Date.now()): void {
  const phase = lastRecoveryEvent(LIVE_OUTPUT_SURFACE)?.phase ?? 'ready'
  const { phone, tv, themeId } = consolePorts.audience.receivers()
  const isThemeStale = isLiveSnapshotThemeStale(themeId)
  const rows = [
    buildPreviewHealthRow({ hasLiveContent: isAnythingOnAir(), healthy: phase === 'ready' }),
    ...listDestinations().flatMap((destination) => checkOutput(destination, now)),
    buildReceiverHealthRow('phones', phone, isThemeStale),
    buildReceiverHealthRow('tv', tv, isThemeStale),
    checkSite(),
  ]
  if (!jsonValuesEqual(rows, getState().screenHealthRows)) setState({ screenHealthRows: rows })
}

const isWatchedByClock = () =>
  consolePorts.audience.isLive() ||
  listDestinations().some(({ kind, status }) => status === 'armed' && hasFrameHeartbeat(kind))

/** Keeps the rows true. The clock runs only while something is on whose failure nobody reports. Answers the end. */
export function screenHealthStartTicking(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const check = () => {
    screenHealthRecompute()
    clearTimeout(timer)
    if (isWatchedByClock()) timer = setTimeout(check, timing.tickMs)
  }
  const stops = [
    onRecoveryEvent(check),
    subscribe((state, before) => {
      const isSite = state.currentProjectName === SITE_PROJECT_NAME
      const hasChanged =
        state.ovcWorkspace !== before.ovcWorkspace ||
        state.ctrlActiveRenderState !== before.ctrlActiveRenderState ||
        state.currentProjectName !== before.currentProjectName ||
        (isSite && (state.layers !== before.layers || state.swatches !== before.swatches))
      if (hasChanged) queueMicrotask(check)
    }),
    () => clearTimeout(timer),
  ]
  const screenHealthStopTicking = () => stops.forEach((stop) => stop())
  check()
  return screenHealthStopTicking
}
