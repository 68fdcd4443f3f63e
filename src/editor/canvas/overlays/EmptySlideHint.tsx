import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { useCreationOverlay } from '../creationOverlay.ts'

/** Says how to begin. It is gone with the first layer, and never a part of the slide. */
export function EmptySlideHint() {
  const isEmpty = useEditorStore((state) => !state.layers.length && !state.templatePreviewMode)
  const isTextTool = useEditorStore((state) => state.activeTool === 'text')
  const isDragging = useCreationOverlay() !== null
  if (!isEmpty || isDragging) return null
  return (
    <p className="empty-slide-hint">
      {isTextTool ? 'Drag a box where the words should stand' : 'Choose Text to put words on this slide'}
    </p>
  )
}
