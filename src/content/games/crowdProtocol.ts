import { isRecord } from '../../model/equality.ts'

export const CROWD_GAME_START_TIMEOUT_MS = 10_000
/** In characters of its JSON text. */
const CROWD_HOST_MESSAGE_MAX_BYTES = 65_536
const CROWD_HOST_MAX_COMMANDS = 16
const CROWD_SFX_MAX_ARGS = 4
const MAX_LAYOUT_PX = 240
/** What a game may send; the rest goes the other way. */
const UP_TYPES = ['state', 'outcome', 'host', 'ready', 'sfx'].map((kind) => `hesk-game/${kind}`)

export interface Player {
  id: string
  name: string
}
export interface HostCommand {
  id: string
  label: string
  enabled: boolean
  icon?: string
  primary?: boolean
  danger?: boolean
  tooltip?: string
}
export type SoundArgument = number | string | boolean
interface Kinds {
  state: { game: string; accepting: boolean; rev: number; state: unknown }
  action: { game: string; action: unknown; playerId?: string }
  roster: { players: Player[] }
  identity: { player: Player }
  config: { game: string; settings: unknown; settingsVersion?: number }
  host: { game: string; commands: HostCommand[]; status?: string }
  command: { game: string; id: string }
  ready: { game: string }
  outcome: { game: string; outcome: unknown }
  layout: { bottomOverlay: number; topInset?: number; rightInset?: number; leftInset?: number }
  sfx: { game: string; cue: string; args: SoundArgument[] }
}
/** All that a game, which is an outside page, and the program say to each other. */
export type CrowdMessage = { [Kind in keyof Kinds]: { type: `hesk-game/${Kind}` } & Kinds[Kind] }[keyof Kinds]

type Check = (value: unknown, isPresent?: boolean) => boolean
const text: Check = (value) => typeof value === 'string'
const name: Check = (value) => text(value) && value !== ''
const flag: Check = (value) => typeof value === 'boolean'
const finite: Check = Number.isFinite
const anything: Check = (_value, isPresent) => isPresent === true
const length: Check = (value) => typeof value === 'number' && value >= 0 && value <= MAX_LAYOUT_PX
const optional =
  (check: Check): Check =>
  (value) =>
    value === undefined || check(value)
const listOf =
  (check: Check, most = Infinity): Check =>
  (value) =>
    Array.isArray(value) && value.length <= most && Array.from(value).every((one) => check(one))
const shaped =
  (checks: Record<string, Check>): Check =>
  (value) =>
    isRecord(value) && Object.entries(checks).every(([key, check]) => check(value[key], key in value))

const player = shaped({ id: name, name: text })
const [maybeText, maybeFlag] = [optional(text), optional(flag)]
const command = shaped({
  id: name,
  label: text,
  enabled: flag,
  icon: maybeText,
  primary: maybeFlag,
  danger: maybeFlag,
  tooltip: maybeText,
})
const soundArguments = listOf(
  (one) => finite(one) || flag(one) || (typeof one === 'string' && one.length <= 32),
  CROWD_SFX_MAX_ARGS,
)
const kinds: Record<keyof Kinds, Check> = {
  state: shaped({ game: text, accepting: flag, rev: finite, state: anything }),
  action: shaped({ game: text, action: anything, playerId: maybeText }),
  roster: shaped({ players: listOf(player) }),
  identity: shaped({ player }),
  config: shaped({ game: text, settings: anything, settingsVersion: optional(finite) }),
  host: shaped({ game: text, commands: listOf(command, CROWD_HOST_MAX_COMMANDS), status: maybeText }),
  command: shaped({ game: text, id: name }),
  ready: shaped({ game: text }),
  outcome: shaped({ game: text, outcome: anything }),
  layout: shaped({ bottomOverlay: length }),
  sfx: shaped({
    game: text,
    cue: (cue) => typeof cue === 'string' && /^[A-Za-z]{1,32}$/.test(cue),
    args: (args) => soundArguments(args ?? []),
  }),
}

export function parseCrowdMessage(data: unknown): CrowdMessage | null {
  if (!isRecord(data)) return null
  const { type, game, cue, args } = data
  const [kind, check] = Object.entries(kinds).find(([one]) => type === `hesk-game/${one}`) ?? []
  if (!check?.(data)) return null
  if (kind === 'sfx') return { type, game, cue, args: args ?? [] } as CrowdMessage
  if (kind !== 'layout') return data as CrowdMessage
  const sides = ['bottomOverlay', 'topInset', 'rightInset', 'leftInset'].filter((side) => length(data[side]))
  return { type, ...Object.fromEntries(sides.map((side) => [side, data[side]])) } as CrowdMessage
}

/** Only what a game may send, and nothing too large. */
export function parseFromGame(data: unknown): CrowdMessage | null {
  try {
    const isSmall = JSON.stringify(data).length <= CROWD_HOST_MESSAGE_MAX_BYTES
    const message = isSmall ? parseCrowdMessage(data) : null
    return message && UP_TYPES.includes(message.type) ? message : null
  } catch {
    return null
  }
}
