import AddIcon from '@mui/icons-material/Add'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useEffect, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { getActiveCanvasSize } from '../../../hooks/editorStore/canvasSize.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { NameDialog } from '../../../ui/dialogs/NameDialog.tsx'
import { watchOpenSlide } from '../areas/maskMerge.ts'
import { useEndKeys } from '../modes/useModeLayer.ts'
import { BarButton } from '../optionsBar/barParts.tsx'
import { endTemplatePreview, triedTemplate } from '../templatePreview.ts'
import { BarBelow } from './Grip.tsx'

const looks = {
  save: { color: '#f44336', tab: 'TEMPLATE PREVIEW', action: 'Save Template' },
  live: { color: '#4caf50', tab: 'LIVE PREVIEW', action: 'Apply Template' },
}

const { getState } = useEditorStore

function save(name: string): void {
  // First: when the template can't be stored, that note takes this one's place.
  toastService.success(`“${name}” is now in Quick Add, under My Templates.`)
  getState().saveAsTemplate(getState().activeSlideId!, name, [])
  endTemplatePreview()
}

const scrimLook = {
  position: 'absolute',
  inset: 0,
  display: 'grid',
  placeItems: 'center',
  bgcolor: 'rgba(0, 0, 0, 0.5)',
  opacity: 0,
  transition: 'opacity 0.2s',
  '&:hover, &:focus-within': { opacity: 1 },
} as const

function Frame({ isSaving }: { isSaving: boolean }) {
  const { color, tab, action } = isSaving ? looks.save : looks.live
  const context = useEditorStore((state) => state.templatePreviewApplyContext)
  const design = useEditorStore(useShallow(getActiveCanvasSize))
  const zoom = useEditorStore((state) => state.cameraZoom)
  const [isNaming, setNaming] = useState(false)
  const act = () => (isSaving ? setNaming(true) : context?.onApplyToCurrent())
  useEndKeys((key) => (key === 'Escape' ? endTemplatePreview() : act()))
  useEffect(() => {
    if (!context?.layers) return undefined
    triedTemplate.set({ layers: context.layers, backgroundColor: context.backgroundColor })
    return () => triedTemplate.clear()
  }, [context])
  useEffect(() => {
    // It was about the slide that was open.
    const isStillOpen = watchOpenSlide()
    return useEditorStore.subscribe(
      ({ templatePreviewMode }) => templatePreviewMode && !isStillOpen() && endTemplatePreview(),
    )
  }, [])
  return (
    <Box
      data-own-surface=""
      sx={{
        position: 'absolute',
        inset: 0,
        pointerEvents: 'auto',
        cursor: 'default',
        outline: `3px solid ${color}`,
        outlineOffset: 5,
        borderRadius: '2px',
      }}
    >
      <Box
        sx={{
          position: 'absolute',
          bottom: 'calc(100% + 8px)',
          left: '50%',
          translate: '-50%',
          px: 1.5,
          fontSize: 11,
          fontWeight: 700,
          letterSpacing: 1.5,
          lineHeight: '20px',
          whiteSpace: 'nowrap',
          color: '#ffffff',
          bgcolor: color,
          borderRadius: '4px 4px 0 0',
        }}
      >
        {tab}
      </Box>
      <Box sx={scrimLook}>
        <Button
          size="large"
          variant="outlined"
          onClick={act}
          sx={{ color, borderColor: color, bgcolor: 'var(--bg-paper)' }}
        >
          {action}
        </Button>
      </Box>
      <BarBelow
        name="Template"
        points={[
          { x: 0, y: 0 },
          { x: design.width * zoom, y: design.height * zoom },
        ]}
      >
        {context && (
          <BarButton startIcon={<AddIcon />} onClick={() => context.onAddAsNew()}>
            Add as new slide
          </BarButton>
        )}
        <BarButton onClick={act}>{isSaving ? 'Save…' : 'Apply to current'}</BarButton>
        <BarButton onClick={endTemplatePreview}>Cancel</BarButton>
      </BarBelow>
      {isNaming && (
        <NameDialog
          title="Save Template"
          label="Template name"
          submitLabel="Save"
          onClose={() => setNaming(false)}
          onSubmit={save}
        />
      )}
    </Box>
  )
}

/** Marks the slide while it shows a template that is about to be saved or applied. */
export function TemplatePreviewFrame() {
  const mode = useEditorStore((state) => state.templatePreviewMode)
  useEffect(() => endTemplatePreview, [])
  return mode && <Frame isSaving={mode === 'save'} />
}
