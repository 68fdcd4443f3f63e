import BoltOutlined from '@mui/icons-material/BoltOutlined'
import PlayArrowOutlined from '@mui/icons-material/PlayArrowOutlined'
import { appMenu, listMenuItems } from '../../../bridge/appMenu.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { canRun, listCommands, runCommand, type ListedCommand } from '../../ui/commands/registry.ts'
import { listTabs, type Screen } from '../frame/screens.ts'
import { showKeys } from '../../ui/keys/chords.ts'
import { framePorts } from '../../ui/requests/framePorts.ts'
import type { PaletteProvider, PaletteResult } from '../../ui/palette/types.ts'

const providerId = 'commands'

const commandResult = ({ id, title, keys }: ListedCommand): PaletteResult => ({
  id: `command:${id}`,
  providerId,
  title,
  kind: 'command',
  actions: () => [
    {
      id: 'run',
      label: keys[0] ? showKeys(keys[0]) : 'Run',
      Icon: PlayArrowOutlined,
      run: () => runCommand(id),
    },
  ],
})
const screenResult = ({ key, label, Icon }: Screen): PaletteResult => ({
  id: `mode:${key}`,
  providerId,
  title: `Go to ${label}`,
  kind: 'command',
  actions: () => [{ id: 'go', label: 'Go', Icon, run: (context) => context.setMode(key) }],
})

const adminCommands = new Set(
  appMenu.flatMap(({ entries }) => listMenuItems(entries)).flatMap(({ id, isAdminOnly }) => (isAdminOnly ? [id] : [])),
)

/** The same commands as in the menus, as far as they can run now, and the screens. */
export const commandsProvider: PaletteProvider = {
  id: providerId,
  label: 'Commands',
  Icon: BoltOutlined,
  keywords: ['command', 'action', 'menu', 'go to'],
  searchNow: (_query, { mode }) => {
    const state = useEditorStore.getState()
    const { isAdmin } = framePorts().account
    const isOffered = ({ id }: ListedCommand) => id !== 'command-palette' && (isAdmin || !adminCommands.has(id))
    const tabs = listTabs(state.timelineEditModeEnabled, isAdmin)
    return [
      ...tabs.filter(({ key }) => key !== mode).map(screenResult),
      ...listCommands()
        .filter((command) => isOffered(command) && canRun(command, state))
        .map(commandResult),
    ]
  },
}
