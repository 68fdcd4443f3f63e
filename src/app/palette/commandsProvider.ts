import BoltOutlined from '@mui/icons-material/BoltOutlined'
import PlayArrowOutlined from '@mui/icons-material/PlayArrowOutlined'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { canRun, listCommands, runCommand, type ListedCommand } from '../commands/registry.ts'
import { listTabs, type Screen } from '../frame/screens.ts'
import { showKeys } from '../keys/chords.ts'
import { framePorts } from '../ports.ts'
import type { PaletteProvider, PaletteResult } from './types.ts'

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

/** The same commands as in the menus, as far as they can run now, and the screens. */
export const commandsProvider: PaletteProvider = {
  id: providerId,
  label: 'Commands',
  Icon: BoltOutlined,
  keywords: ['command', 'action', 'menu', 'go to'],
  searchNow: (_query, { mode }) => {
    const state = useEditorStore.getState()
    const tabs = listTabs(state.timelineEditModeEnabled, framePorts().account.isAdmin)
    return [
      ...tabs.filter(({ key }) => key !== mode).map(screenResult),
      ...listCommands()
        .filter((command) => command.id !== 'command-palette' && canRun(command, state))
        .map(commandResult),
    ]
  },
}
