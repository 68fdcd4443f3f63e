import { command } from '../../app/index.ts'

export default command({
  id: 'share',
  when: (state) => state.activeSlideId !== null,
  run: ({ getState }) => getState().openShareModal(),
})
