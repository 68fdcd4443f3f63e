import { useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { fetchGuestSettings, updateGuestSettings, type GuestSettings } from '../../services/orvane/client/guestCalls.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { Section } from '../../ui/dialogs/Section.tsx'
import { SelectField } from '../../ui/fields/SelectField.tsx'
import { InspectorCheckbox } from '../../ui/fields/InspectorCheckbox.tsx'
import { Problem, Quiet, stacked, useCall, useReading } from '../panels/parts.tsx'
import { isSessionLive, liveAccess } from '../session/access.ts'
import { useCallSettings } from './guestSettings.ts'

const seatCounts = [1, 2, 3, 4].map((count) => [count, `${count}`] as const)
const readSettings = async () => fetchGuestSettings(liveAccess())

function SessionFields() {
  const { value: read } = useReading(readSettings)
  const [changed, setChanged] = useState<Partial<GuestSettings>>({})
  const { error, run } = useCall()
  if (read === undefined) return <Quiet>Reading…</Quiet>
  if (!read) return <Problem>They could not be read — check the connection.</Problem>
  const { autoAdmit, seats } = { ...read, ...changed }
  const change = (patch: Partial<GuestSettings>) =>
    void run(async () => {
      if (!(await updateGuestSettings(liveAccess(), patch)))
        throw new Error('That was not saved — check the connection.')
      setChanged((before) => ({ ...before, ...patch }))
    })
  return (
    <>
      <InspectorCheckbox
        label="Admit guests as they arrive"
        checked={autoAdmit}
        onChange={(isOn) => change({ autoAdmit: isOn })}
      />
      <SelectField label="Seats" value={seats} options={seatCounts} onChange={(count) => change({ seats: count })} />
      <Problem>{error}</Problem>
    </>
  )
}

export function GuestSettingsDialog({ onClose }: { onClose: () => void }) {
  const isLive = useEditorStore(isSessionLive)
  const channelCount = useEditorStore((state) => state.audioRoutes.mixChannelCount)
  const { forceRelay, returnChannel } = useCallSettings()
  const pairs = Array.from(
    { length: channelCount / 2 },
    (_, at) => [at * 2, `Mix ${at * 2 + 1}–${at * 2 + 2}`] as const,
  )
  return (
    <DialogFrame title="Guest settings" maxWidth="xs" onClose={onClose} contentSx={{ ...stacked, gap: 2.5 }}>
      <Section title="This session">
        {isLive ? <SessionFields /> : <Quiet>Go live to choose how guests are let in.</Quiet>}
      </Section>
      <Section title="This computer">
        <SelectField
          label="Guests hear"
          value={returnChannel}
          options={pairs}
          placeholder="Channels that are gone"
          onChange={(channel) => useCallSettings.setState({ returnChannel: channel })}
        />
        <InspectorCheckbox
          label="Always call through a relay"
          checked={forceRelay}
          onChange={(isOn) => useCallSettings.setState({ forceRelay: isOn })}
        />
        <Quiet>For networks that block direct calls. It counts from the next invitation on.</Quiet>
      </Section>
    </DialogFrame>
  )
}
