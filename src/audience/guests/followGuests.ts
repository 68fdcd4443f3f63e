import type { LiveGuest } from '../../hooks/editorStore/liveGuestsSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { isOverlayOn, openConsoleTab, passingSound } from '../../presenting/console/forAudience/index.ts'
import { toastService } from '../../services/app/toastService.ts'
import { providePeak } from '../../services/audio/pageSound.ts'
import { openProgramReturnTap } from '../../services/liveInputs/programReturnTap.ts'
import { isSessionLive, isViewer, logFailure } from '../session/access.ts'
import {
  adoptOpenGuestSlots,
  autoAdmitGuestIfEnabled,
  endGuest,
  openGuestSlotInHub,
  reportGuestOnScreen,
  takesReturnFeed,
} from './guestOperations.ts'
import { useCallSettings } from './guestSettings.ts'
import { pictureOverlayId } from './onScreen.ts'

const { getState, subscribe } = useEditorStore
type Api = NonNullable<typeof globalThis.desktopAPI>

function listenToGuestHubEvents({ liveInputs: { guest } }: Api): void {
  guest.onState(({ inputKey, state, hasAudio, admittedAt }) => {
    getState().guestSlotAdmissionChanged(inputKey, admittedAt)
    getState().guestSlotStateChanged(inputKey, state, hasAudio)
  })
  guest.onNoteAck(({ inputKey, id }) => getState().guestNoteAcked(inputKey, id))
  guest.onIntake(({ inputKey, ...intake }) => getState().guestIntakeUpdated(inputKey, intake))
  guest.onGuestNote(({ inputKey, ...note }) => getState().guestNoteReceived(inputKey, note))
}

/** Guests come and go with the session, and their calls end at the machine that hosts it. */
function watchLiveSessionGuests(): void {
  let hosted: string | null = null
  subscribe((state, before) => {
    const sessionId = isSessionLive(state) && !isViewer(state) ? state.ovSession!.id : null
    if (hosted !== (hosted = sessionId)) {
      for (const guest of state.liveGuests) endGuest(guest).catch(logFailure('[ov] a guest was not ended:'))
      if (sessionId) adoptOpenGuestSlots().catch(logFailure('[ov] the guests were not taken over:'))
    } else if (sessionId && state.ovToken !== before.ovToken)
      for (const guest of state.liveGuests)
        openGuestSlotInHub(guest).catch(logFailure('[ov] a guest kept an old token:'))
  })
}

/** Without a report for this long a guest is silent. */
const LEVEL_LASTS_MS = 500
/** Their sound plays in windows of their own, which tell how loud it is. */
function followLevels({ liveInputs: { guest } }: Api): void {
  const heard = new Map<string, { peakDbfs: number; at: number }>()
  guest.onLevel(({ inputKey, peakDbfs }) => {
    const isNew = !heard.has(inputKey)
    heard.set(inputKey, { peakDbfs, at: performance.now() })
    if (!isNew) return
    const read = () => {
      const { peakDbfs: last, at } = heard.get(inputKey)!
      return performance.now() - at < LEVEL_LASTS_MS ? last : -Infinity
    }
    providePeak(inputKey, read)
  })
}

function startProgramReturnAudio(): void {
  let open: { channel: number; close: () => void } | null = null
  const follow = () => {
    const channel = getState().liveGuests.some(takesReturnFeed) ? useCallSettings.getState().returnChannel : undefined
    if (channel === open?.channel) return
    open?.close()
    open = channel === undefined ? null : { channel, close: openProgramReturnTap(channel) }
  }
  subscribe((state, before) => state.liveGuests !== before.liveGuests && follow())
  useCallSettings.subscribe(follow)
}

function announceArrival(guest: LiveGuest): void {
  const open = { label: 'Open Guests', onClick: () => openConsoleTab('Guests') }
  toastService.successWithAction(`${guest.label} is here`, open)
  autoAdmitGuestIfEnabled(guest).catch(logFailure('[ov] a guest was not admitted:'))
}
function followList(guests: LiveGuest[], before: LiveGuest[]): void {
  passingSound.join({
    guests: guests.map(({ inputKey: id, label, admittedAt, previewMuted }) => {
      return { id, label, detail: 'Remote guest', gate: { admitted: admittedAt !== null, preview: !previewMuted } }
    }),
  })
  const wasThere = (key: string) =>
    before.some(({ inputKey, state }) => inputKey === key && ['connected', 'hidden-for-recording'].includes(state))
  for (const guest of guests) if (guest.state === 'connected' && !wasThere(guest.inputKey)) announceArrival(guest)
}

/** A guest on screen is heard by the room, and the service knows it. */
function followOnScreen(): void {
  let shown = new Map<string, boolean>()
  subscribe((state, before) => {
    const fields = ['liveGuests', 'ovcActiveOverlayIds', 'ovcOverlayLeaving'] as const
    if (fields.every((field) => state[field] === before[field])) return
    const was = shown
    shown = new Map(state.liveGuests.map(({ inputKey }) => [inputKey, isOverlayOn(pictureOverlayId(inputKey))]))
    for (const guest of state.liveGuests) {
      const { inputKey } = guest
      const isOn = shown.get(inputKey)!
      if (isOn === was.get(inputKey)) continue
      if (isOn) state.audioEnsureSourceCarried(inputKey)
      else
        for (const { destinationId, audioSourceIds } of state.audioRoutes.routes)
          if (audioSourceIds.includes(inputKey)) state.audioSetDestinationSource(destinationId, inputKey, false)
      if (was.has(inputKey)) reportGuestOnScreen(guest, isOn)
    }
  })
}

/** Once, in the editor that drives the outputs. */
export function followGuests(): void {
  const api = globalThis.desktopAPI
  if (!api?.guests) return
  listenToGuestHubEvents(api)
  watchLiveSessionGuests()
  followLevels(api)
  startProgramReturnAudio()
  followOnScreen()
  subscribe(({ liveGuests }, before) => liveGuests !== before.liveGuests && followList(liveGuests, before.liveGuests))
}
