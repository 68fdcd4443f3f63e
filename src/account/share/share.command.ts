import { command } from '../../ui/commands/command.ts'

export default command({
  id: 'share',
  when: (state) => state.activeSlideId !== null,
  run: ({ getState }) => getState().openShareModal(),
})
