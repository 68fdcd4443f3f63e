import { command, isOnCanvas } from '../../../ui/commands/command.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { pixelSelectionStore } from '../areas/pixelSelection.ts'

const hasArea = () => pixelSelectionStore.getSelection() !== null
// What reads pixels comes when it is asked for: the window starts without it.
const load = () => import('../areas/areaActions.ts')

export default [
  command({
    id: 'copy-merged',
    // Its keys also copy a slide: the canvas tells the two apart.
    keys: [],
    when: (state) => isOnCanvas(state) && hasArea(),
    run: async () => {
      const result = await (await load()).copyMergedSelection()
      if (!result.ok) toastService.error(result.error)
    },
  }),
  command({
    id: 'invert-area',
    title: 'Invert Marked Area',
    keys: 'Mod+Shift+I',
    menuAfter: 'edit:picture',
    when: (state) => isOnCanvas(state) && hasArea(),
    run: async () => (await load()).invertSelection(),
  }),
]
