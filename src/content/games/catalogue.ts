import { isRecord } from '../../model/equality.ts'
import type { GameField, SimpleField } from './gameSettings.ts'

export type SoundKitName = 'spin' | 'hop' | 'drumroll' | 'hum' | 'stack' | 'clock' | 'roar' | 'lane'
export interface CrowdGame {
  id: string
  name: string
  description: string
  /** Of its poster. */
  color: string
  kit: SoundKitName
  fields: GameField[]
}
/** What a slide keeps of its game. */
export interface SlideGame {
  gameId: string
  settings: unknown
}
export const GAME_SETTINGS_VERSION = 1

const rounds: SimpleField = { kind: 'number', key: 'rounds', label: 'Rounds', default: 5, min: 1, max: 20 }
const seconds = (label: string, usual: number): SimpleField => {
  return { kind: 'duration', key: 'seconds', label, default: usual, minSec: 3, maxSec: 300 }
}
const pace: SimpleField = {
  kind: 'choice',
  key: 'pace',
  label: 'Pace',
  options: ['Steady', 'Gentle', 'Fast'].map((label) => ({ value: label.toLowerCase(), label })),
}
const prizes: GameField = {
  kind: 'text-list',
  key: 'slices',
  label: 'On the wheel',
  minItems: 2,
  maxItems: 12,
  maxLength: 40,
  count: { key: 'slices', label: 'Slices', min: 1, max: 12, maxTotal: 24 },
}
const questions: GameField = {
  kind: 'record-list',
  key: 'questions',
  label: 'Questions',
  minItems: 1,
  maxItems: 20,
  item: [
    { kind: 'text', key: 'prompt', label: 'Question', maxLength: 120 },
    { kind: 'number', key: 'answer', label: 'Answer', default: 0, min: -1e9, max: 1e9 },
  ],
}
const teams: GameField = {
  kind: 'text-list',
  key: 'teams',
  label: 'Teams',
  minItems: 2,
  maxItems: 2,
  maxLength: 24,
  placeholders: ['Left side', 'Right side'],
}
const mercy: GameField[] = [
  { kind: 'toggle', key: 'secondChances', label: 'Second chances', default: true, help: 'Who is out may come back.' },
  { kind: 'number', key: 'lives', label: 'Chances', default: 1, min: 1, max: 5, needs: 'secondChances' },
]
const prize: SimpleField = { kind: 'text', key: 'prize', label: 'Prize', maxLength: 60, placeholder: 'Optional' }

const rows: [id: string, name: string, description: string, color: string, SoundKitName, GameField[]][] = [
  ['prize-wheel', 'Prize Wheel', 'One player is picked, and spins.', '#7b2d8e', 'spin', [prizes]],
  ['pass-the-spark', 'Pass the Spark', 'Hand it on before it goes off.', '#b3431e', 'hop', [rounds, ...mercy]],
  [
    'closest-guess',
    'Closest Guess',
    'The nearest number wins.',
    '#1f5fa8',
    'drumroll',
    [questions, seconds('Time to guess', 20)],
  ],
  ['quick-tap', 'Quick Tap', 'Wait for the bell, then be first.', '#8a6a00', 'hum', [rounds, ...mercy]],
  [
    'tall-tower',
    'Tall Tower',
    'Drop each block on the last.',
    '#1d7a63',
    'stack',
    [pace, seconds('Time to build', 60)],
  ],
  [
    'inner-clock',
    'Inner Clock',
    'Stop on the second without looking.',
    '#44478f',
    'clock',
    [rounds, seconds('Time to hit', 10)],
  ],
  ['rope-pull', 'Rope Pull', 'Two sides tap against each other.', '#9c2f4a', 'roar', [teams, prize]],
  ['lane-vote', 'Lane Vote', 'The room steers one car together.', '#2f6f2b', 'lane', []],
]
/** The games themselves are pages on the games host; the program has none. */
export const crowdGameCatalogue: readonly CrowdGame[] = rows.map(([id, name, description, color, kit, fields]) => {
  return { id, name, description, color, kit, fields }
})
export const findCrowdGame = (gameId: string | undefined): CrowdGame | undefined =>
  crowdGameCatalogue.find(({ id }) => id === gameId)

export function gameOfSlide({ game }: { game?: unknown }): SlideGame | null {
  return isRecord(game) && typeof game['gameId'] === 'string'
    ? { gameId: game['gameId'], settings: game['settings'] }
    : null
}
