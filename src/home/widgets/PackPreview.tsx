import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Dialog from '@mui/material/Dialog'
import DialogContent from '@mui/material/DialogContent'
import IconButton from '@mui/material/IconButton'
import { Suspense, useEffect } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { PackPage } from '../../packs/index.ts'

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
    <Dialog open fullWidth maxWidth="lg" onClose={close} slotProps={{ paper: { 'aria-label': 'Pack preview' } }}>
      <Box sx={{ p: 0.5, textAlign: 'right' }}>
        <IconButton aria-label="Close" onClick={close}>
          <Close fontSize="small" />
        </IconButton>
      </Box>
      <DialogContent sx={{ pt: 0, flexBasis: 640 }}>
        <Box sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 3 }}>
          <Suspense>
            <PackPage slug={slug} />
          </Suspense>
        </Box>
      </DialogContent>
    </Dialog>
  )
}
