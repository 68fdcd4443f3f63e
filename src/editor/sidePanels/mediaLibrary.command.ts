import { command, isOnCanvas } from '../../ui/commands/command.ts'
import { useRightTab } from './rightTab.ts'

export default command({
  id: 'media-library',
  title: 'Media Library',
  menuAfter: 'toggle-right-panel',
  when: isOnCanvas,
  run({ getState }) {
    getState().setRightPanelOpen(true)
    useRightTab.setState({ tab: 'Media' })
  },
})
