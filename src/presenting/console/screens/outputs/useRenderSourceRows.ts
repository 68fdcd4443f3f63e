import { useMemo } from 'react'
import type { OutputDestination } from '../../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { buildRendererRows, type RendererRow } from '../../health/rendererRows.ts'

const none: OutputDestination[] = []
export const useDestinations = (): OutputDestination[] =>
  useEditorStore((state) => state.ovcWorkspace?.destinations ?? none)

/** The program first. */
export function useRenderSourceRows(): RendererRow[] {
  const workspace = useEditorStore((state) => state.ovcWorkspace)
  const activeFormatId = useEditorStore((state) => state.ovcActiveFormatId)
  const healthRows = useEditorStore((state) => state.screenHealthRows)
  const renderFormatSources = useEditorStore((state) => state.ovcRenderFormatSources)
  const renderTemplateInfo = useEditorStore((state) => state.ovcRenderTemplateInfo)
  const fileFormats = useEditorStore((state) => state.ovcActivePresentationFile?.availableFormats)
  const workspaceActiveThemeId = useEditorStore((state) => state.activeThemeId)
  return useMemo(() => {
    const { renderSources = [], destinations = [], programRenderSourceId } = workspace ?? {}
    const shapeCtx = { fileFormats, workspaceActiveThemeId }
    return buildRendererRows({
      renderSources,
      destinations,
      programRenderSourceId,
      activeFormatId,
      healthRows,
      renderFormatSources,
      renderTemplateInfo,
      shapeCtx,
    })
  }, [
    workspace,
    activeFormatId,
    healthRows,
    renderFormatSources,
    renderTemplateInfo,
    fileFormats,
    workspaceActiveThemeId,
  ])
}
