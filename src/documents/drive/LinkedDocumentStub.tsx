import CloudOffOutlined from '@mui/icons-material/CloudOffOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { presentationFileForDocument } from '../../hooks/documents/documentSlides.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { EditorDocument } from '../../model/records.ts'
import { openSlideInDesigner } from '../slides/presentationActions.ts'
import { retryDocLink } from './linkedDocuments.ts'

export function LinkedDocumentStub({ document: { id, name, linkId } }: { document: EditorDocument }) {
  const presentationId = useEditorStore((state) => presentationFileForDocument(state, id))
  const onOpenPresentation = presentationId && (() => void openSlideInDesigner(presentationId, undefined))
  return (
    <Box
      data-testid="linked-document-stub"
      sx={{ flex: 1, display: 'grid', placeContent: 'center', justifyItems: 'center', gap: 1.5 }}
    >
      <CloudOffOutlined sx={{ fontSize: 48, color: 'text.secondary' }} />
      <Typography variant="h6">{name}</Typography>
      <Typography sx={{ color: 'text.secondary' }}>
        This document lives in Google Drive and isn't reachable right now.
      </Typography>
      <Button variant="contained" onClick={() => void retryDocLink(id, linkId)}>
        Retry
      </Button>
      {onOpenPresentation && <Button onClick={onOpenPresentation}>Open the presentation you made from this</Button>}
    </Box>
  )
}
