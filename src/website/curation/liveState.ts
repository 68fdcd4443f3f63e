import { isRecord } from '../../model/equality.ts'

const name = /^[\w-]+$/
/** Each with its longest length, and with its form where it has one. */
const textRules = {
  streamTitle: { limit: 120 },
  description: { limit: 1000 },
  channelId: { limit: 64, form: name, says: 'A YouTube channel id looks like UCq4vRwN….' },
  videoId: { limit: 64, form: name, says: 'A YouTube video id is letters, numbers, - and _ (not the full link).' },
  sessionCode: { limit: 32, form: /^[A-Za-z\d-]+$/, says: 'Letters, numbers and dashes only.' },
  slackInviteUrl: { limit: 500, form: /^https:\/\/[^\s/]\S*$/, says: 'Paste a full link starting with https://.' },
} satisfies Record<string, TextRule>
interface TextRule {
  limit: number
  form?: RegExp
  says?: string
}

export type LiveTextField = keyof typeof textRules
/** What the content site's live page shows. */
export interface LiveState extends Record<LiveTextField, string> {
  isLive: boolean
  nextStream: { title: string; startsAt: string }
}

/** Also what doesn't hold is read as far as it goes, so that a form can show it. */
export function readLiveState(input: Record<string, unknown>): { live: LiveState; errors: Record<string, string> } {
  const errors: Record<string, string> = {}
  const readText = (key: string, value: unknown = '', { limit, form, says }: TextRule) => {
    const text = typeof value === 'string' ? value.trim() : ''
    if (typeof value !== 'string') errors[key] = 'Must be text.'
    if (text.length > limit) errors[key] = `Keep it under ${limit} characters.`
    if (text && form?.test(text) === false) errors[key] = says!
    return text
  }
  const texts = Object.entries(textRules).map(([key, rule]) => [key, readText(key, input[key], rule)])
  const { isLive = false, nextStream: next = {} } = input
  if (typeof isLive !== 'boolean') errors['isLive'] = 'Must be on or off.'
  if (!isRecord(next)) errors['nextStreamTitle'] = 'The next stream must be an object.'
  const { title, startsAt: given = '' } = isRecord(next) ? next : {}
  const startsAt = typeof given === 'string' ? given.trim() : ''
  if (typeof given !== 'string') errors['nextStreamStartsAt'] = 'Must be a date and time.'
  if (startsAt && !(/^\d{4}-\d\d-\d\dT/.test(startsAt) && Number.isFinite(Date.parse(startsAt))))
    errors['nextStreamStartsAt'] = 'Pick a valid date and time.'
  const nextStream = { title: readText('nextStreamTitle', title, textRules.streamTitle), startsAt }
  return {
    live: { ...(Object.fromEntries(texts) as Record<LiveTextField, string>), isLive: isLive === true, nextStream },
    errors,
  }
}

export function validateLiveState(input: unknown): { live: LiveState | null; errors: Record<string, string> } {
  if (!isRecord(input)) return { live: null, errors: { body: 'The live state must be an object.' } }
  const { live, errors } = readLiveState(input)
  return { live: Object.keys(errors).length ? null : live, errors }
}
