import Box from '@mui/material/Box'
import { stackLook } from '../../../../ui/fields/fieldLayout.tsx'
import { RecordDestinationSettings, RtmpDestinationSettings } from '../encoding/encoderSettings.tsx'
import { outputKindSettings } from '../parts.ts'
import { DecklinkSettings } from './DecklinkSettings.tsx'
import type { KindProps } from './kindFields.tsx'
import { NdiDestinationSettings } from './NdiDestinationSettings.tsx'
import { VirtualcamDestinationSettings } from './VirtualcamDestinationSettings.tsx'
import { ScreenDisplaySettings, WindowSizeSettings } from './windowSettings.tsx'

const localSettings: typeof outputKindSettings = {
  popout: WindowSizeSettings,
  'native-display': ScreenDisplaySettings,
  ndi: NdiDestinationSettings,
  decklink: DecklinkSettings,
  virtualcam: VirtualcamDestinationSettings,
  record: RecordDestinationSettings,
  rtmp: RtmpDestinationSettings,
}

export function OutputKindSettings({ destination }: KindProps) {
  const Settings = localSettings[destination.kind] ?? outputKindSettings[destination.kind]
  if (!Settings) return null
  return (
    <Box sx={stackLook}>
      <Settings destination={destination} />
    </Box>
  )
}
