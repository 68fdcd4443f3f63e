import Box from '@mui/material/Box'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { listAudioOutputDevices } from '../../../../services/audio/audioInputs.ts'
import { Section } from '../../../../ui/dialogs/Section.tsx'
import { Hint } from '../../../../ui/fields/fieldLayout.tsx'
import { AudioInputsPanel } from './AudioInputsPanel.tsx'
import { OutputDeviceField } from './OutputDeviceField.tsx'
import { ProgramMixPanel } from './ProgramMixPanel.tsx'
import { useDevices } from './useAudioLists.ts'

const { getState } = useEditorStore

/** The section of the settings. */
export function AudioDevicesPanel() {
  const [devices] = useDevices(listAudioOutputDevices)
  const monitorId = useEditorStore((state) => state.audioMonitorDeviceId)
  const previewId = useEditorStore((state) => state.guestPreviewDeviceId)
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: '100%', gap: 3 }}>
      <Section title="Speakers">
        <OutputDeviceField
          label="Program monitor"
          devices={devices}
          value={monitorId}
          noneLabel="System default"
          onChange={(id) => getState().audioSetMonitorDevice(id)}
        />
        <Hint>
          Where screens play their sound unless they name another device, and where you hear what no screen plays.
        </Hint>
        <OutputDeviceField
          label="Guest preview"
          devices={devices}
          value={previewId}
          noneLabel="None"
          onChange={(id) => getState().audioSetGuestPreviewDevice(id)}
        />
        <Hint>Headphones on which you hear a remote guest before the room does.</Hint>
      </Section>
      <ProgramMixPanel devices={devices} />
      <AudioInputsPanel />
    </Box>
  )
}
