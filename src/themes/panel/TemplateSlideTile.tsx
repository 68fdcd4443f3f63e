import Box from '@mui/material/Box'
import type { DragEvent } from 'react'
import { slideFromTemplate } from '../../hooks/themes/slideTemplates.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { StoreSlide } from '../../model/records.ts'
import { toastService } from '../../services/app/toastService.ts'
import { resolveLayerAssetSources } from '../../services/projectFolder/assets/assetRefs.ts'
import { slideRefDragType, TEMPLATE_REF_DRAG_TYPE } from '../../services/projectFolder/assets/placeableMedia.ts'
import { broadcastMaskRole } from '../../services/themes/broadcastMasks.ts'
import type { TemplateRef, Theme } from '../../services/themes/themeRecords.ts'
import { TemplateTile } from '../TemplateTile.tsx'
import { takeTemplate } from '../themeActions.ts'

const { getState, setState } = useEditorStore
const refOf = ({ projectPath }: Theme, { id, name }: StoreSlide): TemplateRef => ({
  projectId: projectPath,
  fileId: '',
  slideId: id,
  name,
})
const endPreview = () => setState({ templatePreviewMode: null, templatePreviewApplyContext: null })

/** The canvas shows the template, and offers to apply it or to begin a slide with it. */
async function tryOut(theme: Theme, template: StoreSlide): Promise<void> {
  if (getState().editorMode !== 'design' || !getState().activeSlideId)
    return toastService.info('Open a slide in Design to try a template.')
  if (template.designRole === broadcastMaskRole)
    return toastService.info('A mask is chosen when a broadcast format is added: Format ▸ Broadcast.')
  const [shown] = Object.values(slideFromTemplate(getState(), theme, template).variants)
  const layers = await resolveLayerAssetSources(shown?.layers ?? [], theme.projectPath)
  const taking = (use: 'new' | 'current') => () => {
    endPreview()
    void takeTemplate(refOf(theme, template), use)
  }
  getState().deselectAll()
  setState({
    templatePreviewMode: 'apply',
    templatePreviewApplyContext: {
      layers,
      backgroundColor: shown?.backgroundColor,
      onAddAsNew: taking('new'),
      onApplyToCurrent: taking('current'),
      onCancel: endPreview,
    },
  })
}

export function TemplateSlideTile({ theme, template }: { theme: Theme; template: StoreSlide }) {
  const drag = ({ dataTransfer }: DragEvent) => {
    dataTransfer.effectAllowed = 'copy'
    // Among the slides it begins a new one; on the canvas it is laid onto the open one.
    for (const type of [TEMPLATE_REF_DRAG_TYPE, slideRefDragType])
      dataTransfer.setData(type, JSON.stringify(refOf(theme, template)))
  }
  return (
    <Box draggable onDragStart={drag} sx={{ display: 'grid', gridTemplateColumns: '100%' }}>
      <TemplateTile
        template={template}
        projectPath={theme.projectPath}
        isChosen={false}
        choose={() => void tryOut(theme, template)}
      />
    </Box>
  )
}
