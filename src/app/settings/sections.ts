import AssignmentOutlined from '@mui/icons-material/AssignmentOutlined'
import BadgeOutlined from '@mui/icons-material/BadgeOutlined'
import BuildOutlined from '@mui/icons-material/BuildOutlined'
import CableOutlined from '@mui/icons-material/CableOutlined'
import CategoryOutlined from '@mui/icons-material/CategoryOutlined'
import CloudOutlined from '@mui/icons-material/CloudOutlined'
import FolderOutlined from '@mui/icons-material/FolderOutlined'
import GroupsOutlined from '@mui/icons-material/GroupsOutlined'
import ImageOutlined from '@mui/icons-material/ImageOutlined'
import KeyboardOutlined from '@mui/icons-material/KeyboardOutlined'
import Language from '@mui/icons-material/Language'
import LabelOutlined from '@mui/icons-material/LabelOutlined'
import PaletteOutlined from '@mui/icons-material/PaletteOutlined'
import StorageOutlined from '@mui/icons-material/StorageOutlined'
import SystemUpdateAlt from '@mui/icons-material/SystemUpdateAlt'
import TuneOutlined from '@mui/icons-material/TuneOutlined'
import VideocamOutlined from '@mui/icons-material/VideocamOutlined'
import VolumeUpOutlined from '@mui/icons-material/VolumeUpOutlined'
import { lazy, type ComponentType } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { framePorts } from '../../ui/requests/framePorts.ts'
import { hasLocalServer } from './localServers.ts'

type Panel = ComponentType<{ onClose: () => void }>
export interface SettingsSection {
  /** What `openSettings` is asked for. */
  id: string
  label: string
  Icon: ComponentType<{ sx?: object }>
  Panel: Panel
  group: 'app' | 'project'
  /** Asked each time the settings open; without it the section is always there. */
  isThere?: () => boolean | Promise<boolean>
}
const from = (load: () => Promise<Panel>) => lazy(async () => ({ default: await load() }))

/** In the order of the list. An area whose settings belong here adds its row. */
export const settingsSections: readonly SettingsSection[] = [
  {
    id: 'organization',
    label: 'Organization',
    Icon: GroupsOutlined,
    Panel: from(async () => (await import('../../account/index.ts')).loadOrganizationPanel()),
    group: 'app',
  },
  {
    id: 'connections',
    label: 'Connections',
    Icon: CloudOutlined,
    Panel: from(async () => (await import('./ConnectionsPanel.tsx')).ConnectionsPanel),
    group: 'app',
  },
  {
    id: 'storage',
    label: 'Storage',
    Icon: StorageOutlined,
    Panel: from(async () => (await import('./StoragePanel.tsx')).StoragePanel),
    group: 'app',
    isThere: hasHost,
  },
  {
    id: 'devices',
    label: 'Audio Devices',
    Icon: VolumeUpOutlined,
    Panel: from(async () => (await import('../../presenting/console/index.ts')).loadAudioDevicesPanel()),
    group: 'app',
  },
  {
    id: 'videoInputs',
    label: 'Video Inputs',
    Icon: VideocamOutlined,
    Panel: from(async () => (await import('../../editor/index.ts')).loadVideoInputsList()),
    group: 'app',
  },
  {
    id: 'theme',
    label: 'Theme',
    Icon: PaletteOutlined,
    Panel: from(async () => (await import('./ThemeTokenEditor.tsx')).ThemeTokenEditor),
    group: 'app',
  },
  {
    id: 'slideGroups',
    label: 'Slide Groups',
    Icon: LabelOutlined,
    Panel: from(async () => (await import('./vocabulary/SlideGroupsPanel.tsx')).SlideGroupsPanel),
    group: 'app',
  },
  {
    id: 'forms',
    label: 'Forms',
    Icon: AssignmentOutlined,
    Panel: from(async () => (await import('./forms/PhoneFormsPanel.tsx')).PhoneFormsPanel),
    group: 'app',
  },
  {
    id: 'roles',
    label: 'Roles',
    Icon: CategoryOutlined,
    Panel: from(async () => (await import('./vocabulary/RolesPanel.tsx')).RolesPanel),
    group: 'app',
  },
  {
    id: 'licenses',
    label: 'Licenses',
    Icon: BadgeOutlined,
    Panel: from(async () => (await import('./LicensesPanel.tsx')).LicensesPanel),
    group: 'app',
    isThere: hasHost,
  },
  {
    id: 'renderApi',
    label: 'Render API',
    Icon: ImageOutlined,
    Panel: from(async () => (await import('./LocalServerPanel.tsx')).RenderApiPanel),
    group: 'app',
    isThere: () => hasLocalServer('renderApi'),
  },
  {
    id: 'controlApi',
    label: 'Control API',
    Icon: TuneOutlined,
    Panel: from(async () => (await import('./LocalServerPanel.tsx')).ControlApiPanel),
    group: 'app',
    isThere: () => hasLocalServer('controlApi'),
  },
  {
    id: 'controlModules',
    label: 'Control Modules',
    Icon: CableOutlined,
    Panel: from(async () => (await import('../../control/index.ts')).loadModuleHostSettingsPanel()),
    group: 'app',
    isThere: hasHost,
  },
  {
    id: 'hotkeys',
    label: 'Hotkeys',
    Icon: KeyboardOutlined,
    Panel: from(async () => (await import('./HotkeysPanel.tsx')).HotkeysPanel),
    group: 'app',
  },
  {
    id: 'developer',
    label: 'Developer',
    Icon: BuildOutlined,
    Panel: from(async () => (await import('./DeveloperPanel.tsx')).DeveloperPanel),
    group: 'app',
  },
  {
    id: 'updates',
    label: 'Updates',
    Icon: SystemUpdateAlt,
    Panel: from(async () => (await import('./UpdatesPanel.tsx')).UpdatesPanel),
    group: 'app',
    isThere: hasHost,
  },
  {
    id: 'siteComponents',
    label: 'Site Components',
    Icon: Language,
    Panel: from(async () => (await import('../../website/index.ts')).loadSitePanel()),
    group: 'app',
    isThere: () => hasHost() && framePorts().account.isAdmin,
  },
  {
    id: 'project',
    label: 'Project',
    Icon: FolderOutlined,
    Panel: from(async () => (await import('./ProjectPanel.tsx')).ProjectPanel),
    group: 'project',
    isThere: () => useEditorStore.getState().currentProjectPath !== null,
  },
]

export async function listSections(): Promise<SettingsSection[]> {
  const answers = await Promise.all(settingsSections.map(async ({ isThere }) => isThere?.() ?? true))
  return settingsSections.filter((_section, index) => answers[index])
}
