import type {
  DestinationKind,
  DestinationStatus,
  OutputDestination,
} from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { readLiveSessionPointer } from '../../../services/orvane/livePointer.ts'
import { createOutputDestination, freeName, type DestinationSeed } from './destinationKinds.ts'
import { consolePorts } from '../ports.ts'
import { forgetPosted, postOutputPayload } from '../air/posting.ts'
import { repostToDestination } from '../air/repost.ts'
import { screenHealthClear, screenHealthNoteArmed } from '../health/healthRecords.ts'
import { startOutput, stopOutput } from './senders.ts'
import { changeWorkspace, isPublic } from './workspace.ts'

const { getState, setState } = useEditorStore
/** Silent: the operator did not ask for it, so what the next start turns on stays as it was. */
interface ArmOptions {
  silent?: boolean
  confirmedPublic?: boolean
}

export const listDestinations = (): OutputDestination[] => getState().ovcWorkspace?.destinations ?? []
export const findDestination = (id: string): OutputDestination | undefined =>
  listDestinations().find((destination) => destination.id === id)

export function changeDestination(id: string, change: (destination: OutputDestination) => OutputDestination): void {
  changeWorkspace(({ destinations }) => ({
    destinations: destinations.map((destination) => (destination.id === id ? change(destination) : destination)),
  }))
}
const release = (id: string) => {
  const { [id]: _held, ...others } = getState().ovcHeldDestinationIds
  setState({ ovcHeldDestinationIds: others })
}

export function ovcSetDestinationStatus(
  id: string,
  status: DestinationStatus,
  patch: Partial<OutputDestination> = {},
): void {
  if (status !== 'armed') {
    release(id)
    forgetPosted(id)
  }
  changeDestination(id, ({ errorMessage, recovering: _lost, displayCoverage, ...kept }) => ({
    ...kept,
    ...(status === 'error' && errorMessage !== undefined && { errorMessage }),
    ...(status === 'armed' && displayCoverage && { displayCoverage }),
    ...patch,
    status,
  }))
}
export const ovcSetDestinationError = (id: string, errorMessage: string): void =>
  ovcSetDestinationStatus(id, 'error', { errorMessage })

/** The newest request for an output decides what it is; answers to older ones come too late. */
const newestRequests = new Map<string, symbol>()
function beginRequest(id: string): () => boolean {
  const own = Symbol(id)
  newestRequests.set(id, own)
  return () => newestRequests.get(id) === own && findDestination(id) !== undefined
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error)) || 'unknown error'

/** Nothing leaves the building before the operator has said so. */
function askBeforeGoingPublic(id: string): void {
  const { ovcPublicPreflight: pending } = getState()
  if (pending?.mode === 'go-live') return
  setState({ ovcPublicPreflight: { mode: 'arm', ids: [...new Set([...(pending?.ids ?? []), id])] } })
}
export const ovcCancelPublicPreflight = (): void => setState({ ovcPublicPreflight: null })
export async function ovcConfirmPublicPreflight(): Promise<void> {
  const { ids = [], mode } = getState().ovcPublicPreflight ?? {}
  ovcCancelPublicPreflight()
  if (mode === 'go-live') await consolePorts.audience.goLive().catch(() => {})
  if (mode === 'go-live' && !consolePorts.audience.isLive()) return
  await Promise.all(ids.map((id) => ovcArmDestination(id, { confirmedPublic: true })))
  // Nobody has its row before them then, and a service can't be recorded afterwards.
  for (const { kind, label, status, errorMessage } of ids.flatMap((id) => findDestination(id) ?? []))
    if (kind === 'record' && status === 'error') toastService.error(`"${label}" is not recording: ${errorMessage}`)
}

/** What going live turns on: all that the audience service serves, and the recordings that go with a session. */
export const listGoLiveDestinations = (destinations = listDestinations()): OutputDestination[] =>
  destinations.filter(
    ({ kind, opts, comingSoon }) =>
      !comingSoon &&
      (kind === 'broadcast' ||
        (kind === 'record' && opts['recordWithSession'] !== false) ||
        (kind === 'ov-device' && opts['deviceId'])),
  )
