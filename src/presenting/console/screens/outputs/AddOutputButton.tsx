import Add from '@mui/icons-material/Add'
import Button from '@mui/material/Button'
import { useState } from 'react'
import type { DestinationKind } from '../../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { hasHost } from '../../../../services/app/hasHost.ts'
import { isLocalDestination, type DestinationSeed } from '../../outputs/destinationKinds.ts'
import { listDestinations, ovcAddDestination } from '../../outputs/destinations.ts'
import { canStart } from '../../outputs/senders.ts'
import { ChoiceMenu, type Entry } from '../controls.tsx'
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
  const others = kinds
    .filter(([kind]) => canStart(kind))
    .map(([kind, label, note]) => {
      const isDisabled = isLocalDestination(kind) && !hasHost()
      return { label, isDisabled, note: isDisabled ? 'Desktop app only' : note, act: () => onPick(kind) }
    })
  const entries: Entry[] = [ofDisplays.length > 0 && 'System Display', ...ofDisplays, 'Other', ...others]
  // Entries that came later would move the others away under the pointer.
  return (displays || !hasHost()) && <ChoiceMenu place={anchor} entries={entries} onClose={onClose} />
}

/** The new output is off until it is switched on. Without a renderer it shows the program. */
export function AddOutputButton({ renderSourceId, name }: { renderSourceId?: string; name?: string }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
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
      {anchor && <AddOutputMenu anchor={anchor} onPick={add} onClose={() => setAnchor(null)} />}
    </>
  )
}
