import { command } from '../ui/commands/command.ts'

export default command({
  id: 'present.join-code',
  title: 'Show Join QR',
  keys: 'F6',
  whileTyping: true,
  menuAfter: 'outputs:open',
  when: (state) => state.editorMode === 'control',
  disabledReason: (state) => (state.ovStatus === 'live' ? null : 'Go live first: the code belongs to a session.'),
  run: async () => (await import('./interaction/overlaySlides.ts')).toggleJoinCard(),
})
