import { useEffect } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { DialogFrame } from '../../../ui/dialogs/DialogFrame.tsx'
import { fillsOf } from '../../properties/layerPaint.ts'
import { layerFillStack, stackOperations } from '../fills/fillStack.ts'
import { mediaKey, mediaName } from '../fills/mediaOfFill.tsx'
import { ClipEditor } from './ClipEditor.tsx'

const close = () => useEditorStore.getState().closeTrimModal()
const paperSx = { width: 'min(1080px, 96vw)', height: 'min(680px, 92vh)', m: 0, maxHeight: 'none' }

export default function EditClipModal({ layerId, fillId }: { layerId: string; fillId: string }) {
  const layer = useEditorStore(({ layers }) => layers.find(({ id }) => id === layerId))
  const fill = layer && fillsOf(layer).find(({ id, video }) => id === fillId && video)
  const isGone = !fill
  // Or it would open by itself when its slide is shown again.
  useEffect(() => {
    if (isGone) close()
  }, [isGone])
  if (!layer || !fill) return null
  const stack = layerFillStack(layerId)
  return (
    <DialogFrame
      isBare
      title="Edit clip"
      subtitle={mediaName(fill.video!) ?? layer.name}
      maxWidth={false}
      paperSx={paperSx}
      onClose={close}
    >
      <ClipEditor
        key={mediaKey(fill.video!)}
        {...{ layer, fill }}
        onUpdate={(patch, commit) => stackOperations(stack).update(fillId, patch, commit)}
        onCommit={stack.commit}
      />
    </DialogFrame>
  )
}
