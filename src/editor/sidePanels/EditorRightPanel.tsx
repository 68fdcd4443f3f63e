import Box from '@mui/material/Box'
import Tab from '@mui/material/Tab'
import Tabs from '@mui/material/Tabs'
import { lazy, Suspense, useEffect, useLayoutEffect } from 'react'
import { ErrorBoundary } from '../../ui/errors/ErrorBoundary.tsx'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { MediaLibrary } from '../../media/index.ts'
import { CanvasZoomControls } from '../canvas/CanvasZoomControls.tsx'
import { LayersPanel } from '../layers/LayersPanel.tsx'
import { PropertiesPanel } from '../properties/PropertiesPanel.tsx'
import { panelInsetPx } from '../slides/SlidesPanelShell.tsx'
import { useRightTab, type RightTab } from './rightTab.ts'
import { useResizablePanelWidth, type PanelWidth } from './useResizablePanelWidth.ts'

const AssetsPanel = lazy(async () => ({ default: (await import('../assets/AssetsPanel.tsx')).AssetsPanel }))
const tabs = [
  { label: 'Properties', name: 'PropertiesPanel', Content: PropertiesPanel },
  { label: 'Layers', name: 'LayersPanel', Content: LayersPanel },
  { label: 'Media', name: 'MediaLibrary', Content: MediaLibrary },
  { label: 'Assets', name: 'AssetsPanel', Content: AssetsPanel },
] as const

/** The Properties tab comes to the front when another part of the editor asks for it. */
function useTab() {
  useEffect(
    () =>
      useEditorStore.subscribe(({ _propertiesPanelFocusRequest: request }, before) => {
        if (request && request !== before._propertiesPanelFocusRequest) useRightTab.setState({ tab: 'Properties' })
      }),
    [],
  )
  return useRightTab(({ tab }) => tabs.find(({ label }) => label === tab)!)
}

const surface = {
  bgcolor: 'var(--bg-paper)',
  border: '1px solid var(--border-default)',
  boxShadow: 'var(--shadow-panel)',
}

const Handle = ({ onMouseDown }: Pick<Partial<PanelWidth>, never> & { onMouseDown: PanelWidth['handleMouseDown'] }) => (
  <Box
    aria-hidden
    onMouseDown={onMouseDown}
    sx={{
      position: 'absolute',
      left: -3,
      top: 0,
      bottom: 0,
      width: 6,
      zIndex: 20,
      display: 'grid',
      placeItems: 'center',
      cursor: 'col-resize',
      '&::after': {
        content: '""',
        width: 3,
        height: 40,
        borderRadius: 2,
        bgcolor: 'divider',
        opacity: 0,
        transition: 'opacity 0.15s',
      },
      '&:hover::after, &:active::after': { opacity: 1 },
    }}
  />
)

interface ContentProps {
  isOpen: boolean
  tabHeightPx: number
  panelWidth?: number
}
function Content({ isOpen, tabHeightPx, panelWidth }: ContentProps) {
  const { label, name, Content: Shown } = useTab()
  return (
    <>
      <Tabs
        value={label}
        onChange={(_event, tab: RightTab) => useRightTab.setState({ tab })}
        variant="fullWidth"
        aria-label="Side panel"
        sx={{ flexShrink: 0, minHeight: tabHeightPx, borderBottom: '1px solid var(--border-default)' }}
      >
        {tabs.map((one) => (
          <Tab
            key={one.label}
            label={one.label}
            value={one.label}
            sx={{
              minHeight: tabHeightPx,
              minWidth: 0,
              flex: '1 1 auto',
              px: 0.5,
              py: 0,
              fontSize: '0.8125rem',
              textTransform: 'none',
            }}
          />
        ))}
      </Tabs>
      {isOpen && (
        <>
          <Box role="tabpanel" aria-label={label} sx={{ flex: 1, minHeight: 0, overflowY: 'auto' }}>
            <ErrorBoundary key={name} componentName={name}>
              <Suspense fallback={null}>
                <Shown />
              </Suspense>
            </ErrorBoundary>
          </Box>
          <CanvasZoomControls variant="footer" {...(panelWidth !== undefined && { panelWidth })} />
        </>
      )}
    </>
  )
}

function DesktopPanel({ isOpen }: { isOpen: boolean }) {
  const panel = useResizablePanelWidth({
    storageKey: 'rightPanelWidth',
    defaultWidth: 300,
    minWidth: 220,
    maxWidth: 500,
    edge: 'left',
  })
  const { width } = panel
  useLayoutEffect(() => useEditorStore.setState({ rightPanelWidth: width }), [width])
  return (
    <Box
      component="aside"
      aria-label="Properties and layers"
      // Else the keys would still lead into the closed panel.
      inert={!isOpen}
      {...panel.resizeDataProps}
      style={{ width, transform: isOpen ? 'none' : `translateX(${width + panelInsetPx}px)` }}
      sx={{
        position: 'absolute',
        right: panelInsetPx,
        top: panelInsetPx,
        bottom: panelInsetPx,
        zIndex: 10,
        visibility: isOpen ? 'visible' : 'hidden',
        transition: `transform 0.25s cubic-bezier(0.4, 0, 0.2, 1), visibility 0s ${isOpen ? '0s' : '0.25s'}`,
        '@media (prefers-reduced-motion: reduce)': { transition: 'none' },
      }}
    >
      <Handle onMouseDown={panel.handleMouseDown} />
      <Box
        sx={{
          ...surface,
          height: '100%',
          display: 'flex',
          flexDirection: 'column',
          overflow: 'hidden',
          borderRadius: 'var(--radius-lg)',
        }}
      >
        <Content isOpen={isOpen} tabHeightPx={42} panelWidth={width} />
      </Box>
    </Box>
  )
}

/** On small screens: a sheet at the lower edge, of which the tabs stay in sight. */
const Sheet = ({ isOpen }: { isOpen: boolean }) => (
  <Box
    component="aside"
    aria-label="Properties and layers"
    sx={{
      ...surface,
      position: 'absolute',
      left: 0,
      right: 0,
      bottom: 0,
      zIndex: 10,
      height: isOpen ? 300 : 60,
      display: 'flex',
      flexDirection: 'column',
      borderWidth: '1px 0 0',
      transition: 'height 0.3s ease-in-out',
    }}
  >
    <Content isOpen={isOpen} tabHeightPx={48} />
  </Box>
)

/** What is chosen, and all layers, at the canvas's right edge. */
export const EditorRightPanel = ({ isOpen, isMobile }: { isOpen: boolean; isMobile: boolean }) =>
  isMobile ? <Sheet isOpen={isOpen} /> : <DesktopPanel isOpen={isOpen} />
