import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import RadioButtonChecked from '@mui/icons-material/RadioButtonChecked'
import RadioButtonUnchecked from '@mui/icons-material/RadioButtonUnchecked'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { counted } from '../../../../services/app/amountTexts.ts'
import { findInput, listAudioInputDevices } from '../../../../services/audio/audioInputs.ts'
import {
  inputDeviceSourceId,
  narrationInputOf,
  sourceMixPairs,
  type AudioInputDevice,
} from '../../../../services/audio/audioRoutes.ts'
import { Section } from '../../../../ui/dialogs/Section.tsx'
import { Hint } from '../../../../ui/fields/fieldLayout.tsx'
import { IconAction } from '../controls.tsx'
import { AudioLevelMeter } from './AudioLevelMeter.tsx'
import { ChannelRoutingPopover } from './ChannelRoutingPopover.tsx'
import { useDevices } from './useAudioLists.ts'

const { getState } = useEditorStore
const rowLook = {
  display: 'flex',
  alignItems: 'center',
  gap: 1,
  px: 1.5,
  py: 0.75,
  fontSize: 13,
  border: '1px solid var(--border-default)',
  borderRadius: 'var(--radius-lg)',
}
const nameLook = { flex: 1, minWidth: 0, overflowWrap: 'anywhere' }

function AddedInput({ input, isConnected }: { input: AudioInputDevice; isConnected: boolean }) {
  const { deviceId, label, channelCount } = input
  const registry = useEditorStore((state) => state.audioRoutes)
  const sourceId = inputDeviceSourceId(deviceId)
  const isNarrating = narrationInputOf(registry) === input
  return (
    <Box sx={{ ...rowLook, bgcolor: 'var(--bg-elevated)' }}>
      <Box sx={nameLook}>
        {label}
        <Hint isWarning={!isConnected}>
          {isConnected
            ? `Connected · ${counted(channelCount, 'channel')}`
            : 'Not connected — it is heard again when it is back'}
        </Hint>
      </Box>
      <AudioLevelMeter name={`Level of ${label}`} sourceId={sourceId} />
      <IconAction
        label={`Use ${label} for recording narration`}
        tip={isNarrating ? 'Session recordings are narrated from this input' : 'Use this input for recording narration'}
        Icon={isNarrating ? RadioButtonChecked : RadioButtonUnchecked}
        aria-pressed={isNarrating}
        onClick={() => getState().audioSetNarrationInputDevice(deviceId)}
      />
      <ChannelRoutingPopover
        title={`${label} — into the program mix`}
        source={input}
        destination={{ label: 'Program mix', channelCount: registry.mixChannelCount }}
        pairs={sourceMixPairs(registry, sourceId, channelCount)}
        onSetPairs={(pairs) => getState().audioSetSourceMixPairs(sourceId, pairs)}
      />
      <IconAction
        label={`Remove ${label}`}
        tip="Remove this input"
        Icon={DeleteOutlined}
        onClick={() => getState().audioRemoveInputDevice(deviceId)}
      />
    </Box>
  )
}

export function AudioInputsPanel() {
  const [present, rescan] = useDevices(listAudioInputDevices)
  const added = useEditorStore((state) => state.audioRoutes.inputDevices)
  const connected = new Map(added.map((input) => [input, findInput(input, present ?? [], added)]))
  const others = (present ?? []).filter((device) => !Array.from(connected.values()).includes(device))
  return (
    <Section title="Audio inputs">
      {added.map((input) => (
        <AddedInput key={input.deviceId} input={input} isConnected={!present || connected.get(input) !== undefined} />
      ))}
      {others.map((device) => (
        <Box key={device.deviceId} sx={rowLook}>
          <Box sx={nameLook}>
            {device.label}
            <Hint>{counted(device.channelCount, 'channel')}</Hint>
          </Box>
          <Button
            size="small"
            aria-label={`Add ${device.label}`}
            onClick={() => getState().audioAddInputDevice(device)}
          >
            Add
          </Button>
        </Box>
      ))}
      {!added.length && !others.length && (
        <Box sx={rowLook}>{present ? 'No audio inputs detected.' : 'Looking for input devices…'}</Box>
      )}
      <Box sx={{ display: 'flex', alignItems: 'start', gap: 2 }}>
        <Hint>
          Add a microphone or interface to make it a source: it lands on the program mix with its own channels, and
          every output that can carry audio starts carrying it. Open Audio routing… to choose which of its channels feed
          which mix channels. Session recordings are narrated from the input marked with the dot — the first one you
          add, until you say otherwise; with no inputs added, the system default microphone.
        </Hint>
        <Button size="small" title="Look for input devices again" aria-label="Rescan audio inputs" onClick={rescan}>
          Rescan
        </Button>
      </Box>
    </Section>
  )
}
