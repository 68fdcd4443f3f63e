import type { ContentPick } from '../../hooks/editorStore/audienceRecords.ts'
import type { OutputDestination } from '../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { changeDestination, listDestinations } from '../../presenting/console/forAudience/index.ts'
import { getSignedInUser } from '../../services/account/index.ts'
import { errorText } from '../../services/app/errorText.ts'
import {
  assignContentToDevice,
  assignSessionToDevice,
  listDevices,
  normalizeOrvaneDevices,
} from '../../services/orvane/client/index.ts'
import {
  isSessionLive,
  isViewer,
  logFailure,
  ovEnsureToken,
  serviceAccess,
  syncActiveOrgIdentity,
} from '../session/access.ts'
import { ovRepublishIfContentChanged } from '../session/broadcast.ts'
import { ovSetBroadcasting } from '../session/lifecycle.ts'
import { deviceIdOf, listArmedScreens, pushCurrentScreenSets } from './screenSet.ts'
import { NOT_CONNECTED, noteAssignedContent, ovcSendContentToScreen } from './publishContent.ts'

const { getState, setState } = useEditorStore

export async function ovRefreshDevices(): Promise<void> {
  const fail = (ovDevicesError: string) => setState({ ovDevicesStatus: 'error', ovDevicesError })
  setState({ ovDevicesStatus: 'loading', ovDevicesError: null })
  if (!getState().ovToken && !getSignedInUser()) return fail('Sign in to Hesk Editor to see your paired screens.')
  if (!(await ovEnsureToken({ isQuiet: true }))) return fail("Couldn't connect to Orvane.")
  try {
    setState({
      ovDevices: normalizeOrvaneDevices((await listDevices(serviceAccess())).devices),
      ovDevicesStatus: 'ready',
    })
  } catch (error) {
    logFailure('[ov] device list refresh failed:')(error)
    fail(errorText(error))
  }
}

function ovRuntimeScreensChanged(): void {
  void ovRepublishIfContentChanged()
  pushCurrentScreenSets()
}

/** Answers what the destination keeps while it is on. */
export async function armAudienceDestination(destination: OutputDestination): Promise<Record<string, unknown> | void> {
  const isBroadcast = destination.kind === 'broadcast'
  if (!isSessionLive())
    throw new Error(
      isBroadcast
        ? 'No live Orvane session — start one first'
        : 'Go live first, or send this screen something to play on its own',
    )
  if (isViewer()) throw new Error('The host Mac runs the phones and paired screens')
  if (isBroadcast) return void ovSetBroadcasting(true)
  const { id: sessionId, name: title } = getState().ovSession!
  await assignSessionToDevice(serviceAccess(), deviceIdOf(destination), { sessionId, title })
  void syncActiveOrgIdentity()
  // Once it counts as on, the snapshot needs its format.
  setTimeout(ovRuntimeScreensChanged)
  return { assignedSessionId: sessionId, assignedAt: Date.now() }
}

export function disarmAudienceDestination({ id, kind }: OutputDestination): void {
  const hasOther = listDestinations().some((one) => one.kind === 'broadcast' && one.status === 'armed' && one.id !== id)
  if (kind === 'broadcast' && !hasOther) void ovSetBroadcasting(false)
}

const clearScreenContent = (deviceId: string) =>
  assignContentToDevice(serviceAccess(), deviceId, []).catch((cause: unknown) => {
    throw new Error("Couldn't clear the screen.", { cause })
  })
export async function ovcClearScreenContent(deviceId: string): Promise<void> {
  if (!(await ovEnsureToken())) throw new Error(NOT_CONNECTED)
  await clearScreenContent(deviceId)
  noteAssignedContent(deviceId, { presentationIds: [], names: [], notified: true })
}

/** What the screen plays between sessions. It gets it at once, unless it is showing one. */
export function ovcSetDeviceIdleContent(screen: OutputDestination, pick: ContentPick | null): void {
  changeDestination(screen.id, ({ opts: { idleContent: _before, ...opts }, ...rest }) => ({
    ...rest,
    opts: pick ? { ...opts, idleContent: pick } : opts,
  }))
  const isShowingSession = isSessionLive() && screen.status === 'armed'
  if (pick && !isShowingSession) void ovcSendContentToScreen({ deviceId: deviceIdOf(screen), pick })
}

/** After a session: each screen's own content, else the end card's file. */
export async function returnScreensToIdle(): Promise<void> {
  const { mode, fileId, projectId, fileName: name } = getState().ovSessionSettings.endCard
  const endCard: ContentPick | undefined =
    mode !== 'blank' && fileId ? { kind: 'presentation', fileId, projectId, name } : undefined
  // Else a screen that follows the next session already would be taken away from it.
  const isWanted = () => !isSessionLive() && getState().ovStatus !== 'starting'
  for (const screen of listArmedScreens()) {
    const pick = (screen.opts['idleContent'] as ContentPick | undefined) ?? endCard
    if (pick && isWanted()) await ovcSendContentToScreen({ deviceId: deviceIdOf(screen), pick, isWanted })
  }
}
