import AssignmentOutlined from '@mui/icons-material/AssignmentOutlined'
import BadgeOutlined from '@mui/icons-material/BadgeOutlined'
import BuildOutlined from '@mui/icons-material/BuildOutlined'
import CloudOutlined from '@mui/icons-material/CloudOutlined'
import FolderOutlined from '@mui/icons-material/FolderOutlined'
import GroupsOutlined from '@mui/icons-material/GroupsOutlined'
import ImageOutlined from '@mui/icons-material/ImageOutlined'
import KeyboardOutlined from '@mui/icons-material/KeyboardOutlined'
import PaletteOutlined from '@mui/icons-material/PaletteOutlined'
import StorageOutlined from '@mui/icons-material/StorageOutlined'
import SystemUpdateAlt from '@mui/icons-material/SystemUpdateAlt'
import TuneOutlined from '@mui/icons-material/TuneOutlined'
import { lazy, type ComponentType } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { hasOrgAccounts } from '../../services/account/orgBackend.ts'
import { hasHost } from '../../services/app/hasHost.ts'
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
    id: 'connections',
    label: 'Connections',
    Icon: CloudOutlined,
    Panel: from(async () => (await import('./ConnectionsPanel.tsx')).ConnectionsPanel),
    group: 'app',
  },
  {
    id: 'organization',
    label: 'Organization',
    Icon: GroupsOutlined,
    Panel: from(async () => (await import('../../account/index.ts')).loadOrganizationPanel()),
    group: 'app',
    isThere: hasOrgAccounts,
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
    id: 'theme',
    label: 'Theme',
    Icon: PaletteOutlined,
    Panel: from(async () => (await import('./ThemeTokenEditor.tsx')).ThemeTokenEditor),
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
