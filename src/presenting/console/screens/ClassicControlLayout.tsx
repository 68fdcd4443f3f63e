import Box from '@mui/material/Box'
import { useRef, type ReactNode } from 'react'
import { useFitSidePanels, useResizablePanelWidth, type PanelWidth } from '../../../editor/sidePanels/index.ts'
import { ErrorBoundary } from '../../../ui/errors/ErrorBoundary.tsx'
import { livePalette } from '../../../ui/theme/livePalette.ts'
import { SlideSourceChip } from '../external/SlideSourceChip.tsx'
import { ConsoleButtonRow } from './ConsoleButtonRow.tsx'

const leftPanel = { storageKey: 'ovcLeftPanelWidth', defaultWidth: 280, minWidth: 220, maxWidth: 450 }
const rightPanel = { storageKey: 'ovcRightPanelWidth', defaultWidth: 320, minWidth: 260, maxWidth: 480 }
const column = { display: 'flex', flexDirection: 'column', minWidth: 0 }
const side = { ...column, bgcolor: livePalette.zoneBg }

const Edge = ({ label, panel }: { label: string; panel: PanelWidth }) => (
  <Box
    role="separator"
    aria-orientation="vertical"
    aria-label={label}
    onMouseDown={panel.handleMouseDown}
    {...panel.resizeDataProps}
    sx={{
      position: 'relative',
      zIndex: 1,
      bgcolor: 'var(--border-subtle)',
      cursor: 'col-resize',
      '&::after': { content: '""', position: 'absolute', inset: '0 -3px' },
      '&:hover': { bgcolor: livePalette.accent },
    }}
  />
)

/** The run sheet, the slides and what is on air. A fault in one column leaves the others working. */
export function ClassicControlLayout({
  left,
  right,
  children,
}: {
  left?: ReactNode
  right?: ReactNode
  children: ReactNode
}) {
  const screen = useRef<HTMLDivElement>(null)
  const leftWidth = useResizablePanelWidth({ ...leftPanel, edge: 'right' })
  const rightWidth = useResizablePanelWidth({ ...rightPanel, edge: 'left' })
  useFitSidePanels(screen, leftWidth, rightWidth, 0, 440)
  return (
    <Box
      ref={screen}
      style={{ gridTemplate: `minmax(0, 1fr) / ${leftWidth.width}px 1px minmax(0, 1fr) 1px ${rightWidth.width}px` }}
      sx={{ height: '100%', display: 'grid', bgcolor: livePalette.pageBg, color: livePalette.textPrimary }}
    >
      <Box sx={side}>
        <SlideSourceChip />
        <ErrorBoundary componentName="the playlist">{left}</ErrorBoundary>
      </Box>
      <Edge label="Resize the playlist" panel={leftWidth} />
      <Box component="main" aria-label="Slides" sx={column}>
        <ErrorBoundary componentName="the slides">{children}</ErrorBoundary>
        <ErrorBoundary componentName="the buttons">
          <ConsoleButtonRow />
        </ErrorBoundary>
      </Box>
      <Edge label="Resize the live controls" panel={rightWidth} />
      <Box
        component="aside"
        aria-label="Live controls"
        data-testid="classic-right-column-scroll"
        sx={{ ...side, gap: 1, px: 1.5, py: 1, overflowY: 'auto' }}
      >
        <ErrorBoundary componentName="the live controls">{right}</ErrorBoundary>
      </Box>
    </Box>
  )
}
