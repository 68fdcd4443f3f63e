import Box from '@mui/material/Box'
import { Suspense, useEffect } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { PackPage } from '../../packs/index.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'

const close = () => useEditorStore.getState().closeHomePackPreview()

/** A link in the preview leads on into the catalogue; opening the pack leads to the editor. */
const followLinks = () =>
  useEditorStore.subscribe((state, before) => {
    if (!state.homeActivePackSlug) return
    if (state.editorMode !== before.editorMode) close()
    else if (state.browseView !== before.browseView) state.setEditorMode('packs')
  })

export function PackPreview({ slug }: { slug: string }) {
  useEffect(followLinks, [])
  return (
    <DialogFrame title="Pack preview" maxWidth="lg" onClose={close} contentSx={{ pt: 0, flexBasis: 640 }}>
      <Box sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 3 }}>
        <Suspense>
          <PackPage slug={slug} />
        </Suspense>
      </Box>
    </DialogFrame>
  )
}