/** Anybody with the code can join a session, so going live always asks. */
export const ovcRequestGoLive = (): void =>
  setState({ ovcPublicPreflight: { mode: 'go-live', ids: listGoLiveDestinations().map(({ id }) => id) } })

export async function ovcArmDestination(id: string, { silent, confirmedPublic }: ArmOptions = {}): Promise<void> {
  const destination = findDestination(id)
  if (!destination || destination.comingSoon) return
  if (isPublic(destination) && !confirmedPublic && !(silent && destination.armedIntent)) return askBeforeGoingPublic(id)
  const isNewest = beginRequest(id)
  ovcSetDestinationStatus(id, 'arming')
  try {
    // A window that was given up has no page any more.
    if (destination.status === 'error') await stopOutput(destination).catch(() => {})
    const started = await startOutput(destination)
    if (!isNewest()) return
    if (!silent) screenHealthNoteArmed(id)
    ovcSetDestinationStatus(id, 'armed', { ...started, ...(!silent && { armedIntent: true }) })
    await repostToDestination(id, { isNew: true })
  } catch (error) {
    if (isNewest()) ovcSetDestinationError(id, messageOf(error))
  }
}

export async function ovcDisarmDestination(id: string, { silent }: ArmOptions = {}): Promise<void> {
  const destination = findDestination(id)
  if (!destination) return
  const isNewest = beginRequest(id)
  ovcSetDestinationStatus(id, 'disarming')
  try {
    await stopOutput(destination)
    if (!isNewest()) return
    changeDestination(id, ({ encoderStartedAtMs: _start, ...stopped }) => {
      const { assignedSessionId: _session, assignedAt: _at, ...opts } = stopped.opts
      return { ...stopped, opts }
    })
    ovcSetDestinationStatus(id, 'not-armed', silent ? {} : { armedIntent: false })
  } catch (error) {
    if (isNewest()) ovcSetDestinationError(id, messageOf(error))
  }
}

/** Receivers tell senders apart by their names alone. */
function withSourceName(destination: OutputDestination, wanted: string): OutputDestination {
  if (destination.kind !== 'ndi') return destination
  const others = listDestinations().filter(({ id, kind }) => kind === 'ndi' && id !== destination.id)
  const sourceName = freeName(
    wanted,
    others.map(({ opts }) => String(opts['sourceName'])),
  )
  return { ...destination, opts: { ...destination.opts, sourceName } }
}
export function routed(destination: OutputDestination, renderSourceId: string): OutputDestination {
  const label = getState().ovcWorkspace?.renderSources.find(({ id }) => id === renderSourceId)?.label
  const { sourceName, sourceNameIsDefault } = destination.opts
  return withSourceName({ ...destination, renderSourceId }, sourceNameIsDefault && label ? label : String(sourceName))
}

export function ovcUpdateDestination(id: string, patch: Partial<OutputDestination>): void {
  changeDestination(id, (before) => {
    const changed = { ...before, ...patch }
    const { sourceName } = changed.opts
    if (sourceName === before.opts['sourceName']) return changed
    return withSourceName({ ...changed, opts: { ...changed.opts, sourceNameIsDefault: false } }, String(sourceName))
  })
}

/** Answers its id; nothing for a kind that this version doesn't know. It is off until it is armed. */
export function ovcAddDestination(kind: DestinationKind, seed?: DestinationSeed, renderSourceId?: string) {
  const made = createOutputDestination(kind, seed)
  if (!made) return undefined
  if (seed?.opts?.['sourceName']) made.opts['sourceNameIsDefault'] = false
  const labels = listDestinations().map(({ label }) => label)
  const named = { ...made, label: freeName(made.label, labels) }
  const added = renderSourceId ? routed(named, renderSourceId) : named
  changeWorkspace(({ destinations }) => ({ destinations: [...destinations, added] }))
  return made.id
}
/** Answers once it is on or has failed. */
export async function ovcAddDestinationForRenderSource(
  sourceId: string,
  kind: DestinationKind,
  seed?: DestinationSeed,
) {
  const id = ovcAddDestination(kind, seed, sourceId)
  if (id) await ovcArmDestination(id)
  return id
}

