import ExpandLess from '@mui/icons-material/ExpandLess'
import ExpandMore from '@mui/icons-material/ExpandMore'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useState } from 'react'
import { CommitTextField } from '../../../../ui/fields/CommitTextField.tsx'
import type { OutputDestination } from '../../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { isLocalDestination } from '../../outputs/destinationKinds.ts'
import { ovcRemoveDestination, ovcUpdateDestination } from '../../outputs/destinations.ts'
import {
  destinationKindLabel,
  destinationStatusText,
  destinationSummary,
  pairedScreenStatus,
} from '../../outputs/outputWords.ts'
import { ovcSetDestinationRenderSource } from '../../outputs/routing.ts'
import { consolePorts } from '../../ports.ts'
import { caption, ChoiceChip, IconAction, oneLine } from '../controls.tsx'
import { OutputAudioSection } from '../audio/OutputAudioSection.tsx'
import { RecordingBadge } from '../encoding/RecordingBadge.tsx'
import { OutputKindSettings } from '../kinds/OutputKindSettings.tsx'
import { DestinationKindIcon } from './DestinationKindIcon.tsx'
import { OutputStatsStrip } from './OutputStatsStrip.tsx'
import { DestinationChips, DestinationSwitch, ScreenShowsSettings } from './destinationFields.tsx'
import { useFocusMark } from './useFocusMark.ts'

interface Props {
  destination: OutputDestination
}

function RendererChip({ destination: { id, label, renderSourceId } }: Props) {
  const sources = useEditorStore((state) => state.ovcWorkspace!.renderSources)
  const entries = () => [
    'Renderer',
    ...sources.map((source) => ({
      label: source.label,
      isOn: source.id === renderSourceId,
      act: () => ovcSetDestinationRenderSource(id, source.id),
    })),
  ]
  const own = sources.find((source) => source.id === renderSourceId)
  return <ChoiceChip name={`Renderer of ${label}`} label={own?.label ?? 'No renderer'} entries={entries} />
}

/** All that can be set for one output. */
export function OutputSettings({ destination }: Props) {
  const { id, kind, label } = destination
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: '100%', gap: 1.5 }}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1 }}>
        <Box sx={{ flex: 1 }}>
          <CommitTextField
            label="Name"
            value={label}
            onChange={(name) => name.trim() && ovcUpdateDestination(id, { label: name.trim() })}
          />
        </Box>
        <Button size="small" color="error" aria-label={`Remove ${label}`} onClick={() => ovcRemoveDestination(id)}>
          Remove
        </Button>
      </Box>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 0.75 }}>
        <RendererChip destination={destination} />
        <DestinationChips destination={destination} />
      </Box>
      <OutputStatsStrip destination={destination} variant="row" />
      <OutputKindSettings destination={destination} />
      <OutputAudioSection destination={destination} />
      {isLocalDestination(kind) && <ScreenShowsSettings destination={destination} />}
    </Box>
  )
}

/** Its switch, its name and how it is. */
export function OutputHeading({ destination }: Props) {
  const { kind, label, status, encoderStartedAtMs: startedAtMs } = destination
  const paired = kind === 'ov-device' ? pairedScreenStatus(destination, consolePorts.audience.isLive()) : null
  const summary = destinationSummary(destination)
  const words = [
    paired?.note ?? destinationStatusText(destination),
    !summary || summary === label ? destinationKindLabel(kind) : summary,
  ]
  return (
    <>
      <DestinationSwitch destination={destination} />
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.75, fontSize: 14 }}>
          <DestinationKindIcon kind={kind} size={14} />
          <Box sx={oneLine}>{label}</Box>
          {status === 'armed' && startedAtMs && (
            <RecordingBadge startedAtMs={startedAtMs} label={kind === 'rtmp' ? 'LIVE' : 'REC'} />
          )}
          <OutputStatsStrip destination={destination} variant="compact" />
        </Box>
        <Box
          title={words.join(' · ')}
          sx={{ ...caption, ...(status === 'error' ? { color: 'error.light', overflowWrap: 'anywhere' } : oneLine) }}
        >
          {words.join(' · ')}
        </Box>
      </Box>
    </>
  )
}

export function OutputRow({ destination, isFocused }: Props & { isFocused: boolean }) {
  const [isOpen, setOpen] = useState(isFocused)
  return (
    <Box component="li" ref={useFocusMark(isFocused)} sx={{ borderTop: '1px solid var(--border-subtle)' }}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.5, minHeight: 48, py: 0.5, pr: 1 }}>
        <OutputHeading destination={destination} />
        <IconAction
          label={`Settings of ${destination.label}`}
          Icon={isOpen ? ExpandLess : ExpandMore}
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        />
      </Box>
      {isOpen && (
        <Box sx={{ px: 1.5, pb: 1.5 }}>
          <OutputSettings destination={destination} />
        </Box>
      )}
    </Box>
  )
}
