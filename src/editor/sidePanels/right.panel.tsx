import useMediaQuery from '@mui/material/useMediaQuery'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { EditorPanel } from '../panels.ts'
import { EditorRightPanel } from './EditorRightPanel.tsx'

function RightPanel() {
  const isOpen = useEditorStore((state) => state.rightPanelOpen)
  const isMobile = useMediaQuery('(max-width: 767px)')
  return <EditorRightPanel isOpen={isOpen} isMobile={isMobile} />
}

export default { side: 'right', name: 'EditorRightPanel', Panel: RightPanel } satisfies EditorPanel
