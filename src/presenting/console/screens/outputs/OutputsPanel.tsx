import Add from '@mui/icons-material/Add'
import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Drawer from '@mui/material/Drawer'
import Link from '@mui/material/Link'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import Typography from '@mui/material/Typography'
import { lazy, Suspense, useEffect } from 'react'
import type { ConsoleViewPreferences, RenderSource } from '../../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { startOutputs } from '../../outputs/outputReports.ts'
import { screenIntentLabel, screenIntents } from '../../outputs/outputWords.ts'
import { ovcAddOrvanePair, ovcAddRenderSource, ovcSetDestinationRenderSource } from '../../outputs/routing.ts'
import { canStart } from '../../outputs/senders.ts'
import { ovcSetWorkspaceUi } from '../../outputs/workspace.ts'
import { caption, IconAction, useChoiceMenu, type Entry } from '../controls.tsx'
import { AddDestinationControl } from './AddDestinationControl.tsx'
import { BusSwitcher } from './BusSwitcher.tsx'
import { RoutingList } from './RoutingList.tsx'

const RoutingDiagram = lazy(async () => ({ default: (await import('./RoutingDiagram.tsx')).RoutingDiagram }))
type View = NonNullable<ConsoleViewPreferences['outputsView']>

type Intent = RenderSource['intent']
interface PurposeChoice {
  selectedIntent?: Intent
  onPick: (intent: Intent) => unknown
  includeFollowsView?: boolean
}
export const buildIntentMenuItems = ({ selectedIntent, onPick, includeFollowsView = true }: PurposeChoice): Entry[] => [
  includeFollowsView && {
    label: 'Follows view toggle',
    isOn: selectedIntent === null,
    act: () => onPick(null),
  },
  ...screenIntents.map((intent) => ({
    label: screenIntentLabel(intent),
    isOn: selectedIntent === intent,
    act: () => onPick(intent),
  })),
]
const addRenderer = (intent: Intent) =>
  ovcAddRenderSource({ label: intent ? screenIntentLabel(intent) : 'Render', intent })

function Toolbar({ view }: { view: View }) {
  const [openPurposes, purposes] = useChoiceMenu(() => [
    'What’s this renderer for?',
    ...buildIntentMenuItems({ onPick: addRenderer }),
  ])
  return (
    <Box
      sx={{
        display: 'flex',
        alignItems: 'center',
        gap: 1,
        px: 2,
        pb: 1,
        borderBottom: '1px solid var(--border-subtle)',
      }}
    >
      <Button size="small" startIcon={<Add />} aria-haspopup="menu" onClick={openPurposes}>
        Add renderer
      </Button>
      {purposes}
      {canStart('broadcast') && (
        <Button
          size="small"
          title="Adds a fluid-format renderer wired to a Orvane broadcast — attendee phones, all in one"
          onClick={ovcAddOrvanePair}
        >
          Add Orvane
        </Button>
      )}
      {view === 'diagram' && <AddDestinationControl />}
      <ToggleButtonGroup
        exclusive
        size="small"
        value={view}
        onChange={(_, outputsView: View | null) => outputsView && ovcSetWorkspaceUi({ outputsView })}
        sx={{ ml: 'auto', '& button': { px: 1.5, py: 0.25, textTransform: 'none' } }}
      >
        <ToggleButton value="diagram" aria-label="Diagram view">
          Diagram
        </ToggleButton>
        <ToggleButton value="list" aria-label="List view">
          List
        </ToggleButton>
      </ToggleButtonGroup>
    </Box>
  )
}

/** Outputs whose renderer was removed show the program. */
function useAutomaticRouting(): void {
  const workspace = useEditorStore((state) => state.ovcWorkspace)
  useEffect(() => {
    const lost = workspace?.destinations.find(
      ({ renderSourceId }) => !workspace.renderSources.some(({ id }) => id === renderSourceId),
    )
    if (workspace && lost) void ovcSetDestinationRenderSource(lost.id, workspace.programRenderSourceId)
  }, [workspace])
}

interface Props {
  focus: { renderSourceId?: string; destinationId?: string }
  onClose: () => void
}
/** Which screen shows what, from wherever the user is. */
export function OutputsPanel({ focus, onClose }: Props) {
  const view = useEditorStore((state) => state.ovcWorkspace && (state.ovcWorkspace.ui.outputsView ?? 'diagram'))
  const focusedId = focus.destinationId ?? focus.renderSourceId
  useEffect(() => void startOutputs(), [])
  useAutomaticRouting()
  const paper = {
    role: 'dialog',
    'aria-label': 'Outputs',
    sx: { width: view === 'list' ? 600 : 900, maxWidth: '92vw', backgroundImage: 'none' },
  }
  return (
    <Drawer open anchor="right" onClose={onClose} slotProps={{ paper }} sx={{ zIndex: 'modal' }}>
      <Box sx={{ display: 'flex', alignItems: 'start', justifyContent: 'space-between', px: 2, pt: 1.5, pb: 1 }}>
        <div>
          <Typography variant="h1">Outputs</Typography>
          <Box sx={caption}>A renderer produces one format; the outputs under it are where that format goes.</Box>
        </div>
        <IconAction label="Close outputs" Icon={Close} onClick={onClose} />
      </Box>
      {view && <Toolbar view={view} />}
      {view === 'diagram' && (
        <Box sx={{ px: 2, maxHeight: '40%', overflowY: 'auto' }}>
          <BusSwitcher />
        </Box>
      )}
      <Box sx={{ flex: 1, minHeight: 0 }}>
        {view === 'list' && <RoutingList focusedId={focusedId} />}
        <Suspense fallback={null}>{view === 'diagram' && <RoutingDiagram focusedId={focusedId} />}</Suspense>
      </Box>
      {canStart('ndi') && (
        <Box sx={{ ...caption, px: 2, py: 0.5, fontSize: 11 }}>
          NDI® is a registered trademark of Vizrt NDI AB.{' '}
          <Link href="https://ndi.video" target="_blank" rel="noreferrer">
            ndi.video
          </Link>
        </Box>
      )}
    </Drawer>
  )
}
