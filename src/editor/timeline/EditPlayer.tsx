import FastForwardIcon from '@mui/icons-material/FastForward'
import FastRewindIcon from '@mui/icons-material/FastRewind'
import PauseIcon from '@mui/icons-material/Pause'
import PlayArrowIcon from '@mui/icons-material/PlayArrow'
import RepeatIcon from '@mui/icons-material/Repeat'
import SkipNextIcon from '@mui/icons-material/SkipNext'
import SkipPreviousIcon from '@mui/icons-material/SkipPrevious'
import Box from '@mui/material/Box'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { useEffect, useRef, type ReactNode } from 'react'
import { useShallow } from 'zustand/react/shallow'
import type { EditorTimelineProgram } from '../../hooks/timeline/editProgram.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { DEFAULT_CANVAS_SIZE } from '../../model/canvasFormats.ts'
import { formatTimecode } from '../../motion/timeline/editing.ts'
import { afterResizing, shownResolution } from '../../presenting/output/shownSize.ts'
import { useEditorRenderEngine } from '../canvas/useEditorRenderEngine.ts'
import {
  edBack,
  edForward,
  edRefresh,
  edSeekCut,
  edToggleLoop,
  edTogglePlay,
  followPlayhead,
  presentWith,
} from './editPlayback.ts'
import { EditPlayerDriver } from './playerDriver.ts'

function Control({
  name,
  testId,
  isOn,
  onClick,
  children,
}: {
  name: string
  testId: string
  isOn?: boolean
  onClick: () => void
  children: ReactNode
}) {
  return (
    <Tooltip title={name} disableInteractive>
      <IconButton
        size="small"
        data-testid={`edit-transport-${testId}`}
        color={isOn ? 'primary' : 'default'}
        onClick={onClick}
      >
        {children}
      </IconButton>
    </Tooltip>
  )
}

function EditTransport() {
  const { edPlaying, edRate, edLoop } = useEditorStore(
    useShallow(({ edPlaying, edRate, edLoop }) => ({ edPlaying, edRate, edLoop })),
  )
  const timecode = useRef<HTMLSpanElement>(null)
  useEffect(() => followPlayhead((ms) => timecode.current?.replaceChildren(formatTimecode(ms))), [])
  return (
    <Box
      data-testid="edit-transport"
      sx={{
        justifySelf: 'center',
        display: 'flex',
        alignItems: 'center',
        gap: 0.5,
        px: 1.5,
        bgcolor: 'var(--bg-paper)',
        borderRadius: 5,
      }}
    >
      <Control name="Previous cut" testId="prev" onClick={() => edSeekCut(-1)}>
        <SkipPreviousIcon />
      </Control>
      <Control name="Back (J)" testId="back" onClick={edBack}>
        <FastRewindIcon />
      </Control>
      <Control name={edPlaying ? 'Pause (Space)' : 'Play (Space)'} testId="play" onClick={edTogglePlay}>
        {edPlaying ? <PauseIcon /> : <PlayArrowIcon />}
      </Control>
      <Control
        name={edRate > 1 ? `Faster (L) — ${edRate}×` : 'Forward (L)'}
        testId="forward"
        isOn={edRate > 1}
        onClick={edForward}
      >
        <FastForwardIcon />
      </Control>
      <Control name="Next cut" testId="next" onClick={() => edSeekCut(1)}>
        <SkipNextIcon />
      </Control>
      <Box
        component="span"
        ref={timecode}
        data-testid="edit-timecode"
        sx={{ mx: 1, fontVariantNumeric: 'tabular-nums' }}
      />
      <Control name={edLoop ? 'Loop on' : 'Loop off'} testId="loop" isOn={edLoop} onClick={edToggleLoop}>
        <RepeatIcon />
      </Control>
    </Box>
  )
}

/** The picture at the playhead, on the engine that the canvas has otherwise. */
export function EditPlayer({ program }: { program: EditorTimelineProgram }) {
  const { width, height } = program.blocks[0]?.variant.canvasSize ?? program.file?.defaultSize ?? DEFAULT_CANVAS_SIZE
  const { engine, error } = useEditorRenderEngine({ width, height })
  const frame = useRef<HTMLDivElement>(null)
  const driver = useRef<EditPlayerDriver>(null)
  useEffect(() => {
    const canvas = engine?.getCanvas()
    if (!engine || !canvas) return
    const [style, element] = [canvas.style.cssText, frame.current!]
    const fit = () => {
      engine.resize(width, height, shownResolution(element, { width, height }) ?? 1)
      canvas.style.cssText = 'display:block;width:100%;height:100%'
    }
    const refit = () => {
      fit()
      driver.current?.invalidate()
      edRefresh()
    }
    element.prepend(canvas)
    fit()
    const own = (driver.current = new EditPlayerDriver(engine, { width, height }))
    const ends = [presentWith(own), afterResizing(element, refit)]
    return () => {
      for (const end of ends) end()
      own.destroy()
      driver.current = null
      canvas.style.cssText = style
      if (canvas.parentElement === element) canvas.remove()
    }
  }, [engine, width, height])
  useEffect(() => {
    driver.current?.invalidate()
    edRefresh()
  }, [program])

  const note = error
    ? 'The picture can’t be drawn on this computer.'
    : !program.blocks.length && 'Drag clips or slides onto the timeline below'
  return (
    <Box
      data-testid="edit-player"
      sx={{ display: 'grid', gridTemplateRows: 'minmax(0, 1fr) auto', gap: 1, minWidth: 0 }}
    >
      <Box sx={{ containerType: 'size', display: 'grid', placeItems: 'center' }}>
        <Box
          ref={frame}
          role="img"
          aria-label="Video"
          data-testid="edit-player-frame"
          sx={{ position: 'relative', overflow: 'hidden', bgcolor: '#000000', boxShadow: 6 }}
          style={{ width: `min(100cqw, ${(100 * width) / height}cqh)`, aspectRatio: width / height }}
        >
          {note && (
            <Typography
              sx={{ position: 'absolute', inset: 0, display: 'grid', placeItems: 'center', color: '#ffffff99' }}
            >
              {note}
            </Typography>
          )}
        </Box>
      </Box>
      <EditTransport />
    </Box>
  )
}
