import Box from '@mui/material/Box'
import Tab from '@mui/material/Tab'
import Tabs from '@mui/material/Tabs'
import { lazy, Suspense, useState } from 'react'
import { ErrorBoundary, livePalette } from '../../../../app/index.ts'
import { OutputsMenu } from '../outputs/OutputsMenu.tsx'
import { useRenderSourceRows } from '../outputs/useRenderSourceRows.ts'
import { consoleParts } from '../parts.ts'
import { ClearLayerButtons, LiveStepControls } from './liveButtons.tsx'
import { LivePreviewWidget } from './LivePreviewWidget.tsx'
import { LiveVideoTransport } from './LiveVideoTransport.tsx'
import { OverlaysPanel } from './OverlaysPanel.tsx'
import { RendererFeedsRow } from './RendererFeedsRow.tsx'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { isBackendConnected } from '../../tools/showTools.ts'

const panels = {
  Overlays: OverlaysPanel,
  Destinations: lazy(async () => ({ default: (await import('./LiveDestinationsPanel.tsx')).LiveDestinationsPanel })),
  Tools: lazy(async () => ({ default: (await import('../tools/ShowToolsPanel.tsx')).ShowToolsPanel })),
}
type Name = keyof typeof panels

function Panels() {
  const [chosen, choose] = useState<Name>('Overlays')
  const hasTools = useEditorStore(isBackendConnected)
  const names = (Object.keys(panels) as Name[]).filter((name) => name !== 'Tools' || hasTools)
  const name = names.includes(chosen) ? chosen : 'Overlays'
  const Panel = panels[name]
  return (
    <Box sx={{ flex: '1 0 140px', minHeight: 0, display: 'flex', flexDirection: 'column' }}>
      <Tabs
        value={name}
        onChange={(_, value: Name) => choose(value)}
        sx={{ flex: 'none', minHeight: 34, borderBottom: '1px solid var(--border-subtle)' }}
      >
        {names.map((one) => (
          <Tab
            key={one}
            value={one}
            label={one}
            sx={{ minHeight: 34, minWidth: 0, px: 1.25, py: 0, fontSize: 13, textTransform: 'none' }}
          />
        ))}
      </Tabs>
      <Box role="tabpanel" aria-label={name} sx={{ flex: '1 1 0', pt: 1, overflowY: 'auto' }}>
        <ErrorBoundary key={name} componentName="this panel">
          <Suspense fallback={null}>
            <Panel />
          </Suspense>
        </ErrorBoundary>
      </Box>
    </Box>
  )
}

/** What the room sees, and the few buttons that change it. Those never move: only what lies below them comes and goes. */
export function ProgramColumn() {
  const [program, ...others] = useRenderSourceRows()
  const { SessionHeader } = consoleParts
  return (
    <Box
      component="aside"
      aria-label="Live controls"
      sx={{
        display: 'flex',
        flexDirection: 'column',
        gap: 1,
        px: 1.5,
        py: 1,
        overflowY: 'auto',
        bgcolor: livePalette.zoneBg,
        borderLeft: '1px solid var(--border-subtle)',
      }}
    >
      {SessionHeader && <SessionHeader />}
      <LivePreviewWidget row={program!} />
      <LiveStepControls />
      <ClearLayerButtons />
      <LiveVideoTransport />
      <OutputsMenu />
      <RendererFeedsRow rows={others} />
      <Panels />
    </Box>
  )
}
