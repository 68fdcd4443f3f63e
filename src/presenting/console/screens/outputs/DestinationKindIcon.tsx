import CastOutlined from '@mui/icons-material/CastOutlined'
import DesktopWindowsOutlined from '@mui/icons-material/DesktopWindowsOutlined'
import OutputOutlined from '@mui/icons-material/OutputOutlined'
import RadioButtonChecked from '@mui/icons-material/RadioButtonChecked'
import SensorsOutlined from '@mui/icons-material/SensorsOutlined'
import SettingsInputComponentOutlined from '@mui/icons-material/SettingsInputComponentOutlined'
import VideocamOutlined from '@mui/icons-material/VideocamOutlined'
import type { DestinationKind } from '../../../../hooks/editorStore/consoleRecords.ts'

const icons: Partial<Record<DestinationKind, typeof OutputOutlined>> = {
  'native-display': DesktopWindowsOutlined,
  decklink: SettingsInputComponentOutlined,
  virtualcam: VideocamOutlined,
  'ov-device': CastOutlined,
  rtmp: SensorsOutlined,
  record: RadioButtonChecked,
}

export function DestinationKindIcon({ kind, size = 17 }: { kind: DestinationKind; size?: 14 | 17 }) {
  const Icon = icons[kind] ?? OutputOutlined
  return <Icon sx={{ fontSize: size, color: 'text.secondary' }} />
}
