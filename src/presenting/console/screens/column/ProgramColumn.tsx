import Box from '@mui/material/Box'
import { OutputsMenu } from '../outputs/OutputsMenu.tsx'
import { useRenderSourceRows } from '../outputs/useRenderSourceRows.ts'
import { inLowWindow } from '../controls.tsx'
import { consoleParts } from '../parts.ts'
import { ClearLayerButtons, LiveStepControls } from './liveButtons.tsx'
import { LivePreviewWidget } from './LivePreviewWidget.tsx'
import { LiveVideoTransport } from './LiveVideoTransport.tsx'
import { AudiencePanel } from './AudiencePanel.tsx'
import { RendererFeedsRow } from './RendererFeedsRow.tsx'
import { TimelineRecorder } from '../../../timeline/TimelineRecorder.tsx'

/** What the room sees, and the few buttons that change it. Those never move: only what lies below them comes and goes. */
export function ProgramColumn() {
  const [program] = useRenderSourceRows()
  const { SessionHeader, SessionNotices, SessionDriver } = consoleParts.use()
  return (
    <>
      <Box
        sx={{
          display: 'grid',
          gridTemplateColumns: '100%',
          gridAutoRows: 'max-content',
          gap: 1,
          [inLowWindow]: { gap: 0.75 },
          mx: -1.5,
          px: 1.5,
          overflowY: 'auto',
        }}
      >
        <Box sx={{ height: 30 }}>{SessionHeader && <SessionHeader />}</Box>
        <LivePreviewWidget row={program!} />
        <LiveStepControls />
        <ClearLayerButtons />
        <LiveVideoTransport />
        <TimelineRecorder />
        <OutputsMenu />
        <RendererFeedsRow variant="rail" />
        {SessionDriver && <SessionDriver />}
      </Box>
      {SessionNotices && <SessionNotices />}
      <AudiencePanel />
    </>
  )
}
