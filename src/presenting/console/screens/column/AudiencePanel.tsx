import BuildOutlined from '@mui/icons-material/BuildOutlined'
import LayersOutlined from '@mui/icons-material/LayersOutlined'
import MonitorOutlined from '@mui/icons-material/MonitorOutlined'
import Badge from '@mui/material/Badge'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Tooltip from '@mui/material/Tooltip'
import { lazy, Suspense, useRef, useState, type PointerEvent } from 'react'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { ErrorBoundary } from '../../../../ui/errors/ErrorBoundary.tsx'
import { ovcSetWorkspaceUi } from '../../outputs/workspace.ts'
import { isBackendConnected } from '../../tools/showTools.ts'
import { focusRing, oneLine } from '../controls.tsx'
import { consoleParts, openConsoleTab, useOpenTab, type ConsoleTab } from '../parts.ts'
import { OverlaysPanel } from './OverlaysPanel.tsx'

const heights = { least: 110, usual: 130, most: 700 }
const useOverlayCount = () => useEditorStore((state) => state.ovcActiveOverlayIds.length)
const ownTabs: ConsoleTab[] = [
  { name: 'Overlays', order: 40, Icon: LayersOutlined, Panel: OverlaysPanel, useCount: useOverlayCount },
  {
    name: 'Destinations',
    order: 60,
    Icon: MonitorOutlined,
    Panel: lazy(async () => ({ default: (await import('./LiveDestinationsPanel.tsx')).LiveDestinationsPanel })),
  },
  {
    name: 'Tools',
    order: 70,
    Icon: BuildOutlined,
    Panel: lazy(async () => ({ default: (await import('../tools/ShowToolsPanel.tsx')).ShowToolsPanel })),
  },
]

const useNoCount = () => 0
/** There is room for the open tab's name alone. */
function TabButton({ tab: { name, Icon, useCount = useNoCount }, isOpen }: { tab: ConsoleTab; isOpen: boolean }) {
  const count = useCount(isOpen)
  const look = {
    color: isOpen ? 'primary.main' : 'text.secondary',
    borderBottom: '2px solid',
    borderColor: isOpen ? 'primary.main' : 'transparent',
  }
  return (
    <Tooltip title={isOpen ? '' : name} describeChild disableInteractive>
      <ButtonBase
        role="tab"
        aria-label={name}
        aria-selected={isOpen}
        onClick={() => openConsoleTab(isOpen ? null : name)}
        sx={{
          flex: isOpen ? '1 1 auto' : '1 0 24px',
          minWidth: 24,
          height: 34,
          gap: 0.5,
          fontSize: 13,
          ...look,
          ...focusRing,
        }}
      >
        <Badge
          badgeContent={isOpen ? 0 : count}
          color="primary"
          slotProps={{ badge: { sx: { height: 16, minWidth: 16, px: 0.5, fontSize: 10 } } }}
        >
          <Icon sx={{ fontSize: 18 }} />
        </Badge>
        {isOpen && (
          <Box component="span" sx={oneLine}>
            {name}
          </Box>
        )}
      </ButtonBase>
    </Tooltip>
  )
}

/** The tabs at the foot of the program's column. The pane takes the room that is left, and more when it is dragged up. */
export function AudiencePanel() {
  const hasTools = useEditorStore(isBackendConnected)
  const stored = useEditorStore((state) => state.ovcWorkspace?.ui.audiencePanelHeight)
  const [dragged, setDragged] = useState<{ bottom: number; height: number } | null>(null)
  const pane = useRef<HTMLDivElement>(null)
  const { name } = useOpenTab()
  const tabs = [...consoleParts.use().tabs, ...ownTabs]
    .filter((tab) => tab.name !== 'Tools' || hasTools)
    .toSorted((a, b) => a.order - b.order)
  const open = tabs.find((tab) => tab.name === name)
  const chosen = dragged?.height ?? stored
  const grab = ({ currentTarget, pointerId, clientY }: PointerEvent) => {
    currentTarget.setPointerCapture(pointerId)
    setDragged({ bottom: clientY + pane.current!.offsetHeight, height: pane.current!.offsetHeight })
  }
  const move = ({ clientY }: PointerEvent) =>
    dragged &&
    setDragged({ ...dragged, height: Math.min(heights.most, Math.max(heights.least, dragged.bottom - clientY)) })
  const drop = () => {
    if (dragged) ovcSetWorkspaceUi({ audiencePanelHeight: dragged.height })
    setDragged(null)
  }
  return (
    <Box sx={{ flex: open ? '1 0 auto' : 'none', mt: 'auto', display: 'flex', flexDirection: 'column' }}>
      {open && (
        <Box
          role="separator"
          aria-label={`Resize ${open.name} panel`}
          onPointerDown={grab}
          onPointerMove={move}
          onLostPointerCapture={drop}
          sx={{ flex: 'none', height: 6, cursor: 'ns-resize', borderTop: '1px solid var(--border-subtle)' }}
        />
      )}
      <Box role="tablist" sx={{ flex: 'none', display: 'flex', borderBottom: '1px solid var(--border-subtle)' }}>
        {tabs.map((tab) => (
          <TabButton key={tab.name} tab={tab} isOpen={tab === open} />
        ))}
      </Box>
      {open && (
        <Box
          ref={pane}
          role="tabpanel"
          aria-label={open.name}
          sx={{
            flex: '1 1 auto',
            // Until it is dragged, it leaves the buttons above it whole also in a low window.
            height: chosen ? `min(${chosen}px, 60vh)` : `min(${heights.usual}px, 100vh - 520px)`,
            pt: 1,
            overflowY: 'auto',
          }}
        >
          <ErrorBoundary key={open.name} componentName="this panel">
            <Suspense fallback={null}>
              <open.Panel />
            </Suspense>
          </ErrorBoundary>
        </Box>
      )}
    </Box>
  )
}
