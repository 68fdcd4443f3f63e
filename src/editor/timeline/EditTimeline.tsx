import CropLandscapeIcon from '@mui/icons-material/CropLandscape'
import MovieOutlinedIcon from '@mui/icons-material/MovieOutlined'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Typography from '@mui/material/Typography'
import { useEffect, useRef, useState, type DragEvent, type PointerEvent } from 'react'
import { flushSync } from 'react-dom'
import { useShallow } from 'zustand/react/shallow'
import type { TimelineBlock, EditorTimelineProgram } from '../../hooks/timeline/editProgram.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { editTiming, formatTimecode, snapTime } from '../../motion/timeline/editing.ts'
import { useSlideStill } from '../../previews/useSlideStill.ts'
import { toastService } from '../../services/app/toastService.ts'
import { slideRefDragType } from '../../services/projectFolder/assets/placeableMedia.ts'
import { takeDropped } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import type { TemplateRef } from '../../services/themes/themeRecords.ts'
import { isTakenDrop } from '../canvas/canvasDrop.ts'
import { edSeek, followPlayhead } from './editPlayback.ts'
import {
  addClipsToTimeline,
  snapped,
  tlBlade,
  tlInsertSlideRef,
  tlRippleTrim,
  tlRoll,
  tlSelect,
  tlSetZoom,
} from './timelineActions.ts'

const { getState } = useEditorStore
const rulerPx = 24
/** Before the start, so that the playhead can be seen there. */
const leadPx = 12
const edgePx = 8
const cursors = { select: 'default', blade: 'crosshair', hand: 'grab', zoom: 'zoom-in' }

/** Until the pointer is let go, or the system takes it away. */
function follow(
  press: PointerEvent<HTMLElement>,
  move: (travelPx: number) => void,
  end: (isDone: boolean) => void = () => {},
) {
  const element: HTMLElement = press.currentTarget
  const ends = new AbortController()
  const finish = (isDone: boolean) => () => {
    ends.abort()
    end(isDone)
  }
  element.setPointerCapture(press.pointerId)
  element.addEventListener('pointermove', ({ clientX }) => move(clientX - press.clientX), ends)
  element.addEventListener('pointerup', finish(true), ends)
  element.addEventListener('pointercancel', finish(false), ends)
}

function Ruler({ endMs, scale }: { endMs: number; scale: number }) {
  // Enough room for each label, and never more than a few hundred of them.
  const stepSec =
    [1, 2, 5, 10, 30, 60, 300, 600].find((seconds) => seconds * 1000 * scale >= 56 && endMs / seconds < 600_000) ?? 1800
  return Array.from({ length: Math.floor(endMs / 1000 / stepSec) + 1 }, (_, at) => (
    <span key={at} style={{ left: at * stepSec * 1000 * scale }}>
      {formatTimecode(at * stepSec * 1000).slice(0, -3)}
    </span>
  ))
}

type Grip = (event: PointerEvent<HTMLElement>, block: TimelineBlock, grip: 'in' | 'out' | 'roll') => void
const blockLook = {
  position: 'absolute',
  top: 4,
  bottom: 4,
  display: 'flex',
  alignItems: 'center',
  gap: 0.5,
  overflow: 'hidden',
  color: '#ffffff',
  borderRadius: 1,
  outline: '1px solid #000000',
  outlineOffset: -1,
  '&[data-selected]': { outline: '2px solid var(--accent-main)', outlineOffset: -2 },
}
const edgeLook = {
  position: 'absolute',
  top: 0,
  bottom: 0,
  width: edgePx,
  cursor: 'ew-resize',
  '&:hover': { bgcolor: '#ffffff55' },
}

