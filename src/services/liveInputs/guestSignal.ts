type From = { from: 'guest' | 'operator' }
/** One message between a guest's phone and the page in which their call ends. */
export type GuestSignal = From &
  (
    | { type: 'ready' }
    | { type: 'offer' | 'answer'; sdp: string }
    | { type: 'ice'; candidate: RTCIceCandidateInit }
    | { type: 'admit'; admittedAt: number }
    | { type: 'ended'; reason: 'moved' | 'ended-by-operator'; conn?: string }
    | { type: 'note'; id: string; text: string; seconds: number }
    | { type: 'note-ack'; id: string }
    | { type: 'guest-note'; id: string; text: string }
    | ({ type: 'intake' } & GuestIntake)
  )
export interface GuestIntake {
  name?: string
  title?: string
  org?: string
}
type Fields = Record<string, unknown>

export const GUEST_NOTE_MAX_CHARS = 140
const intakeMaxChars = 80
const noteSeconds = 8

const isText = (value: unknown): value is string => typeof value === 'string'
/** What a phone sent is shown on screens: words only, and not too many. */
const clean = (text: string, maxChars: number) =>
  text
    .replace(/<[^>]*>/g, '')
    .trim()
    .slice(0, maxChars)

function readIntake(fields: Fields): GuestIntake {
  const given = (['name', 'title', 'org'] as const).flatMap((name) => {
    const value = fields[name]
    const text = isText(value) ? clean(value, intakeMaxChars) : ''
    return text ? [[name, text]] : []
  })
  return Object.fromEntries(given) as GuestIntake
}

const readers: Record<string, (fields: Fields) => object | null> = {
  ready: () => ({}),
  offer: ({ sdp }) => (isText(sdp) ? { sdp } : null),
  answer: ({ sdp }) => (isText(sdp) ? { sdp } : null),
  ice: ({ candidate }) => (typeof candidate === 'object' && candidate !== null ? { candidate } : null),
  admit: ({ admittedAt }) => (typeof admittedAt === 'number' ? { admittedAt } : null),
  ended: ({ reason, conn }) => ({
    reason: reason === 'moved' ? reason : 'ended-by-operator',
    ...(isText(conn) && conn && { conn }),
  }),
  note: ({ id, text, seconds }) =>
    isText(id) && isText(text)
      ? { id, text, seconds: typeof seconds === 'number' && seconds > 0 ? seconds : noteSeconds }
      : null,
  'note-ack': ({ id }) => (isText(id) ? { id } : null),
  'guest-note'({ id, text }) {
    const words = isText(text) ? clean(text, GUEST_NOTE_MAX_CHARS) : ''
    return isText(id) && words ? { id, text: words } : null
  },
  intake: readIntake,
}

/** The message with nothing but its own fields; null for anything else that comes over the channel. */
export function parseGuestSignal(value: unknown): GuestSignal | null {
  if (typeof value !== 'object' || value === null) return null
  const { type, from, ...fields } = value as Fields
  if ((from !== 'guest' && from !== 'operator') || !isText(type) || !Object.hasOwn(readers, type)) return null
  const read = readers[type]!(fields)
  return read && ({ type, from, ...read } as GuestSignal)
}
