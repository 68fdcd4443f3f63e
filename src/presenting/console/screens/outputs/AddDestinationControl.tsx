import Add from '@mui/icons-material/Add'
import Button from '@mui/material/Button'
import { useEffect, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import type { DestinationKind } from '../../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { hasHost } from '../../../../services/app/hasHost.ts'
import { isLocalDestination, type DestinationSeed } from '../../outputs/destinationKinds.ts'
import { listDestinations, ovcAddDestination } from '../../outputs/destinations.ts'
import { canStart } from '../../outputs/senders.ts'
import { tellAudience } from '../../ports.ts'
import { ChoiceMenu, type Entry } from '../controls.tsx'
import { RecordToFileDialog } from '../encoding/RecordToFileDialog.tsx'
import { seedOfDisplay, useDisplays } from './useDisplays.ts'

const kinds: [kind: DestinationKind, label: string, note?: string][] = [
  ['ndi', 'NDI Output', 'Send to OBS, vMix, etc.'],
  ['decklink', 'DeckLink (SDI)', 'Broadcast key & fill'],
  ['virtualcam', 'Virtual Camera', 'Use in Zoom, Meet, Chrome'],
  ['record', 'Record to file', 'Save this renderer as a video file'],
  ['rtmp', 'RTMP stream', 'YouTube, Facebook, any ingest'],
  ['popout', 'Pop-out window'],
  ['broadcast', 'Orvane broadcast'],
]

interface MenuProps {
  anchor: HTMLElement
  onPick: (kind: DestinationKind, seed?: DestinationSeed) => void
  onClose: () => void
}
function AddOutputMenu({ anchor, onPick, onClose }: MenuProps) {
  const displays = useDisplays()
  const ofDisplays = (displays ?? []).map((display) => {
    const isAdded = listDestinations().some(({ opts }) => opts['displayId'] === display.id)
    const place = display.hasEditorWindow ? 'This screen — covers the editor' : display.primary ? 'Primary' : undefined
    return {
      label: display.label,
      note: isAdded ? 'Already added' : place,
      isDisabled: isAdded,
      act: () => onPick('native-display', seedOfDisplay(display)),
    }
  })
  useEffect(() => tellAudience((audience) => audience.refreshScreens()), [])
  const { ovDevices, ovDevicesStatus, ovDevicesError } = useEditorStore(
    useShallow(({ ovDevices, ovDevicesStatus, ovDevicesError }) => ({ ovDevices, ovDevicesStatus, ovDevicesError })),
  )
  const noScreens =
    ovDevicesStatus === 'loading'
      ? { label: 'Looking for your screens…', isDisabled: true }
      : {
          label: 'No paired screens',
          note: ovDevicesError ?? 'Sign in on your Apple TV to add it here',
          isDisabled: true,
        }
  const ofScreens = ovDevices.map((screen) => {
    const isAdded = listDestinations().some(({ opts }) => opts['deviceId'] === screen.deviceId)
    const note = isAdded ? 'Already added' : screen.churchName
    return {
      label: screen.screenName,
      note,
      isDisabled: isAdded,
      act: () => onPick('ov-device', { opts: { ...screen } }),
    }
  })
  const others = kinds
    .filter(([kind]) => canStart(kind))
    .map(([kind, label, note]) => {
      const isDisabled = isLocalDestination(kind) && !hasHost()
      return { label, isDisabled, note: isDisabled ? 'Desktop app only' : note, act: () => onPick(kind) }
    })
  const noDisplays = !hasHost() && { label: 'System display', note: 'Desktop app only', isDisabled: true }
  const entries: Entry[] = [
    'System Display',
    noDisplays,
    ...ofDisplays,
    'Other',
    ...others,
    'Your Screens',
    ...(ofScreens.length ? ofScreens : [noScreens]),
  ]
  // Entries that came later would move the others away under the pointer.
  return (displays || !hasHost()) && <ChoiceMenu place={anchor} entries={entries} onClose={onClose} />
}

/** The new output is off until it is switched on. Without a renderer it shows the program. */
export function AddDestinationControl({ renderSourceId, name }: { renderSourceId?: string; name?: string }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const [asksForRecording, setAsksForRecording] = useState(false)
  const pick: MenuProps['onPick'] = (kind, seed) => (kind === 'record' ? setAsksForRecording(true) : add(kind, seed))
  const add: MenuProps['onPick'] = (kind, seed) =>
    void ovcAddDestination(kind, seed, renderSourceId ?? useEditorStore.getState().ovcWorkspace?.programRenderSourceId)
  return (
    <>
      <Button
        size="small"
        startIcon={<Add />}
        aria-label={name && `Add output to ${name}`}
        aria-haspopup="menu"
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
      >
        Add output
      </Button>
      {anchor && <AddOutputMenu anchor={anchor} onPick={pick} onClose={() => setAnchor(null)} />}
      {asksForRecording && (
        <RecordToFileDialog onCreate={(seed) => add('record', seed)} onClose={() => setAsksForRecording(false)} />
      )}
    </>
  )
}
