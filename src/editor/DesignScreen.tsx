import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useEffect, useLayoutEffect, useRef, useState, type ReactNode } from 'react'
import { ErrorBoundary } from '../ui/errors/ErrorBoundary.tsx'
import { runCommand } from '../ui/commands/registry.ts'
import { getActiveCanvasSize } from '../hooks/editorStore/canvasSize.ts'
import { useFileLoad } from '../hooks/saving/fileLoad.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { useMediaDrop } from './canvas/canvasDrop.ts'
import { CanvasZoomControls } from './canvas/CanvasZoomControls.tsx'
import { EditorCanvasHost } from './canvas/EditorCanvasHost.tsx'
import { ToolOptionsBar } from './canvas/optionsBar/ToolOptionsBar.tsx'
import { ToolRail } from './rail/ToolRail.tsx'
import { panelsAt, type EditorPanel } from './panels.ts'
import { addSlide, enterSlidesOfDocument } from './slides/fileSlides.ts'

/** The canvas takes the whole screen; panels lie over its sides. Another size shows the whole slide again. */
function useViewport() {
  const element = useRef<HTMLDivElement>(null)
  const [size, setSize] = useState<{ width: number; height: number } | null>(null)
  useLayoutEffect(() => {
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = element.current!
      setSize({ width, height })
      useEditorStore.getState().setViewportDimensions({ width, height })
      useEditorStore.getState().fitToScreen()
    }
    const observer = new ResizeObserver(measure)
    observer.observe(element.current!)
    return () => observer.disconnect()
  }, [])
  return { element, size }
}

/** A side without a panel must not push the slide out of the middle. */
function useFreeSides(): void {
  const rightWidth = useEditorStore((state) => state.rightPanelWidth)
  const isRightOpen = useEditorStore((state) => state.rightPanelOpen)
  const leftWidth = useEditorStore((state) => state.leftPanelWidth)
  useEffect(() => {
    const state = useEditorStore.getState()
    if (isRightOpen && !panelsAt('right').length) state.setRightPanelOpen(false)
    if (leftWidth && !panelsAt('left').length) state.setLeftPanelWidth(0)
    state.fitToScreen()
  }, [isRightOpen, leftWidth, rightWidth])
}

/** In place of the slide, when there is none to show. */
function NothingOpen() {
  const fileId = useEditorStore((state) => state.activeFileId)
  const name = useEditorStore((state) => state.files.find((file) => file.id === fileId)?.name ?? '')
  const load = useFileLoad()
  const state = load.fileId === fileId ? load.state : 'loaded'
  const [title, label, act] = !fileId
    ? ['No file is open', 'New file', () => runCommand('new-file')]
    : state === 'reading'
      ? [`Opening "${name}"…`]
      : state === 'unreadable'
        ? [`"${name}" can't be read right now`, 'Try again', () => useEditorStore.getState().setActiveFile(fileId)]
        : ['This file has no slides yet', 'Add slide', () => enterSlidesOfDocument().then(addSlide)]
  return (
    <Box sx={{ position: 'absolute', inset: 0, display: 'grid', placeItems: 'center', textAlign: 'center' }}>
      <Box role="status">
        <Typography variant="h2" sx={{ mb: 2 }}>
          {title}
        </Typography>
        {act && (
          <Button variant="contained" onClick={() => void act()}>
            {label}
          </Button>
        )}
      </Box>
    </Box>
  )
}

function Canvas({ width, height }: { width: number; height: number }) {
  const designWidth = useEditorStore((state) => getActiveCanvasSize(state).width)
  const designHeight = useEditorStore((state) => getActiveCanvasSize(state).height)
  // Undo, too, can lead back to a slide of another size.
  useEffect(() => useEditorStore.getState().fitToScreen(), [designWidth, designHeight])
  return (
    <EditorCanvasHost
      viewportWidth={width}
      viewportHeight={height}
      designWidth={designWidth}
      designHeight={designHeight}
    />
  )
}

/** Takes pictures and clips; the panels that lie over the canvas take none. */
function MediaDropArea({ children }: { children: ReactNode }) {
  const { isOver, handlers } = useMediaDrop()
  const mark = { content: '""', position: 'absolute', inset: 0, pointerEvents: 'none' }
  return (
    <Box
      {...handlers}
      sx={{ position: 'absolute', inset: 0, ...(isOver && { '&::after': { ...mark, border: '3px solid #2196f3' } }) }}
    >
      {children}
    </Box>
  )
}

/** One that fails leaves the canvas and the others usable; what stands in its place takes its side. */
const SafePanel = ({ panel: { side, name, Panel } }: { panel: EditorPanel }) => (
  <Box
    sx={{
      display: 'contents',
      '& > [role=alert]': { position: 'absolute', top: 0, [side]: 0, zIndex: 8, width: 300, bgcolor: '#2b1d1d' },
    }}
  >
    <ErrorBoundary componentName={name}>
      <Panel />
    </ErrorBoundary>
  </Box>
)

/** Where slides are designed. */
export function DesignScreen() {
  const { element, size } = useViewport()
  const hasSlide = useEditorStore((state) => state.slides.some(({ id }) => id === state.activeSlideId))
  const leftWidth = useEditorStore((state) => state.leftPanelWidth)
  // The panel has them at its foot.
  const isRightOpen = useEditorStore((state) => state.rightPanelOpen)
  useFreeSides()
  return (
    <Box ref={element} component="main" sx={{ position: 'relative', height: '100%', overflow: 'hidden' }}>
      <MediaDropArea>
        {size && hasSlide && <Canvas {...size} />}
        {!hasSlide && <NothingOpen />}
      </MediaDropArea>
      {[...panelsAt('left'), ...panelsAt('right')].map((panel) => (
        <SafePanel key={panel.key} panel={panel} />
      ))}
      {hasSlide && <ToolOptionsBar />}
      {hasSlide && <ToolRail left={leftWidth ? leftWidth + 24 : 12} />}
      {hasSlide && !isRightOpen && <CanvasZoomControls />}
    </Box>
  )
}
