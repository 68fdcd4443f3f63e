import TuneOutlined from '@mui/icons-material/TuneOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Popover from '@mui/material/Popover'
import Switch from '@mui/material/Switch'
import { useState, type ReactNode } from 'react'
import type { TextBuildRecord } from '../../../../motion/resolveTextBuild.ts'
import type { TransitionRecord } from '../../../../motion/resolveTransition.ts'
import { confirmService } from '../../../../services/app/confirmService.ts'
import { normalizePresentationSettings } from '../../../../services/projectFolder/model/presentationSettings.ts'
import type { HeskFile, HeskSlideVariant } from '../../../../services/projectFolder/model/records.ts'
import {
  hasBackground,
  ovcClearPresentationBackground,
  ovcClearSlideTransitionOverrides,
  ovcUpdateHeskPresentationSettings as patch,
} from '../../deck/deckEdits.ts'
import { caption, ChoiceChip, IconAction } from '../controls.tsx'
import {
  formatSeconds,
  textBuildEntries,
  textBuildLabel,
  transitionEntries,
  transitionLabel,
} from '../motionChoices.ts'

const intervalsMs = [3000, 5000, 8000, 10_000, 15_000, 20_000, 30_000, 60_000]

const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <Box
    sx={{ display: 'flex', alignItems: 'center', justifyContent: 'space-between', gap: 2, minHeight: 36, fontSize: 13 }}
  >
    {label}
    {children}
  </Box>
)
const Toggle = ({ label, isOn, set }: { label: string; isOn: boolean; set: (isOn: boolean) => unknown }) => (
  <Row label={label}>
    <Switch
      size="small"
      checked={isOn}
      onChange={(_, checked) => set(checked)}
      slotProps={{ input: { 'aria-label': label } }}
    />
  </Row>
)

interface ClearProps {
  count: number
  what: string
  clear: () => Promise<unknown>
}
function ClearOfSlides({ count, what, clear }: ClearProps) {
  const slides = count === 1 ? '1 slide has' : `${count} slides have`
  const ask = async () => {
    const question = { title: `Remove ${what} from every slide?`, body: "This changes the presentation's file." }
    if (await confirmService.confirm({ ...question, confirmLabel: 'Remove', confirmColor: 'error' })) await clear()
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

function Settings({ deck }: { deck: HeskFile }) {
  const settings = normalizePresentationSettings(deck.presentationSettings)
  const { mode, autoAdvance, loopAtEnd } = settings
  const { intervalMs } = autoAdvance
  const transition = settings['defaultTransition'] as TransitionRecord | undefined
  const textBuild = settings['defaultTextBuild'] as TextBuildRecord | undefined
  const runs = mode === 'loop' && autoAdvance.enabled
  const run = (enabled: boolean) =>
    patch({ mode: enabled ? 'loop' : 'normal', autoAdvance: { enabled, intervalMs }, loopAtEnd: enabled })
  const every = (ms: number) => ({
    label: formatSeconds(ms),
    isOn: ms === intervalMs,
    act: () => patch({ autoAdvance: { enabled: true, intervalMs: ms } }),
  })
  const count = (has: (variant: HeskSlideVariant) => unknown) =>
    deck.slides.filter(({ variants }) => Object.values(variants).some(has)).length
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
      <Toggle label="Start again after the last slide" isOn={loopAtEnd} set={(isOn) => patch({ loopAtEnd: isOn })} />
      <Row label="Transition">
        <ChoiceChip
          name="Transition"
          label={transitionLabel(transition)}
          entries={() => transitionEntries(transition, (to) => patch({ defaultTransition: to }))}
        />
      </Row>
      <ClearOfSlides
        count={count((variant) => variant.transition)}
        what="a transition"
        clear={ovcClearSlideTransitionOverrides}
      />
      <Row label="Text animation">
        <ChoiceChip
          name="Text animation"
          label={textBuildLabel(textBuild)}
          entries={() => textBuildEntries(textBuild, (to) => patch({ defaultTextBuild: to }))}
        />
      </Row>
      <Toggle
        label="Keep live video playing in transitions"
        isOn={settings['keepLiveVideoPlaying'] === true}
        set={(isOn) => patch({ keepLiveVideoPlaying: isOn })}
      />
      <Toggle
        label="Background colour"
        isOn={settings['backgroundEnabled'] !== false}
        set={(isOn) => patch({ backgroundEnabled: isOn })}
      />
      <ClearOfSlides count={count(hasBackground)} what="a background" clear={ovcClearPresentationBackground} />
    </Box>
  )
}

/** How a presentation plays, wherever it is used. */
export function DeckSettings({ deck }: { deck: HeskFile }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  return (
    <>
      <IconAction
        label="Presentation settings"
        Icon={TuneOutlined}
        aria-haspopup="dialog"
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
      />
      <Popover
        open={anchor !== null}
        anchorEl={anchor}
        onClose={() => setAnchor(null)}
        anchorOrigin={{ vertical: 'bottom', horizontal: 'right' }}
        transformOrigin={{ vertical: 'top', horizontal: 'right' }}
        slotProps={{ paper: { role: 'dialog', 'aria-label': 'Presentation settings' } }}
      >
        <Settings deck={deck} />
      </Popover>
    </>
  )
}