export function ovcRemoveDestination(id: string): void {
  const destination = findDestination(id)
  if (!destination) return
  changeWorkspace(({ destinations, diagramPositions: { [id]: _place, ...diagramPositions } }) => ({
    destinations: destinations.filter((one) => one.id !== id),
    diagramPositions,
  }))
  release(id)
  forgetPosted(id)
  screenHealthClear(id)
  newestRequests.delete(id)
  if (destination.status === 'not-armed') return
  stopOutput(destination).catch((error: unknown) =>
    toastService.error(`"${destination.label}" could not be closed: ${messageOf(error)}`),
  )
}

/** A held output keeps its picture while the others go on. */
export async function ovcHoldDestination(id: string, mode: 'hold' | 'release' | 'toggle' = 'toggle'): Promise<void> {
  if (consolePorts.relay({ id: 'ov_hold_screen', args: { destinationId: id, mode } })) return
  const destination = findDestination(id)
  if (!destination) throw new Error('Its output is not there.')
  if (destination.kind === 'broadcast') return
  const { ovcHeldDestinationIds: held } = getState()
  const isHeld = id in held
  const shallHold = mode === 'toggle' ? !isHeld : mode === 'hold'
  if (shallHold === isHeld) return
  if (shallHold) {
    setState({ ovcHeldDestinationIds: { ...held, [id]: true } })
    if (destination.status === 'armed') await postOutputPayload(id, { transport: 'hold' }).catch(() => {})
    return
  }
  release(id)
  if (destination.status === 'armed') await repostToDestination(id)
}

const turnedOnAtStart = new Set<DestinationKind>([
  'popout',
  'native-display',
  'ndi',
  'decklink',
  'virtualcam',
  'record',
])

/** Streams that went on while the editor's page was loaded anew: strangers see them, and nobody could end them. */
async function listStreaming(): Promise<OutputDestination[]> {
  if (!getState().ovcRestoredPublicDisarmed.length) return []
  const running = (await globalThis.desktopAPI?.orvanePopout.listRunning().catch(() => null)) ?? []
  return listDestinations().filter(({ id, kind }) => kind === 'rtmp' && running.includes(id))
}

/** A session that a crash cut off is taken up again, and the phones with it. */
async function listLeftOff(streaming: OutputDestination[]): Promise<string[]> {
  const goesOn = (await readLiveSessionPointer())?.state === 'broadcasting'
  const phones = listDestinations().filter(({ kind }) => goesOn && kind === 'broadcast')
  const takenUp = [...streaming, ...phones].map(({ label }) => label)
  return getState().ovcRestoredPublicDisarmed.filter((label) => !takenUp.includes(label))
}

/** At start: what was on last time comes back, but for what strangers would see. */
export async function ovcReapplyArmedIntent(): Promise<void> {
  const streaming = await listStreaming()
  const leftOff = await listLeftOff(streaming)
  setState({ ovcRestoredPublicDisarmed: [] })
  if (leftOff.length) {
    const isOne = leftOff.length === 1
    const wereOn = isOne ? 'was on last time' : 'were on last time'
    toastService.info(`${leftOff.join(', ')} ${wereOn} — left off until you turn ${isOne ? 'it' : 'them'} on`)
  }
  const wanted = listDestinations().filter(
    ({ armedIntent, kind, status }) =>
      armedIntent && turnedOnAtStart.has(kind) && status !== 'armed' && status !== 'arming',
  )
  await Promise.all(
    [...streaming, ...wanted].map(async ({ id }) => {
      await ovcArmDestination(id, { confirmedPublic: true })
      const now = findDestination(id)
      if (now?.status === 'error')
        ovcSetDestinationError(id, `Was armed — not available: ${now.errorMessage ?? 'unknown error'}`)
    }),
  )
}

/** Every window that shows something to the room. What has no window ignores it. */
export async function closeAllOutputWindows(): Promise<void> {
  const visible = listDestinations().filter(({ kind }) => kind === 'popout' || kind === 'native-display')
  await Promise.all(visible.map(({ id }) => ovcDisarmDestination(id)))
}
