import type { GuestCallStats } from '../../../bridge/guestSlots.ts'

type Entry = Record<string, unknown>

/** What a call has cost, from the browser's report about it. */
export function summarizeGuestCallStats(report: Iterable<unknown> | null, elapsedSeconds: number): GuestCallStats {
  const isEntry = (entry: unknown): entry is Entry => typeof entry === 'object' && entry !== null
  const entries = Array.from(report ?? []).filter(isEntry)
  const sum = (type: string, field: string) =>
    entries
      .filter((entry) => entry['type'] === type)
      .reduce((total, { [field]: count }) => total + (typeof count === 'number' ? count : 0), 0)
  const pairs = entries.filter(({ type }) => type === 'candidate-pair')
  const hasSucceeded = ({ state }: Entry) => state === 'succeeded'
  const pair =
    pairs.find(({ selected }) => selected === true) ??
    pairs.find((one) => one['nominated'] === true && hasSucceeded(one)) ??
    pairs.find(hasSucceeded)
  const ends = [pair?.['localCandidateId'], pair?.['remoteCandidateId']]
  const isRelay = ({ type, id, candidateType }: Entry) =>
    /^(local|remote)-candidate$/.test(String(type)) && ends.includes(id) && candidateType === 'relay'
  return {
    seconds: Math.max(0, Math.round(elapsedSeconds)),
    bytesIn: sum('inbound-rtp', 'bytesReceived'),
    bytesOut: sum('outbound-rtp', 'bytesSent'),
    relayed: pair !== undefined && entries.some(isRelay),
  }
}
