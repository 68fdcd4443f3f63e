import TuneOutlined from '@mui/icons-material/TuneOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Popover from '@mui/material/Popover'
import { useState } from 'react'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { confirmService } from '../../../../services/app/confirmService.ts'
import { advanceByItself, normalizePresentationSettings } from '../../../../model/presentationSettings.ts'
import type { HeskFile, HeskSlideVariant } from '../../../../model/records.ts'
import {
  hasBackground,
  ovcClearPresentationBackground,
  ovcClearSlideTransitionOverrides,
  ovcUpdateHeskPresentationSettings as onPatch,
} from '../../deck/deckEdits.ts'
import { caption, ChoiceChip, IconAction, type MenuPlace } from '../controls.tsx'
import { formatSeconds, textBuildLabel, transitionLabel } from '../../../../motion/editing/labels.ts'
import { DeckMotionEditor, motionOfDeck, type MotionKind } from '../DeckMotionEditor.tsx'
import { AudienceSettings } from './AudienceSettings.tsx'
import { Row, Toggle } from './settingRows.tsx'
import { RecordTimingButton } from '../../../timeline/RecordTimingButton.tsx'

const intervalsMs = [3000, 5000, 8000, 10_000, 15_000, 20_000, 30_000, 60_000]

interface ClearProps {
  count: number
  what: string
  clear: () => Promise<unknown>
}
function ClearOfSlides({ count, what, clear }: ClearProps) {
  const slides = count === 1 ? '1 slide has' : `${count} slides have`
  const ask = async () => {
    const deckId = () => useEditorStore.getState().ovcActivePresentationFile?.id
    const asked = deckId()
    const question = { title: `Remove ${what} from every slide?`, body: "This changes the presentation's file." }
    const isSure = await confirmService.confirm({ ...question, confirmLabel: 'Remove', confirmColor: 'error' })
    // A schedule or a remote control may have loaded the next presentation behind the question.
    if (isSure && deckId() === asked) await clear()
  }
  return (
    count > 0 && (
      <Box sx={{ ...caption, display: 'flex', alignItems: 'center', justifyContent: 'space-between' }}>
        {`${slides} ${what}`}
        <Button size="small" aria-label={`Remove ${what}`} onClick={() => void ask()}>
          Remove…
        </Button>
      </Box>
    )
  )
}

function Settings({ deck, close }: { deck: HeskFile; close: () => void }) {
  const settings = normalizePresentationSettings(deck.presentationSettings)
  const { mode, autoAdvance, loopAtEnd } = settings
  const { intervalMs } = autoAdvance
  const { transition, textBuild } = motionOfDeck(deck)
  const [edited, edit] = useState<MotionKind | null>(null)
  const runs = mode === 'loop' && autoAdvance.enabled
  const run = (enabled: boolean) => onPatch(advanceByItself(settings, enabled, intervalMs))
  const every = (ms: number) => ({
    label: formatSeconds(ms),
    isOn: ms === intervalMs,
    act: () => onPatch({ autoAdvance: { enabled: true, intervalMs: ms } }),
  })
  const count = (has: (variant: HeskSlideVariant) => unknown) =>
    deck.slides.filter(({ variants }) => Object.values(variants).some(has)).length
  const slideTransitionOverrideCount = count((variant) => variant.transition)
  const slideBackgroundCount = count(hasBackground)
  return (
    <Box sx={{ width: 320, px: 2, py: 1 }}>
      {mode !== 'trivia' && <Toggle label="Advance by itself" isOn={runs} set={run} />}
      {runs && (
        <Row label="Each slide stays">
          <ChoiceChip
            name="Each slide stays"
            label={formatSeconds(intervalMs)}
            entries={() => intervalsMs.map(every)}
          />
        </Row>
      )}
      <Toggle label="Start again after the last slide" isOn={loopAtEnd} set={(isOn) => onPatch({ loopAtEnd: isOn })} />
      <Row label="Transition">
        <Button
          size="small"
          aria-label={`Transition: ${transitionLabel(transition)}`}
          onClick={() => edit('transition')}
        >
          {`${transitionLabel(transition)}…`}
        </Button>
      </Row>
      <ClearOfSlides
        count={slideTransitionOverrideCount}
        what="a transition"
        clear={ovcClearSlideTransitionOverrides}
      />
      <Row label="Text animation">
        <Button size="small" aria-label={`Text animation: ${textBuildLabel(textBuild)}`} onClick={() => edit('build')}>
          {`${textBuildLabel(textBuild)}…`}
        </Button>
      </Row>
      <Toggle
        label="Keep live video playing in transitions"
        isOn={settings['keepLiveVideoPlaying'] === true}
        set={(isOn) => onPatch({ keepLiveVideoPlaying: isOn })}
      />
      <Toggle
        label="Background colour"
        isOn={settings['backgroundEnabled'] !== false}
        set={(isOn) => onPatch({ backgroundEnabled: isOn })}
      />
      <ClearOfSlides count={slideBackgroundCount} what="a background" clear={ovcClearPresentationBackground} />
      <AudienceSettings settings={settings} />
      <RecordTimingButton onArmed={close} />
      {edited && <DeckMotionEditor deck={deck} kind={edited} onClose={() => edit(null)} />}
    </Box>
  )
}

interface DeckSettingsProps {
  deck: HeskFile
  /** Where they are open: a right click on the bar opens them too. */
  place: MenuPlace | null
  setPlace: (place: MenuPlace | null) => void
}
/** How a presentation plays, wherever it is used. */
export function DeckSettings({ deck, place, setPlace }: DeckSettingsProps) {
  const anchor =
    place && 'left' in place
      ? ({ anchorReference: 'anchorPosition', anchorPosition: place } as const)
      : { anchorEl: place }
  return (
    <>
      <IconAction
        label="Presentation settings"
        data-testid="header-pill-settings"
        Icon={TuneOutlined}
        aria-haspopup="dialog"
        onClick={({ currentTarget }) => setPlace(currentTarget)}
      />
      <Popover
        open={place !== null}
        {...anchor}
        onClose={() => setPlace(null)}
        anchorOrigin={{ vertical: 'bottom', horizontal: 'right' }}
        transformOrigin={{ vertical: 'top', horizontal: 'right' }}
        slotProps={{ paper: { role: 'dialog', 'aria-label': 'Presentation settings' } }}
      >
        <Settings deck={deck} close={() => setPlace(null)} />
      </Popover>
    </>
  )
}
