import Code from '@mui/icons-material/Code'
import ViewSidebarOutlined from '@mui/icons-material/ViewSidebarOutlined'
import Box from '@mui/material/Box'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { setDocumentView, useDocumentView } from '../documentView.ts'
import { ToolButton, ToolChoice } from './toolbarParts.tsx'

const percent = (zoom: number) => `${Math.round(zoom * 100)}%`
const zooms = [
  { value: null, label: 'Fit width' },
  ...[0.5, 0.75, 1, 1.25, 1.5, 2].map((value) => ({ value, label: percent(value) })),
]

/** At the end of the toolbar. `sourceName` is the notation in which the words can be edited as plain text. */
export function ViewTools({ sourceName }: { sourceName: string }) {
  const { manualZoom, displayZoom, isSourceShown } = useDocumentView()
  const isPanelOpen = useEditorStore((state) => state.rightPanelOpen)
  return (
    <Box sx={{ ml: 'auto', display: 'flex', alignItems: 'center', gap: 0.25 }}>
      <ToolButton
        label={`Edit as ${sourceName}`}
        Icon={Code}
        isOn={isSourceShown}
        onClick={() => setDocumentView({ isSourceShown: !isSourceShown, activeHighlighter: null })}
      />
      <ToolChoice<number | null>
        label="Zoom"
        value={manualZoom}
        options={zooms}
        shown={percent(displayZoom)}
        onChange={(zoom) => setDocumentView({ manualZoom: zoom })}
      />
      <ToolButton
        label="Side panel"
        Icon={ViewSidebarOutlined}
        isOn={isPanelOpen}
        onClick={() => useEditorStore.getState().toggleRightPanel()}
      />
    </Box>
  )
}
