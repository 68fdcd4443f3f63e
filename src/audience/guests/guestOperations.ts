import { guestInputKey, type ReturnFeedSource } from '../../../bridge/guestSlots.ts'
import type { LiveGuest } from '../../hooks/editorStore/liveGuestsSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { audienceJoinSite } from '../../services/app/makerServices.ts'
import { thisComputer } from '../../services/app/thisComputer.ts'
import { toastService } from '../../services/app/toastService.ts'
import { GUEST_NOTE_MAX_CHARS } from '../../services/liveInputs/guestSignal.ts'
import * as calls from '../../services/orvane/client/guestCalls.ts'
import { statusOf } from '../../services/orvane/client/index.ts'
import { wsUrlFromBaseUrl } from '../../services/orvane/client/realtime.ts'
import { isSessionLive, isStillLive, isViewer, liveAccess, logFailure } from '../session/access.ts'
import { fallbackIceServers, useCallSettings } from './guestSettings.ts'
import { findGuest, takeGuestOffScreen } from './onScreen.ts'

const { getState } = useEditorStore
const hub = () => globalThis.desktopAPI?.guests
const FIRST_SLOT = 1
const NO_SESSION = 'Go live first — a guest joins a session that is running.'

function guestInSlot(slot: number) {
  const sessionCode = getState().ovSession!.shortCode
  return { inputKey: guestInputKey(sessionCode, slot), sessionCode, slot, label: `Guest ${slot}` }
}
export const takesReturnFeed = ({ admittedAt }: LiveGuest): boolean => admittedAt !== null

/** One that is open keeps its call. */
export async function openGuestSlotInHub({ sessionCode, slot }: Pick<LiveGuest, 'sessionCode' | 'slot'>) {
  const ice = await calls.fetchGuestIceServers(liveAccess())
  if (!ice) console.warn('[inviteGuest] operator ICE endpoint unavailable — falling back to public STUN')
  const { baseUrl, token, sessionId } = liveAccess()
  const { forceRelay } = useCallSettings.getState()
  return hub()?.openSlot({
    sessionCode,
    slot,
    wsUrl: wsUrlFromBaseUrl(baseUrl),
    apiBaseUrl: baseUrl,
    operatorToken: token ?? '',
    channel: `guest:${sessionId}:${slot}`,
    iceServers: ice?.iceServers ?? fallbackIceServers(),
    iceTransportPolicy: forceRelay && ice?.turnConfigured ? 'relay' : 'all',
    ...(forceRelay && !ice?.turnConfigured && { relayUnavailableNote: 'Relay unavailable — direct only' }),
  })
}

/** The new link may be for somebody else, who waits in the lobby like everybody, and under their own name. */
async function clearSeatOfDroppedGuest(inputKey: string): Promise<void> {
  const guest = findGuest(inputKey)
  if (guest?.state !== 'dropped') return
  await takeGuestOffScreen(inputKey)
  setAdmission(guest, null)
  getState().guestIntakeUpdated(inputKey, { name: '', title: '', org: '' })
}

export async function inviteLiveGuest() {
  if (!isSessionLive()) throw new Error(NO_SESSION)
  const access = liveAccess()
  const invite = await calls.mintGuestInvite(access, FIRST_SLOT)
  if (!invite) throw new Error('Could not create a guest link — check the connection and try again.')
  if (!isStillLive(access.sessionId)) throw new Error(NO_SESSION)
  const joinUrl = `${audienceJoinSite()}/guest/${encodeURIComponent(invite.token)}`
  const guest = { ...guestInSlot(invite.slot), joinUrl, inviteId: invite.id }
  await clearSeatOfDroppedGuest(guest.inputKey)
  if (!(await openGuestSlotInHub(guest))) throw new Error('Guests are switched off on this computer.')
  getState().guestSlotInvited(guest)
  return guest
}

function setAdmission(
  { inputKey, sessionCode, slot }: Omit<ReturnType<typeof guestInSlot>, 'label'>,
  at: number | null,
) {
  hub()?.setAdmitted(sessionCode, slot, at)
  getState().guestSlotAdmissionChanged(inputKey, at)
}
/** After a restart in the middle of a session, its guests are still there. */
export async function adoptOpenGuestSlots(): Promise<void> {
  const access = liveAccess()
  for (const { slot, admittedAt } of (await calls.fetchGuestSettings(access))?.openSlots ?? []) {
    if (!isStillLive(access.sessionId)) return
    const guest = guestInSlot(slot)
    if (!findGuest(guest.inputKey)) {
      getState().guestSlotInvited(guest)
      await openGuestSlotInHub(guest)
    }
    setAdmission(guest, admittedAt)
  }
}

export async function admitGuest(guest: LiveGuest): Promise<void> {
  let admittedAt: number | null = null
  try {
    admittedAt = await calls.requestGuestAdmit(liveAccess(), guest.slot)
  } catch (error) {
    const status = statusOf(error)
    if (status && status !== 404) return toastService.error(`${guest.label} — Admit failed (${status})`)
  }
  if (!findGuest(guest.inputKey)) return
  if (admittedAt === null)
    toastService.warning(`${guest.label} is admitted on ${thisComputer()}. Their phone may need a moment to catch up.`)
  setAdmission(guest, admittedAt ?? Date.now())
}
const isGuestAutoAdmitOn = async (): Promise<boolean> =>
  isSessionLive() && (await calls.fetchGuestSettings(liveAccess()))?.autoAdmit === true
export async function autoAdmitGuestIfEnabled(guest: LiveGuest): Promise<void> {
  if (guest.admittedAt === null && (await isGuestAutoAdmitOn())) await admitGuest(guest)
}

export function reportGuestOnScreen({ slot }: LiveGuest, isOn: boolean): void {
  if (isSessionLive()) void calls.postGuestOnScreen(liveAccess(), slot, isOn)
}

const noStats = { seconds: 0, bytesIn: 0, bytesOut: 0, relayed: false }
const readGuestCallStats = async ({ sessionCode, slot }: LiveGuest) =>
  (await hub()
    ?.callStats(sessionCode, slot)
    .catch(() => null)) ?? noStats

/** The room loses them at once, however long the service takes. */
export async function endGuest(guest: LiveGuest): Promise<void> {
  const { inputKey, sessionCode, slot } = guest
  const stats = readGuestCallStats(guest)
  const leaving = takeGuestOffScreen(inputKey).catch(logFailure('[ov] the guest stayed on screen:'))
  setAdmission(guest, null)
  const usage = await stats
  // Once another machine hosts the session, the guest is its own.
  if (isSessionLive() && !isViewer())
    await calls.postGuestEnd(liveAccess(), { ...usage, slot, returnFeed: takesReturnFeed(guest) })
  await hub()?.closeSlot(sessionCode, slot)
  // Their sound follows the overlay only while they are listed: the next guest has the same key.
  await leaving
  getState().guestSlotEnded(inputKey)
}

export function sendGuestNote({ inputKey, sessionCode, slot }: LiveGuest, typed: string): void {
  const note = { id: crypto.randomUUID(), text: typed.trim().slice(0, GUEST_NOTE_MAX_CHARS), seconds: 8 }
  if (!note.text) return
  hub()?.sendNote(sessionCode, slot, note)
  getState().guestNoteSent(inputKey, note)
}
export function setGuestReturnFeedSource({ inputKey, sessionCode, slot }: LiveGuest, source: ReturnFeedSource): void {
  getState().guestSetReturnFeedSource(inputKey, source)
  hub()?.setReturnFeedSource(sessionCode, slot, source)
}
