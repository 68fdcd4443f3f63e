import type { EditorPanel } from '../panels.ts'
import { SlidesPanel } from './SlidesPanel.tsx'

export default { side: 'left', Panel: SlidesPanel } satisfies EditorPanel
