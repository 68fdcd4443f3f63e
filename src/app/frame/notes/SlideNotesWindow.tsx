import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Chip from '@mui/material/Chip'
import IconButton from '@mui/material/IconButton'
import Paper from '@mui/material/Paper'
import Typography from '@mui/material/Typography'
import { useEffect, type KeyboardEvent, type PointerEvent } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { framePorts } from '../../../ui/requests/framePorts.ts'
import { designTokens } from '../../../ui/theme/tokens.ts'
import { findNotedSlide, resolveNotesContext, type NotedSlide, type NotesContext } from './notesContext.ts'
import {
  bringNotesIntoView,
  changeNotesWindow,
  notesWindow,
  placeInViewport,
  withSize,
  type WindowBox,
} from './notesWindow.ts'
import { commitSlideNotes, SlideNotesEditor } from '../../../ui/notes/SlideNotesEditor.tsx'

const { border, shadow, typography, radius } = designTokens
const resizeStepPx = 20
const badges: Record<NotesContext['context'], string> = {
  design: 'Design',
  document: 'Document',
  'control-selected': 'Selected',
  'control-live': 'Live',
}

/** Follows a captured pointer: `move` gets the way that it went since the press. */
function dragFrom(event: PointerEvent<HTMLElement>, move: (dx: number, dy: number) => void): void {
  if (event.button !== 0 || (event.target as HTMLElement).closest('button')) return
  const { currentTarget: handle, pointerId, clientX, clientY } = event
  const ended = new AbortController()
  const listen = (name: string, listener: (next: globalThis.PointerEvent) => void) =>
    handle.addEventListener(name, listener as EventListener, { signal: ended.signal })
  handle.setPointerCapture(pointerId)
  listen('pointermove', (next) => move(next.clientX - clientX, next.clientY - clientY))
  for (const name of ['pointerup', 'pointercancel', 'lostpointercapture']) listen(name, () => ended.abort())
}

function useNotes(): { context: NotesContext | null; slide: NotedSlide | null } {
  const caretSlideId = framePorts.use().caretSlideId
  const context = useEditorStore(
    useShallow((state) =>
      resolveNotesContext({
        editorMode: state.editorMode,
        activeSlideId: state.activeSlideId,
        caretSlideId: state.editorMode === 'document' ? caretSlideId : null,
        ovcActiveSlideId: state.ovcActiveSlideId,
        liveSlideId: state.ovcLiveSlide?.slideId ?? null,
      }),
    ),
  )
  return { context, slide: useEditorStore((state) => findNotedSlide(state, context)) }
}

const Hint = ({ children }: { children: string }) => (
  <Typography sx={{ color: 'text.secondary', fontSize: typography.size.md }}>{children}</Typography>
)

function Notes({ context, slide }: ReturnType<typeof useNotes>) {
  if (!context) {
    const hint = 'No slide selected — pick a slide in Design, Edit, or Control mode and its notes will show here.'
    return <Hint>{hint}</Hint>
  }
  if (!slide) return <Hint>This slide is no longer available.</Hint>
  return (
    <>
      {!context.editable && <Hint>Notes are read-only while presenting — edit in Design or Edit mode.</Hint>}
      <SlideNotesEditor
        key={`${slide.id} ${context.editable}`}
        value={slide.notes ?? ''}
        onCommit={(notes) => commitSlideNotes(slide.id, notes)}
        readOnly={!context.editable}
        fillHeight
      />
    </>
  )
}

function ResizeHandle({ box }: { box: WindowBox }) {
  const resize = (dw: number, dh: number) => changeNotesWindow(withSize(box, box.w + dw, box.h + dh))
  const steps: Record<string, [number, number]> = {
    ArrowLeft: [-resizeStepPx, 0],
    ArrowRight: [resizeStepPx, 0],
    ArrowUp: [0, -resizeStepPx],
    ArrowDown: [0, resizeStepPx],
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const step = steps[event.key]
    if (!step) return
    event.preventDefault()
    resize(...step)
  }
  return (
    <Box
      role="separator"
      aria-label="Resize notes window"
      aria-valuenow={box.w}
      tabIndex={0}
      onPointerDown={(event) => dragFrom(event, resize)}
      onKeyDown={onKeyDown}
      sx={{
        position: 'absolute',
        right: 0,
        bottom: 0,
        width: 16,
        height: 16,
        cursor: 'nwse-resize',
        touchAction: 'none',
        background: `linear-gradient(135deg, transparent 55%, ${border.strong} 55% 62%, transparent 62% 74%, ${border.strong} 74% 81%, transparent 81%)`,
      }}
    />
  )
}

function OpenWindow() {
  const box = placeInViewport(notesWindow.use())
  const { context, slide } = useNotes()
  useEffect(() => {
    const onResize = () => bringNotesIntoView()
    window.addEventListener('resize', onResize)
    return () => window.removeEventListener('resize', onResize)
  }, [])
  const title = slide ? slide.name || 'Untitled slide' : 'Slide notes'
  return (
    <Paper
      component="section"
      aria-label="Slide notes"
      sx={{
        position: 'fixed',
        left: box.x,
        top: box.y,
        width: box.w,
        height: box.h,
        zIndex: 1500,
        display: 'flex',
        flexDirection: 'column',
        border: `1px solid ${border.default}`,
        borderRadius: `${radius.lg}px`,
        boxShadow: shadow.modal,
        overflow: 'hidden',
      }}
    >
      <Box
        onPointerDown={(event) =>
          dragFrom(event, (dx, dy) => changeNotesWindow(placeInViewport({ x: box.x + dx, y: box.y + dy })))
        }
        sx={{
          display: 'flex',
          alignItems: 'center',
          gap: 1,
          pl: 1.5,
          pr: 0.5,
          py: 0.5,
          cursor: 'move',
          touchAction: 'none',
          userSelect: 'none',
          borderBottom: `1px solid ${border.default}`,
        }}
      >
        <Typography component="h2" noWrap sx={{ fontSize: typography.size.lg, fontWeight: 600, minWidth: 0 }}>
          {title}
        </Typography>
        {context && <Chip size="small" label={badges[context.context]} />}
        <IconButton
          size="small"
          aria-label="Close notes"
          onClick={() => changeNotesWindow({ isOpen: false })}
          sx={{ ml: 'auto' }}
        >
          <Close fontSize="small" />
        </IconButton>
      </Box>
      <Box sx={{ flex: 1, minHeight: 0, display: 'flex', flexDirection: 'column', gap: 1, p: 1.5 }}>
        <Notes context={context} slide={slide} />
      </Box>
      <ResizeHandle box={box} />
    </Paper>
  )
}

/** Presenter notes of the slide that somebody works with, over whatever screen is shown. */
export const SlideNotesWindow = () => (notesWindow.use().isOpen ? <OpenWindow /> : null)
