import { command, isOnCanvas } from '../../app/index.ts'
import { moveLayersToNewSlide } from './moveToNewSlide.ts'

export default command({
  id: 'move-to-new-slide',
  title: 'Move to New Slide',
  menuAfter: 'select-all',
  when: (state) => isOnCanvas(state) && state.selectedLayerIds.length > 0 && state.activeSlideId !== null,
  run: moveLayersToNewSlide,
})
