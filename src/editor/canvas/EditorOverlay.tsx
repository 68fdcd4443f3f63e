import Box from '@mui/material/Box'
import { isLiveCollabEnabled } from '../../services/collabDocument/liveCollab.ts'
import { CollabPresenceBridge } from './overlays/CollabPresenceBridge.tsx'
import { EmptyFrames } from './overlays/EmptyFrames.tsx'
import { EmptySlideHint } from './overlays/EmptySlideHint.tsx'
import { EmptyTexts } from './overlays/EmptyTexts.tsx'
import { editModes } from './editModes.ts'
import { AlignBar } from './overlays/AlignBar.tsx'
import { AreaOutlines } from './overlays/AreaOutlines.tsx'
import { BrushOutline } from './overlays/BrushOutline.tsx'
import { CreationGhost, GradientGhost, PencilGhost, PenGhost } from './overlays/Ghosts.tsx'
import { MarqueeBox, SnapLines } from './overlays/GestureMarks.tsx'
import { InteractiveLayers } from './overlays/InteractiveLayers.tsx'
import { BuildBadges, OversetBadges } from './overlays/LayerBadges.tsx'
import { MaskOverlayPreview } from './overlays/MaskOverlayPreview.tsx'
import { RulerGuides } from './overlays/RulerGuides.tsx'
import { SelectionBoxes } from './overlays/SelectionBoxes.tsx'
import { TemplatePreviewFrame } from './overlays/TemplatePreviewFrame.tsx'
import { TextInset } from './overlays/TextInset.tsx'
import { TransformHandles } from './overlays/TransformHandles.tsx'
import { CompositionGuides, LayoutGrid, SafeAreas } from './overlays/ViewAids.tsx'
import { ShapeHandles } from './shapeHandles/ShapeHandles.tsx'
import { TextEditing } from './typing/TextEditing.tsx'

const looks = {
  position: 'absolute',
  inset: 0,
  pointerEvents: 'none',
  '& .selection-box': { border: '1.5px solid #2196f3' },
  '& .empty-frame, & .empty-text': { border: '1px dashed #8a8a8a' },
  '& .empty-text': {
    display: 'grid',
    placeItems: 'center',
    overflow: 'hidden',
    fontSize: 'var(--font-size-xl)',
    color: '#8a8a8a',
    '&[data-low]': { fontSize: 'var(--font-size-xs)', lineHeight: 1 },
  },
  '& .text-frame': { outline: '2px solid #2196f3' },
  '& [data-handle-id], & textarea': { pointerEvents: 'auto' },
  '& .resize-handle': {
    boxSizing: 'border-box',
    bgcolor: '#2196f3',
    border: '1px solid #ffffff',
    borderRadius: '2px',
    boxShadow: '0 0 2px rgba(0, 0, 0, 0.5)',
  },
  '& .warped': { border: '1px dashed #a855f7' },
  '& .warped .resize-handle': { bgcolor: '#a855f7' },
  '& [data-narrow] > :is([data-handle-id=n], [data-handle-id=s])': { display: 'none' },
  '& [data-low] > :is([data-handle-id=e], [data-handle-id=w])': { display: 'none' },
  '& .empty-slide-hint': {
    position: 'absolute',
    inset: 0,
    display: 'grid',
    placeItems: 'center',
    m: 0,
    fontSize: 'var(--font-size-xl)',
    color: '#ffffff',
    // Readable on a slide of any colour.
    mixBlendMode: 'difference',
    opacity: 0.6,
  },
  '& textarea': {
    position: 'absolute',
    boxSizing: 'border-box',
    m: 0,
    border: 0,
    outline: 0,
    background: 'transparent',
    resize: 'none',
    overflow: 'hidden',
    whiteSpace: 'pre-wrap',
  },
} as const

/** Everything that is shown over the slide without being a part of it, the lowest first. */
export const EditorOverlay = () => (
  <Box data-editor-overlay="" sx={looks}>
    <LayoutGrid />
    <SafeAreas />
    <CompositionGuides />
    <RulerGuides />
    <EmptyFrames />
    <EmptyTexts />
    <SelectionBoxes />
    <TextInset />
    <SnapLines />
    <MarqueeBox />
    <CreationGhost />
    <PencilGhost />
    <PenGhost />
    <ShapeHandles />
    <TransformHandles />
    {editModes.map(({ kind, Overlay }) => (
      <Overlay key={kind} />
    ))}
    <InteractiveLayers />
    <OversetBadges />
    <BuildBadges />
    <MaskOverlayPreview />
    <AreaOutlines />
    <BrushOutline />
    <GradientGhost />
    <TextEditing />
    <AlignBar />
    <EmptySlideHint />
    <TemplatePreviewFrame />
    {isLiveCollabEnabled() && <CollabPresenceBridge />}
  </Box>
)
