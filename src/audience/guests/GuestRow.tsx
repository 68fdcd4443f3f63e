import CallEnd from '@mui/icons-material/CallEnd'
import Headset from '@mui/icons-material/Headset'
import HeadsetOff from '@mui/icons-material/HeadsetOff'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useEffect, useState } from 'react'
import type { LiveGuest } from '../../hooks/editorStore/liveGuestsSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { IconAction, useFocusMark } from '../../presenting/console/forAudience/index.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { guestConnectionLabel } from '../../services/liveInputs/guestTexts.ts'
import { SegmentedControl, segmentsOf } from '../../ui/fields/SegmentedControl.tsx'
import { optionsOf, SelectField } from '../../ui/fields/SelectField.tsx'
import { useGuestInFocus } from '../panels/dialogRequests.ts'
import { inRow, Problem, Quiet, stacked, useCall } from '../panels/parts.tsx'
import { GuestLevelMeter, GuestPreview, type GuestPicture } from './GuestMonitors.tsx'
import { GuestNameTitleEditor } from './GuestNameTitleEditor.tsx'
import { admitGuest, endGuest, setGuestReturnFeedSource } from './guestOperations.ts'
import {
  guestSetNameplate,
  guestSetOnScreen,
  guestSetOverlayLayout,
  nameplateOverlayId,
  pictureOverlayId,
} from './onScreen.ts'

const layouts = segmentsOf({ full: 'Full', corner: 'Corner', 'lower-third': 'Lower third' })
const returnFeeds = optionsOf({ program: 'The program', 'presenter-camera': 'My camera' })
const card = { ...stacked, gap: 0.75, p: 0.75, bgcolor: 'var(--bg-elevated)', borderRadius: 'var(--radius-md)' }

function OverlayButton({ id, label, onChange }: { id: string; label: string; onChange: (isOn: boolean) => unknown }) {
  const isOn = useEditorStore((state) => state.ovcActiveOverlayIds.includes(id) && !(id in state.ovcOverlayLeaving))
  const look = isOn ? ({ variant: 'contained', color: 'error' } as const) : ({ variant: 'outlined' } as const)
  return (
    <Button size="small" disableElevation {...look} sx={wide} aria-pressed={isOn} onClick={() => onChange(!isOn)}>
      {label}
    </Button>
  )
}
const wide = { flex: 1, px: 0.5, minWidth: 0, whiteSpace: 'nowrap' } as const

async function askToEnd(guest: LiveGuest): Promise<void> {
  const question = { title: `End the call with ${guest.intakeName || guest.label}?`, body: 'They leave every screen.' }
  const asks = guest.state === 'connected'
  if (asks && !(await confirmService.confirm({ ...question, confirmLabel: 'End call', confirmColor: 'error' }))) return
  await endGuest(guest)
}

export function GuestRow({ guest }: { guest: LiveGuest }) {
  const { inputKey, label, state, admittedAt, previewMuted = false } = guest
  const [picture, setPicture] = useState<GuestPicture | null>(null)
  const canListen = useEditorStore((store) => store.guestPreviewDeviceId !== null)
  const { isBusy, error, run } = useCall()
  const isListening = canListen && !previewMuted
  const isInFocus = useGuestInFocus((focus) => focus.inputKey === inputKey)
  const mark = useFocusMark(isInFocus)
  useEffect(() => {
    if (isInFocus) useGuestInFocus.setState({ inputKey: null })
  }, [isInFocus])
  return (
    <Box component="li" ref={mark} sx={card}>
      <Box sx={inRow}>
        <GuestPreview guest={guest} onPicture={setPicture} />
        <Box sx={{ ...stacked, gap: 0.25, flex: 1 }}>
          <GuestNameTitleEditor guest={guest} />
          <Quiet>{guestConnectionLabel(state, picture, admittedAt)}</Quiet>
          <GuestLevelMeter inputKey={inputKey} isActive={state === 'connected'} />
        </Box>
      </Box>
      <Box sx={{ ...inRow, gap: 0.5 }}>
        {admittedAt === null ? (
          <Button
            size="small"
            variant="contained"
            disableElevation
            sx={wide}
            disabled={isBusy || state !== 'connected'}
            onClick={() => void run(() => admitGuest(guest))}
          >
            Admit
          </Button>
        ) : (
          <>
            <OverlayButton
              id={pictureOverlayId(inputKey)}
              label="On screen"
              onChange={(isOn) => run(() => guestSetOnScreen(inputKey, isOn))}
            />
            <OverlayButton
              id={nameplateOverlayId(inputKey)}
              label="Nameplate"
              onChange={(isOn) => run(() => guestSetNameplate(inputKey, isOn))}
            />
          </>
        )}
        <IconAction
          label={`Listen to ${label}`}
          tip={canListen ? 'Listen to them off screen' : 'Choose a device for guests under Settings › Audio Devices'}
          Icon={isListening ? Headset : HeadsetOff}
          aria-pressed={isListening}
          disabled={!canListen}
          onClick={() => useEditorStore.getState().guestSetPreview(inputKey, previewMuted)}
        />
        <IconAction
          label={`End ${label}`}
          Icon={CallEnd}
          color="error"
          onClick={() => void run(() => askToEnd(guest))}
        />
      </Box>
      {admittedAt !== null && (
        <SegmentedControl
          label={`${label} layout`}
          value={guest.layout ?? 'corner'}
          options={layouts}
          onChange={(layout) => void run(() => guestSetOverlayLayout(inputKey, layout))}
        />
      )}
      <SelectField
        label="They see"
        value={guest.returnFeedSource ?? 'program'}
        options={returnFeeds}
        onChange={(source) => setGuestReturnFeedSource(guest, source)}
      />
      <Problem>{error}</Problem>
    </Box>
  )
}
