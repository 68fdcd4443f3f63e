import type { PopoutOptions } from '../../../../bridge/areas/outputs.ts'
import type {
  DestinationKind,
  DestinationStatus,
  OutputDestination,
} from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { hasHost } from '../../../services/app/hasHost.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { createOutputDestination } from './destinationKinds.ts'
import { consolePorts } from '../ports.ts'
import { repostToDestination } from '../air/posting.ts'
import { changeWorkspace } from './workspace.ts'

const { getState, setState } = useEditorStore
/** Silent: the operator did not ask for it, so what the next start turns on stays as it was. */
interface ArmOptions {
  silent?: boolean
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
  if (status !== 'armed') release(id)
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

async function openOutput({ id, kind, label, opts }: OutputDestination): Promise<void> {
  const outputs = globalThis.desktopAPI?.orvanePopout
  if (!hasHost() || !outputs) throw new Error('This output requires the desktop app')
  const { displayId, fullscreen = true, allowEditorDisplay = false, ...size } = opts as PopoutOptions
  if (kind === 'popout') {
    await outputs.open(id, { width: size.width, height: size.height })
  } else if (kind === 'native-display') {
    const { fallback } = await outputs.open(id, { displayId, fullscreen, allowEditorDisplay })
    if (!fallback) return
    changeDestination(id, (destination) => ({ ...destination, displayCoverage: { covering: false } }))
    toastService.warning(`"${label}" isn't connected. Its picture opened in a window instead.`)
  } else throw new Error('This output type needs a newer version of Hesk Editor')
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error)) || 'unknown error'

export async function ovcArmDestination(id: string, { silent = false }: ArmOptions = {}): Promise<void> {
  const destination = findDestination(id)
  if (!destination || destination.comingSoon) return
  const isNewest = beginRequest(id)
  ovcSetDestinationStatus(id, 'arming')
  try {
    // A window that was given up has no page any more.
    if (destination.status === 'error') await globalThis.desktopAPI?.orvanePopout.close(id)
    await openOutput(destination)
    if (!isNewest()) return
    ovcSetDestinationStatus(id, 'armed', silent ? {} : { armedIntent: true })
    const { ovcLiveSlide, ovcLiveBackground } = getState()
    // With nothing on air it keeps what it shows: after a crash of the editor that is still the last slide.
    if (ovcLiveSlide || ovcLiveBackground) await repostToDestination(id)
  } catch (error) {
    if (isNewest()) ovcSetDestinationError(id, messageOf(error))
  }
}

export async function ovcDisarmDestination(id: string, { silent = false }: ArmOptions = {}): Promise<void> {
  if (!findDestination(id)) return
  const isNewest = beginRequest(id)
  ovcSetDestinationStatus(id, 'disarming')
  try {
    await globalThis.desktopAPI?.orvanePopout.close(id)
    if (isNewest()) ovcSetDestinationStatus(id, 'not-armed', silent ? {} : { armedIntent: false })
  } catch (error) {
    if (isNewest()) ovcSetDestinationError(id, messageOf(error))
  }
}

/** Answers its id, once it is on or has failed; nothing for a kind that this version doesn't know. */
export async function ovcAddDestinationForRenderSource(
  renderSourceId: string,
  kind: DestinationKind,
  seed?: { label?: string; opts?: Record<string, unknown> },
): Promise<string | undefined> {
  const made = createOutputDestination(kind, seed)
  if (!made) return undefined
  changeWorkspace(({ destinations }) => ({ destinations: [...destinations, { ...made, renderSourceId }] }))
  await ovcArmDestination(made.id)
  return made.id
}

export function ovcRemoveDestination(id: string): void {
  const destination = findDestination(id)
  if (!destination) return
  const isOpen = destination.status !== 'not-armed'
  changeWorkspace(({ destinations, diagramPositions: { [id]: _place, ...diagramPositions } }) => ({
    destinations: destinations.filter((one) => one.id !== id),
    diagramPositions,
  }))
  release(id)
  newestRequests.delete(id)
  if (isOpen)
    globalThis.desktopAPI?.orvanePopout
      .close(id)
      .catch((error: unknown) => toastService.error(`"${destination.label}" could not be closed: ${messageOf(error)}`))
}

/** A held output keeps its picture while the others go on. */
export async function ovcHoldDestination(id: string, mode: 'hold' | 'release' | 'toggle' = 'toggle'): Promise<void> {
  if (consolePorts.relay({ name: 'ov_hold_screen', destinationId: id, mode })) return
  const destination = findDestination(id)
  if (!destination || destination.kind === 'broadcast') return
  const { ovcHeldDestinationIds: held } = getState()
  const isHeld = id in held
  const shallHold = mode === 'toggle' ? !isHeld : mode === 'hold'
  if (shallHold === isHeld) return
  if (shallHold) return setState({ ovcHeldDestinationIds: { ...held, [id]: true } })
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

/** At start: what was on last time comes back, but for what strangers would see. */
export async function ovcReapplyArmedIntent(): Promise<void> {
  const { ovcRestoredPublicDisarmed: leftOff } = getState()
  if (leftOff.length) {
    setState({ ovcRestoredPublicDisarmed: [] })
    const isOne = leftOff.length === 1
    const wereOn = isOne ? 'was on last time' : 'were on last time'
    toastService.info(`${leftOff.join(', ')} ${wereOn} — left off until you turn ${isOne ? 'it' : 'them'} on`)
  }
  const wanted = listDestinations().filter(
    ({ armedIntent, kind, status }) =>
      armedIntent && turnedOnAtStart.has(kind) && status !== 'armed' && status !== 'arming',
  )
  await Promise.all(
    wanted.map(async ({ id }) => {
      await ovcArmDestination(id)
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
