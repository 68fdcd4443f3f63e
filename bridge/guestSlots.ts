/** Names a guest's picture and sound wherever they are used. */
export const guestInputKey = (sessionCode: string, slot: string | number): string => `guest:${sessionCode}/${slot}`

/** "ABCD/2" gives session and slot; null for anything else. */
export function parseGuestSlotAddress(address: string): { sessionCode: string; slot: number } | null {
  const [, sessionCode, slot] = /^([^/]+)\/([1-9]\d*)$/.exec(address) ?? []
  return sessionCode && slot ? { sessionCode, slot: Number(slot) } : null
}

export type GuestSlotState = 'waiting' | 'connecting' | 'connected' | 'dropped' | 'hidden-for-recording'
export type ReturnFeedSource = 'program' | 'presenter-camera'
/** What a call has cost so far. */
export interface GuestCallStats {
  /** Since it was first connected. */
  seconds: number
  bytesIn: number
  bytesOut: number
  /** It runs through a relay server. */
  relayed: boolean
}