function Block({
  block,
  scale,
  isSelected,
  onGrip,
}: {
  block: TimelineBlock
  scale: number
  isSelected: boolean
  onGrip: Grip | null
}) {
  const { index, slideId, name, startMs, endMs, spans, clip, transition, variant } = block
  const [fileId, formatId] = useEditorStore(
    useShallow((state) => [state.activeFileId ?? '', state.activeFormatId] as const),
  )
  const { url, place } = useSlideStill({ fileId, slideId, formatId }, variant.layers)
  const Icon = clip ? MovieOutlinedIcon : CropLandscapeIcon
  const buildTicksMs = spans.slice(1).map((span) => span.startMs)
  return (
    <Box
      ref={place}
      data-testid={`edit-block-${index}`}
      data-block={index}
      data-slide-id={slideId}
      data-selected={isSelected || undefined}
      sx={blockLook}
      style={{
        left: startMs * scale,
        width: Math.max(2, (endMs - startMs) * scale),
        backgroundColor: clip ? '#28507d' : '#574685',
      }}
    >
      {url && (
        <img
          src={url}
          alt=""
          draggable={false}
          style={{ height: '100%', maxWidth: '45%', aspectRatio: '16 / 9', objectFit: 'cover' }}
        />
      )}
      <Icon sx={{ fontSize: 16, ml: 0.5 }} />
      <Typography noWrap variant="body2">
        {name}
      </Typography>
      {transition && (
        <Box
          role="img"
          aria-label="Transition"
          sx={{
            position: 'absolute',
            inset: '0 auto 0 0',
            maxWidth: '100%',
            bgcolor: '#ffffff66',
            clipPath: 'polygon(0 0, 100% 0, 0 100%)',
            pointerEvents: 'none',
          }}
          style={{ width: transition.durationMs * scale }}
        />
      )}
      {buildTicksMs.map((tickMs, step) => (
        <Box
          key={step}
          sx={{ position: 'absolute', bottom: 0, height: 8, borderLeft: '1px dashed' }}
          style={{ left: (tickMs - startMs) * scale }}
        />
      ))}
      {onGrip &&
        (['in', 'out'] as const).map((edge) => (
          <Box
            key={edge}
            data-testid={`edit-block-${index}-${edge}`}
            onPointerDown={(event) => onGrip(event, block, edge)}
            sx={{ ...edgeLook, [edge === 'in' ? 'left' : 'right']: 0 }}
          />
        ))}
    </Box>
  )
}

function takeDrop({ dataTransfer }: DragEvent, atMs: number): void {
  const [slideRef, dropped] = [dataTransfer.getData(slideRefDragType), takeDropped(dataTransfer)]
  if (!slideRef && !isTakenDrop(dropped)) return
  const adding = slideRef
    ? tlInsertSlideRef(JSON.parse(slideRef) as TemplateRef, atMs)
    : addClipsToTimeline(dropped, atMs)
  adding.catch(() => toastService.error('That could not be added to the timeline.'))
}

const rollLook = {
  position: 'absolute',
  top: -10,
  width: 14,
  height: 14,
  ml: '-7px',
  borderRadius: '50%',
  bgcolor: 'var(--border-strong)',
  cursor: 'col-resize',
  '&:hover, &[aria-pressed=true]': { bgcolor: 'primary.main' },
}
const lineLook = { position: 'absolute', top: 0, bottom: 0, left: 0, width: '1px', pointerEvents: 'none' }

