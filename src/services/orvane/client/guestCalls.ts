import type { GuestSlotConfig } from '../../../../bridge/areas/liveInputs.ts'
import type { GuestCallStats } from '../../../../bridge/guestSlots.ts'
import { at, inSession, type SessionAccess } from './request.ts'

export interface GuestSettings {
  autoAdmit: boolean
  seats: number
}
type Told<Fields extends string> = Partial<Record<Fields, unknown>> | null | undefined

const orNull = <Answer>(call: Promise<Answer>) => call.catch(() => null)
const cameThrough = (call: Promise<unknown>) =>
  call.then(
    () => true,
    () => false,
  )
const numberOf = (value: unknown) => (typeof value === 'number' ? value : null)
const slotOf = (value: unknown) => (Number.isInteger(Number(value)) && Number(value) > 0 ? Number(value) : null)

interface GuestInvite {
  id: string
  slot: number
  token: string
}
export async function mintGuestInvite(access: SessionAccess, slot: number): Promise<GuestInvite | null> {
  type Answer = { token?: unknown; invite?: Told<'id' | 'slot'> } | undefined
  const { token, invite } =
    (await orNull(inSession<Answer>(access, 'POST', '/guest-invites', { slot: `${slot}` }))) ?? {}
  if (typeof token !== 'string' || typeof invite?.id !== 'string') return null
  return { id: invite.id, slot: slotOf(invite.slot) ?? slot, token }
}
export const revokeGuestInvite = (access: SessionAccess, inviteId: string): Promise<boolean> =>
  cameThrough(inSession(access, 'POST', at`/guest-invites/${inviteId}/revoke`, {}))

export async function fetchGuestIceServers(access: SessionAccess) {
  const answer = await orNull(inSession<Told<'iceServers' | 'turnConfigured'>>(access, 'GET', '/ice'))
  if (!Array.isArray(answer?.iceServers)) return null
  return {
    iceServers: answer.iceServers as GuestSlotConfig['iceServers'],
    turnConfigured: answer.turnConfigured === true,
  }
}

/** The time of it, when the service names one. Fails when it refuses. */
export async function requestGuestAdmit(access: SessionAccess, slot: number): Promise<number | null> {
  type Answer = { slot?: Told<'admittedAt'>; admittedAt?: unknown } | undefined
  const answer = await inSession<Answer>(access, 'POST', `/guests/${slot}/admit`, {})
  return numberOf(answer?.slot?.admittedAt) ?? numberOf(answer?.admittedAt)
}
export const postGuestOnScreen = (access: SessionAccess, slot: number, on: boolean): Promise<boolean> =>
  cameThrough(inSession(access, 'POST', `/guests/${slot}/on-screen`, { on }))
interface GuestUsageRecord extends GuestCallStats {
  slot: number
  returnFeed: boolean
}
export const postGuestEnd = (access: SessionAccess, usage: GuestUsageRecord): Promise<boolean> =>
  cameThrough(inSession(access, 'POST', `/guests/${usage.slot}/end`, usage))

interface GuestSlotRecord {
  slot: number
  admittedAt: number | null
}
/** Null for one that has ended. */
function parseGuestSlotRecord(record: Told<'slot' | 'admittedAt' | 'endedAt'>): GuestSlotRecord | null {
  const slot = slotOf(record?.slot)
  return slot === null || numberOf(record?.endedAt) !== null ? null : { slot, admittedAt: numberOf(record?.admittedAt) }
}
/** With the slots that have not ended. */
export async function fetchGuestSettings(access: SessionAccess) {
  const answer = await orNull(
    inSession<{ guests?: Told<'autoAdmit' | 'seats' | 'slots'> } | undefined>(access, 'GET', ''),
  )
  if (!answer) return null
  const { autoAdmit, seats, slots } = answer.guests ?? {}
  const records = Array.isArray(slots) ? slots.map(parseGuestSlotRecord) : []
  return {
    autoAdmit: autoAdmit === true,
    seats: numberOf(seats) ?? 1,
    openSlots: records.filter((record) => record !== null),
  }
}
export const updateGuestSettings = (access: SessionAccess, guests: Partial<GuestSettings>): Promise<boolean> =>
  cameThrough(inSession(access, 'PATCH', '', { guests }))
