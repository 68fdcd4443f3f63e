import Box from '@mui/material/Box'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { getCanvasFormat } from '../../../services/projectFolder/model/canvasFormats.ts'
import { ovcActivateSlide } from '../air/activation.ts'
import { ConsoleSlideTile } from './ConsoleSlideTile.tsx'

const activate = (slideId: string, idx: number) => void ovcActivateSlide(slideId, idx)

/** The presentation in its order of play. */
export function SlideGrid() {
  const order = useEditorStore((state) => state.ovcCurrentPresentationSlides)
  const deck = useEditorStore((state) => state.ovcActivePresentationFile)
  const fileId = useEditorStore((state) => state.ovcActivePresentationFileId) ?? ''
  const formatId = useEditorStore((state) => state.ovcActiveFormatId)
  const format = getCanvasFormat(formatId, deck?.availableFormats) ?? deck?.defaultSize
  const records = new Map(deck?.slides.map((slide) => [slide.id, slide]))
  return (
    <Box
      sx={{
        display: 'grid',
        gridTemplateColumns: 'repeat(auto-fill, minmax(min(210px, 100%), 1fr))',
        alignContent: 'start',
        gap: 2,
        p: 2,
      }}
    >
      {order.map(({ id, name }, idx) => (
        <ConsoleSlideTile
          // A slide can come more than once.
          key={`${id} ${idx}`}
          slide={{ id, name, fileId, formatId }}
          idx={idx}
          tileAspect={format ? `${format.width}/${format.height}` : '16/9'}
          changedBy={records.get(id)}
          onActivate={activate}
        />
      ))}
    </Box>
  )
}
