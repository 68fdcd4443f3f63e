import Box from '@mui/material/Box'
import Tab from '@mui/material/Tab'
import Tabs from '@mui/material/Tabs'
import { ErrorBoundary } from '../../ui/errors/ErrorBoundary.tsx'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { setDocumentView, useDocumentView } from '../documentView.ts'
import type { EditorSession } from '../session/editorSession.ts'
import { DocumentPropertiesPanel } from '../slides/DocumentPropertiesPanel.tsx'
import { EditSlidesPanel } from '../slides/EditSlidesPanel.tsx'

const widthPx = 300

export function DocumentSidePanel({ session }: { session: EditorSession }) {
  const isOpen = useEditorStore((state) => state.rightPanelOpen)
  const tab = useDocumentView((view) => view.panelTab)
  const onTabChange = (panelTab: typeof tab) => setDocumentView({ panelTab })
  return (
    <Box
      component="aside"
      aria-label="Slides and properties"
      inert={!isOpen}
      sx={{
        flex: 'none',
        display: 'flex',
        flexDirection: 'column',
        width: widthPx,
        mr: isOpen ? 0 : `${-widthPx}px`,
        transition: 'margin-right 0.25s',
        bgcolor: 'var(--bg-paper)',
        borderLeft: '1px solid var(--border-default)',
      }}
    >
      <Tabs
        variant="fullWidth"
        value={tab}
        onChange={(_event, next: typeof tab) => onTabChange(next)}
        sx={{ flex: 'none' }}
      >
        <Tab label="Slides" value="slides" />
        <Tab label="Properties" value="properties" />
      </Tabs>
      <ErrorBoundary key={tab} componentName={tab === 'slides' ? 'EditSlidesPanel' : 'DocumentPropertiesPanel'}>
        {tab === 'slides' ? <EditSlidesPanel session={session} /> : <DocumentPropertiesPanel session={session} />}
      </ErrorBoundary>
    </Box>
  )
}
