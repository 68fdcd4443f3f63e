import { Suspense, useState } from 'react'
import { QuickCreateDialog } from '../../../editor/quickCreate/index.ts'
import type { PourSpec } from '../../../hooks/editorStore/controlPagesSlice.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { normalizeFormatId } from '../../../model/canvasFormats.ts'

interface Props {
  initial?: PourSpec | undefined
  /** Its failure is shown, and what was entered stays. */
  onCreated: (spec: PourSpec) => unknown
  onClose: () => void
}

/** Asks for the kind of an overlay and its words. */
export function OverlayTemplateDialog({ initial, onCreated, onClose }: Props) {
  const [{ ovcActivePresentationFile: deck, ovcPresentationFormats, activeThemeId }] = useState(useEditorStore.getState)
  const formatIds = [...new Set(['hd', ...ovcPresentationFormats.map(({ id }) => normalizeFormatId(id))])]
  return (
    <Suspense fallback={null}>
      <QuickCreateDialog
        title={initial ? 'Edit Action' : 'New slide from template'}
        submitLabel={initial ? 'Save' : 'Create'}
        initialType={initial?.role ?? 'nameplate'}
        initialValues={initial?.content}
        initialOptions={initial?.options}
        initialThemeId={initial ? initial.themeId : (deck?.themeId ?? activeThemeId)}
        formatIds={initial?.formatIds ?? formatIds}
        onClose={onClose}
        onCreate={async (submission) => {
          const media = { ...(initial?.role === submission.role && initial.media), ...submission.media }
          await onCreated({ ...initial, ...submission, media })
          onClose()
        }}
      />
    </Suspense>
  )
}
