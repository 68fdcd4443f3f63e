import { lazy, Suspense, type SyntheticEvent } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { EditMode } from '../editModes.ts'

const EditClipModal = lazy(() => import('../../inspector/clip/EditClipModal.tsx'))
/** React hands the events of a dialog on to whoever rendered it, and that is the canvas. */
const keep = (event: SyntheticEvent) => event.stopPropagation()

function ClipDialog() {
  const target = useEditorStore((state) => state.trimModalTarget) as { layerId: string; fillId: string } | null
  return (
    target && (
      <div onPointerDown={keep} onDoubleClick={keep} onContextMenu={keep}>
        <Suspense>
          <EditClipModal {...target} />
        </Suspense>
      </div>
    )
  )
}

export default { kind: 'trim', Overlay: ClipDialog } satisfies EditMode
