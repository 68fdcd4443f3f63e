import {
  resolveAttendeeBrowseMode,
  type NormalizedSettings,
  type TriviaSettings,
} from '../../../../model/presentationSettings.ts'
import { ovcUpdateHeskPresentationSettings as onPatch } from '../../deck/deckEdits.ts'
import { ChoiceChip } from '../controls.tsx'
import { formatSeconds } from '../../../../motion/editing/labels.ts'
import { Row, Toggle } from './settingRows.tsx'

const browseLabels: Record<string, string> = {
  off: 'Only the slide on air',
  behind: 'Slides already shown',
  all: 'All slides',
}
const times = [
  ['defaultQuestionMs', 'Time to answer', [5000, 10_000, 15_000, 20_000, 30_000, 60_000]],
  ['revealDwellMs', 'Answer and standings stay', [2000, 4000, 6000, 10_000, 15_000]],
] as const

function TriviaRows({ trivia }: { trivia: TriviaSettings }) {
  const change = (changed: Partial<TriviaSettings>) => onPatch({ trivia: { ...trivia, ...changed } })
  return (
    <>
      {times.map(([name, label, choices]) => (
        <Row key={name} label={label}>
          <ChoiceChip
            name={label}
            label={formatSeconds(trivia[name])}
            entries={() =>
              choices.map((ms) => ({
                label: formatSeconds(ms),
                isOn: ms === trivia[name],
                act: () => change({ [name]: ms }),
              }))
            }
          />
        </Row>
      ))}
      <Toggle
        label="The game moves on by itself"
        isOn={trivia.autoAdvanceGame}
        set={(autoAdvanceGame) => change({ autoAdvanceGame })}
      />
    </>
  )
}

/** What a presentation is on the audience's phones. */
export function AudienceSettings({ settings }: { settings: NormalizedSettings }) {
  const browse = resolveAttendeeBrowseMode(settings)
  // One that advanced by itself before does so again.
  const usualMode = settings.autoAdvance.enabled ? 'loop' : 'normal'
  const browseEntries = () =>
    Object.entries(browseLabels).map(([attendeeBrowse, label]) => ({
      label,
      isOn: attendeeBrowse === browse,
      isDisabled: attendeeBrowse === 'behind' && settings.mode === 'loop',
      act: () => onPatch({ attendeeBrowse }),
    }))
  return (
    <>
      <Toggle
        label="Trivia game"
        isOn={settings.mode === 'trivia'}
        set={(isOn) => onPatch({ mode: isOn ? 'trivia' : usualMode })}
      />
      {settings.trivia ? (
        <TriviaRows trivia={settings.trivia} />
      ) : (
        <Row label="Phones may see">
          <ChoiceChip name="Phones may see" label={browseLabels[browse] ?? browse} entries={browseEntries} />
        </Row>
      )}
    </>
  )
}
