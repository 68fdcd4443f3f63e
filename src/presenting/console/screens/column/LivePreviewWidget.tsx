import Close from '@mui/icons-material/Close'
import OpenInNew from '@mui/icons-material/OpenInNew'
import SettingsOutlined from '@mui/icons-material/SettingsOutlined'
import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import { useEffect, useState, useSyncExternalStore } from 'react'
import { livePalette } from '../../../../ui/theme/livePalette.ts'
import { openOutputsPanel } from '../../../../ui/requests/panelRequests.ts'
import { showKeys } from '../../../../ui/keys/chords.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { givenSlideName } from '../../../../model/slides.ts'
import type { EditorState } from '../../../../hooks/editorStore/state.ts'
import { ownScenes } from '../../air/repost.ts'
import { ovcCancelAutoAdvanceTimer } from '../../air/autoAdvance.ts'
import { isRealRenderer, type RendererRow } from '../../health/rendererRows.ts'
import {
  isControlPreviewOpen,
  onControlPreviewChange,
  openControlPreviewWindow,
} from '../../program/controlPreviewWindow.ts'
import { ControlRenderCanvas } from '../../program/ControlRenderCanvas.tsx'
import { caption, IconAction, inLowWindow, oneLine, useChoiceMenu } from '../controls.tsx'
import { armedOnBus } from '../../outputs/renderGroups.ts'
import { screenTileEntries } from '../outputs/screenChoices.ts'
import { hasAnything } from './liveButtons.tsx'
import { HealthOverlay } from './RendererFeedsRow.tsx'
import { consoleParts } from '../parts.ts'
import { ProgramAudioMeters } from '../meters/ProgramAudioMeters.tsx'

const { error, surfaceElevated, textSecondary } = livePalette

function AutoAdvanceCountdown({ at }: { at: number }) {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [])
  return (
    <Box
      sx={{
        display: 'flex',
        alignItems: 'center',
        pl: 1,
        fontSize: 12,
        bgcolor: 'rgba(0,0,0,0.75)',
        borderRadius: '14px',
      }}
    >
      <span role="timer">{`Next in ${Math.max(0, Math.round((at - now) / 1000))}s`}</span>
      <IconAction label="Stay on this slide" Icon={Close} onClick={ovcCancelAutoAdvanceTimer} />
    </Box>
  )
}

function PopOutPreviewButton() {
  const isOpen = useSyncExternalStore(onControlPreviewChange, isControlPreviewOpen)
  const tip = isOpen ? 'Focus control preview window' : 'Pop out preview to a second monitor'
  return (
    <IconAction
      label="Pop out preview"
      tip={tip}
      Icon={OpenInNew}
      color={isOpen ? 'success' : 'default'}
      onClick={openControlPreviewWindow}
    />
  )
}

/** A bus with a scene of its own goes on showing it when the program is cleared. */
const nameOfLitBus = ({ ovcWorkspace }: EditorState) =>
  ovcWorkspace?.buses.find(
    ({ id, mode }, at) => at > 0 && mode === 'own' && ownScenes.has(id) && armedOnBus(ovcWorkspace, id).length > 0,
  )?.name

function Heading() {
  const isOnAir = useEditorStore(hasAnything)
  const litBus = useEditorStore(nameOfLitBus)
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.25, mb: 0.5 }}>
      <Typography component="h2" sx={{ fontSize: 13, fontWeight: 700 }}>
        Program
      </Typography>
      <Box
        role="status"
        sx={{
          ml: 1,
          mr: 'auto',
          px: 1,
          fontSize: 11,
          fontWeight: 700,
          lineHeight: '20px',
          borderRadius: '4px',
          color: isOnAir ? '#ffffff' : litBus ? 'warning.main' : textSecondary,
          ...oneLine,
          bgcolor: isOnAir ? error : surfaceElevated,
        }}
      >
        {isOnAir ? 'ON AIR' : litBus ? `${litBus} still on air` : 'Nothing on air'}
      </Box>
      <PopOutPreviewButton />
      <IconAction
        label="Configure screens"
        tip={`Configure screens — open Outputs (${showKeys('Mod+Shift+O')})`}
        data-testid="program-configure-screens"
        Icon={SettingsOutlined}
        onClick={() => openOutputsPanel()}
      />
    </Box>
  )
}

function OnAir() {
  const hint = useEditorStore(
    (state) => state.ovcCurrentPresentationSlides.length > 0 && !hasAnything(state) && 'Click a slide to preview',
  )
  const live = useEditorStore((state) => state.ovcLiveSlide)
  const words = live && [
    `${live.stepIndex + 1} of ${live.order.length}`,
    givenSlideName(live.entry.name),
    live.file.name,
  ]
  return <Box sx={{ ...caption, ...oneLine, mt: 0.5, minHeight: 18 }}>{words?.filter(Boolean).join(' · ') ?? hint}</Box>
}

/** What the room sees. */
export function LivePreviewWidget({ row }: { row: RendererRow }) {
  const isOnAir = useEditorStore(hasAnything)
  const aspect = useEditorStore(({ ctrlActiveRenderState: { width, height } }) => width / height)
  const nextAt = useEditorStore((state) => state.ovcAutoAdvanceNextAt)
  const focusInOutputs = () => openOutputsPanel(isRealRenderer(row) ? { renderSourceId: row.rendererId } : undefined)
  const [openMenu, menu] = useChoiceMenu(() => screenTileEntries(row))
  const { ProgramCover } = consoleParts.use()
  return (
    <Box component="section" aria-label="Program">
      <Heading />
      <Box data-testid="program-row" sx={{ display: 'flex', justifyContent: 'center', gap: 1 }}>
        <Box
          data-testid="live-preview-frame"
          data-feed-health={row.health}
          onContextMenu={openMenu}
          onClick={({ target }) => !(target as Element).closest('button') && focusInOutputs()}
          sx={{
            position: 'relative',
            cursor: 'pointer',
            width: `min(100%, ${30 * aspect}vh)`,
            [inLowWindow]: { width: `min(100%, ${20 * aspect}vh)` },
            borderRadius: 'var(--radius-md)',
            outline: `2px solid ${isOnAir ? error : 'var(--border-default)'}`,
          }}
        >
          <ControlRenderCanvas topRightOverlay={nextAt !== null && <AutoAdvanceCountdown key={nextAt} at={nextAt} />} />
          {ProgramCover && <ProgramCover />}
          <HealthOverlay row={row} />
        </Box>
        <ProgramAudioMeters />
      </Box>
      <OnAir />
      {menu}
    </Box>
  )
}
