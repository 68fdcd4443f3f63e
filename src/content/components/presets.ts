import type { Size } from '../../layers/mask.ts'
import { audienceComponent, type InteractiveComponent } from './componentGroup.ts'
import { buildPollChildLayer } from './question.ts'
import { chooseComponentLayout, questionSlots } from './questionSlots.ts'
import {
  buildStandingsInterstitial,
  layoutStandingsList,
  layoutStandingsPodium,
  standingsPalette,
} from './standings.ts'

const question = (size: Size) => ({
  ...audienceComponent,
  componentRole: 'trivia-question',
  size,
  children: [],
  fluid: {
    pick: chooseComponentLayout,
    build: (box: Size, layoutId: string) => ({
      size: box,
      children: questionSlots(chooseComponentLayout(box, { layoutId }), box).map(buildPollChildLayer),
    }),
  },
})
const rankedList = { titlePct: 0.1, climbingPct: 0.18, podiumWeight: 1.4, final: false }

const presets = (size: Size): InteractiveComponent[] => [
  { ...question(size), id: 'ov-poll', name: 'Poll', description: 'A question and its running result.', icon: 'Poll' },
  {
    ...question(size),
    id: 'ov-trivia',
    name: 'Trivia Question',
    description: 'A question with a right answer.',
    icon: 'Quiz',
    trivia: {},
  },
  {
    ...audienceComponent,
    id: 'ov-leaderboard',
    name: 'Leaderboard',
    description: 'The ten best players, and who is climbing.',
    icon: 'Leaderboard',
    componentRole: 'leaderboard',
    size,
    children:
      size.width > size.height
        ? layoutStandingsPodium(size, standingsPalette, false)
        : layoutStandingsList(size, standingsPalette, rankedList),
  },
  buildStandingsInterstitial(size, false),
]

export const findComponentPreset = (id: string, canvas: Size): InteractiveComponent | undefined =>
  presets(canvas).find((preset) => preset.id === id)
