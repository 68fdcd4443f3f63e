import type { EditorPanel } from '../panels.ts'
import { SlidesPanel } from './SlidesPanel.tsx'

export default { side: 'left', name: 'EditSlidesPanel', Panel: SlidesPanel } satisfies EditorPanel
