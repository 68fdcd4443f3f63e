import { command } from '../../ui/commands/command.ts'

export default command({
  id: 'outputs:close-all',
  whileTyping: true,
  when: ({ ovcWorkspace }) =>
    ovcWorkspace?.destinations.some(
      ({ kind, status }) => (kind === 'popout' || kind === 'native-display') && status !== 'not-armed',
    ) ?? false,
  // The console comes with its screen: the editor starts without it.
  run: async () => (await import('./outputs/destinations.ts')).closeAllOutputWindows(),
})
