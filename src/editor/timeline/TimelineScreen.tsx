import IosShareIcon from '@mui/icons-material/IosShare'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useEffect, useMemo, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import {
  buildEditorTimelineProgram,
  programFields,
  type EditorTimelineProgram,
} from '../../hooks/timeline/editProgram.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { counted, formatLength } from '../../services/app/amountTexts.ts'
import { readLocal, writeLocal } from '../../services/app/localValues.ts'
import { runCommand } from '../../ui/commands/registry.ts'
import { onKeys } from '../../ui/keys/keyRouter.ts'
import { probeVideoDuration } from '../slides/videoLengths.ts'
import { EditAudioMeters } from './EditAudioMeters.tsx'
import { EditPlayer } from './EditPlayer.tsx'
import { EditPropertiesPanel } from './EditPropertiesPanel.tsx'
import { edSeek } from './editPlayback.ts'
import { actOnEditKey } from './editShortcuts.ts'
import { EditTimeline } from './EditTimeline.tsx'
import { EditToolRail } from './EditToolRail.tsx'
import { tlSelect, tlSetInOut } from './timelineActions.ts'

const { getState, setState } = useEditorStore
const dock = { key: 'hesk-timeline-dock-height', usual: 170, least: 110, rulerPx: 24 }

function useEditProgram(): EditorTimelineProgram {
  const inputs = useEditorStore(
    useShallow((state) => Object.fromEntries(programFields.map((field) => [field, state[field]]))),
  )
  const program = useMemo(() => buildEditorTimelineProgram({ ...getState(), ...inputs }), [inputs])
  useEffect(() => {
    for (const { clip } of program.blocks)
      if (clip && !clip.endTime && !getState().tlFileSeconds[clip.key])
        void probeVideoDuration(clip.key, clip.src).then(
          (seconds) =>
            seconds && setState(({ tlFileSeconds }) => ({ tlFileSeconds: { ...tlFileSeconds, [clip.key]: seconds } })),
        )
  }, [program])
  return program
}

function DockGrip({ height, onChange }: { height: number; onChange: (height: number) => void }) {
  const resize = (wanted: number) => {
    const next = Math.max(dock.least, Math.min(wanted, innerHeight / 2))
    writeLocal(dock.key, next)
    onChange(next)
  }
  return (
    <Box
      role="separator"
      aria-label="Height of the timeline"
      aria-valuenow={height}
      sx={{ gridColumn: '1 / -1', height: 8, cursor: 'row-resize' }}
      onPointerDown={({ currentTarget, pointerId }) => currentTarget.setPointerCapture(pointerId)}
      onPointerMove={({ currentTarget, pointerId, clientY }) =>
        currentTarget.hasPointerCapture(pointerId) && resize(innerHeight - clientY - 12)
      }
    />
  )
}

function EditTopBar({ program: { file, blocks, endMs } }: { program: EditorTimelineProgram }) {
  return (
    <Box
      data-testid="edit-top-bar"
      sx={{ gridColumn: '1 / -1', display: 'flex', alignItems: 'center', gap: 1.5, height: 44, px: 0.5 }}
    >
      <Typography variant="subtitle2" noWrap>
        {file?.name || 'Untitled video'}
      </Typography>
      <Typography data-testid="edit-length" color="textSecondary" sx={{ flex: 1 }}>
        {blocks.length ? `${formatLength(endMs / 1000)} · ${counted(blocks.length, 'block')}` : 'No clips yet'}
      </Typography>
      <Button
        size="small"
        variant="contained"
        data-testid="edit-export"
        startIcon={<IosShareIcon />}
        onClick={() => getState().edOpenExport()}
      >
        Export
      </Button>
    </Box>
  )
}

/** Whose playhead and marked range the store holds: they stay while another mode is open. */
let heldFileId: string | undefined

/** Where a presentation is cut like a video. */
export function TimelineScreen() {
  const program = useEditProgram()
  const [dockHeight, setDockHeight] = useState(() => readLocal<number>(dock.key) ?? dock.usual)
  const fileId = program.file?.id
  useEffect(() => onKeys('mode', actOnEditKey), [])
  useEffect(() => {
    if (fileId && fileId !== heldFileId) {
      heldFileId = fileId
      tlSetInOut(null)
      edSeek(0)
    }
    return () => tlSelect(null)
  }, [fileId])
  if (!fileId)
    return (
      <Box
        component="main"
        sx={{ height: '100%', display: 'grid', placeContent: 'center', justifyItems: 'center', gap: 2 }}
      >
        <Typography variant="h2">Open a presentation to cut it, or start a video</Typography>
        <Button variant="contained" onClick={() => void runCommand('new-video')}>
          New video
        </Button>
      </Box>
    )
  return (
    <Box
      component="main"
      data-editor-shell="timeline"
      sx={{
        height: '100%',
        display: 'grid',
        gridTemplateColumns: 'auto minmax(0, 1fr) 300px',
        columnGap: 1,
        px: 1,
        pb: 1,
      }}
      style={{ gridTemplateRows: `auto minmax(0, 1fr) auto min(${dockHeight}px, 50vh)` }}
    >
      <EditTopBar program={program} />
      <EditToolRail endMs={program.endMs} />
      <EditPlayer key={fileId} program={program} />
      <EditPropertiesPanel key={`of ${fileId}`} program={program} />
      <DockGrip height={dockHeight} onChange={setDockHeight} />
      <Box
        sx={{
          gridColumn: '1 / -1',
          display: 'flex',
          overflow: 'hidden',
          bgcolor: 'var(--bg-paper)',
          borderRadius: 'var(--radius-lg)',
        }}
      >
        <EditTimeline program={program} />
        <EditAudioMeters top={dock.rulerPx} />
      </Box>
    </Box>
  )
}