/** The blocks on their time axis. */
export function EditTimeline({ program: { blocks, endMs } }: { program: EditorTimelineProgram }) {
  const [tool, zoom, selection, range] = useEditorStore(
    useShallow((state) => [state.tlTool, state.tlZoom, state.tlSelection, state.tlInOut] as const),
  )
  const scale = zoom / 1000
  const strip = useRef<HTMLDivElement>(null)
  const playhead = useRef<HTMLDivElement>(null)
  const [markerMs, setMarker] = useState<number | null>(null)
  const timeAt = (clientX: number) =>
    (clientX - strip.current!.getBoundingClientRect().left + strip.current!.scrollLeft - leadPx) / scale

  useEffect(
    () =>
      followPlayhead((ms) => {
        const [view, x] = [strip.current, ms * scale]
        if (!view) return
        playhead.current!.style.translate = `${x}px`
        const isOutside = x < view.scrollLeft || x > view.scrollLeft + view.clientWidth - 2 * leadPx
        if (isOutside && getState().tlFollowPlayhead && getState().edPlaying) view.scrollLeft = x
      }),
    [scale],
  )

  const zoomAt = (clientX: number, factor: number) => {
    const ms = timeAt(clientX)
    flushSync(() => tlSetZoom(zoom * factor))
    strip.current!.scrollLeft += ms * (getState().tlZoom / 1000 - scale)
  }
  const press = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0) return
    const { clientX } = event
    const index = (event.target as HTMLElement).closest<HTMLElement>('[data-block]')?.dataset['block']
    const startScroll = strip.current!.scrollLeft
    if (tool === 'hand') return follow(event, (travel) => (strip.current!.scrollLeft = startScroll - travel))
    if (tool === 'zoom') return zoomAt(clientX, editTiming.zoomStep ** (event.altKey ? -1 : 1))
    if (index)
      return tool === 'blade' ? tlBlade(snapped(timeAt(clientX))) : tlSelect({ kind: 'clip', index: Number(index) })
    const points = getState().tlSnapping ? [...blocks.map(({ startMs }) => startMs), endMs] : []
    const scrub = (travel: number) => edSeek(snapTime(timeAt(clientX + travel), points, editTiming.snapPx / scale))
    scrub(0)
    follow(event, scrub)
  }
  const grip: Grip = (event, { index, startMs, endMs: outMs }, kind) => {
    event.stopPropagation()
    if (event.button !== 0) return
    const originMs = kind === 'out' ? outMs : startMs
    const cut = kind === 'out' ? index : index - 1
    let deltaMs = 0
    const move = (travel: number) => {
      const wanted = snapped(originMs + travel / scale, (point) =>
        kind === 'roll' ? point === originMs : point >= originMs,
      )
      deltaMs = Math.abs(travel) > 2 ? wanted - originMs : 0
      setMarker(originMs + deltaMs)
    }
    follow(event, move, (isDone) => {
      setMarker(null)
      if (!isDone) return
      if (deltaMs && kind === 'roll') tlRoll(cut, deltaMs)
      const isTrimmed = deltaMs !== 0 && kind !== 'roll' && tlRippleTrim(index, kind, deltaMs)
      tlSelect(isTrimmed || cut < 0 || !blocks[cut + 1] ? { kind: 'clip', index } : { kind: 'cut', index: cut })
    })
  }

  return (
    <Box
      ref={strip}
      role="region"
      aria-label="Timeline track"
      sx={{ flex: 1, minWidth: 0, overflow: 'auto hidden', pl: `${leadPx}px`, userSelect: 'none' }}
      onDragOver={(event) => event.preventDefault()}
      onDrop={(event) => {
        event.preventDefault()
        takeDrop(event, timeAt(event.clientX))
      }}
    >
      <Box
        onPointerDown={press}
        sx={{ position: 'relative', height: '100%', minWidth: '100%', cursor: cursors[tool] }}
        style={{ width: endMs * scale + 240 }}
      >
        <Box
          sx={{
            height: rulerPx,
            fontSize: 10,
            color: 'text.secondary',
            '& > span': { position: 'absolute', height: rulerPx, pl: 0.5, borderLeft: 1, borderColor: 'divider' },
          }}
        >
          <Ruler endMs={endMs + 200 / scale} scale={scale} />
        </Box>
        {range && (
          <Box
            sx={{ ...lineLook, bgcolor: 'primary.main', opacity: 0.2 }}
            style={{ left: range.inMs * scale, width: Math.max(1, (range.outMs - range.inMs) * scale) }}
          />
        )}
        <Box sx={{ position: 'relative', mt: 1.5, height: `min(96px, 100% - ${rulerPx + 16}px)` }}>
          {blocks.map((block) => (
            <Block
              key={`${block.slideId}:${block.index}`}
              block={block}
              scale={scale}
              isSelected={selection?.kind === 'clip' && selection.index === block.index}
              onGrip={tool === 'select' ? grip : null}
            />
          ))}
          {tool === 'select' &&
            blocks
              .slice(1)
              .map((block, cut) => (
                <ButtonBase
                  key={cut}
                  aria-label={`Cut into ${block.name}`}
                  title="Drag to move the cut"
                  aria-pressed={selection?.kind === 'cut' && selection.index === cut}
                  onPointerDown={(event) => grip(event, block, 'roll')}
                  onClick={({ detail }) => detail || tlSelect({ kind: 'cut', index: cut })}
                  sx={rollLook}
                  style={{ left: block.startMs * scale }}
                />
              ))}
        </Box>
        {markerMs !== null && <Box sx={{ ...lineLook, bgcolor: 'warning.main' }} style={{ left: markerMs * scale }} />}
        <Box ref={playhead} sx={{ ...lineLook, width: '2px', bgcolor: 'error.main' }} />
      </Box>
    </Box>
  )
}
