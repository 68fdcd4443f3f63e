import { getActiveCanvasSize } from '../../hooks/editorStore/canvasSize.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { withFileMutation } from '../../hooks/editorStore/withFileMutation.ts'
import type { LibraryTemplate } from '../../hooks/templates/templateLibraryStore.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { copyLayersInto, withFreshFillIds } from '../../layers/copies.ts'
import { fitLayersToCanvas } from '../../layers/fitLayers.ts'
import type { Layer } from '../../layers/layer.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import { createSideStore } from './sideStore.ts'

const { getState } = useEditorStore

interface Look {
  layers: Layer[]
  backgroundColor?: string | undefined
}
/** The look of a template that is being tried out. The canvas shows it in place of the slide's own. */
export const triedTemplate = createSideStore<Look>('triedTemplate')

export function endTemplatePreview(): void {
  triedTemplate.clear()
  useEditorStore.setState({ templatePreviewMode: null, templatePreviewApplyContext: null })
}

function begin(mode: 'save' | 'live', context: EditorState['templatePreviewApplyContext'] = null): void {
  getState().deselectAll()
  getState().setActiveTool('select')
  useEditorStore.setState({ templatePreviewMode: mode, templatePreviewApplyContext: context })
}

export const previewAsTemplate = (): void => begin('save')

export function tryTemplate(template: LibraryTemplate): void {
  const canvasSize = getActiveCanvasSize(getState())
  const fitted = fitLayersToCanvas(template.layers.map(withFreshFillIds), template.canvasSize, canvasSize)
  const { copies: layers } = copyLayersInto(
    fitted.toSorted((a, b) => a.zIndex - b.zIndex),
    [],
  )
  const ending = (act: () => void) => () => {
    endTemplatePreview()
    act()
  }
  const { backgroundColor } = template
  begin('live', {
    layers,
    backgroundColor,
    onCancel: endTemplatePreview,
    onAddAsNew: ending(() => {
      const { activeLanguageCode, activeFormatId, activeFileId } = getState()
      const variant = { layers, canvasSize, ...(backgroundColor && { backgroundColor }) }
      const variants = { [getVariantKey(activeLanguageCode, activeFormatId, 'main')]: variant }
      getState().createSlide({ name: template.name, variants, ...(activeFileId && { fileId: activeFileId }) })
    }),
    onApplyToCurrent: ending(() =>
      // With the background as one step: its words may be dark.
      withFileMutation(getState, getState().activeFileId, 'Apply template', () => {
        getState().setLayers(layers)
        getState().saveCurrentLayersToVariant()
        if (backgroundColor) getState().updateDesignBackground(backgroundColor)
      }),
    ),
  })
}
