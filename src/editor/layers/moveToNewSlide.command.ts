import { command, isOnCanvas } from '../../ui/commands/command.ts'
import { moveLayersToNewSlide } from './moveToNewSlide.ts'

export default command({
  id: 'move-to-new-slide',
  title: 'Move to New Slide',
  menuAfter: 'edit:arrange',
  when: (state) => isOnCanvas(state) && state.selectedLayerIds.length > 0 && state.activeSlideId !== null,
  run: moveLayersToNewSlide,
})
