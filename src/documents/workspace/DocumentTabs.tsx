import Add from '@mui/icons-material/Add'
import ArticleOutlined from '@mui/icons-material/ArticleOutlined'
import Close from '@mui/icons-material/Close'
import MusicNote from '@mui/icons-material/MusicNote'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { OptionsMenu } from '../../ui/menus/OptionsMenu.tsx'
import { closeDocument, setActiveDocument } from '../../hooks/documents/openDocuments.ts'
import { documentCloseDropsDraft } from '../../hooks/saving/draftGuard.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import type { EditorDocument } from '../../model/records.ts'
import { DocLinkStatusChip } from '../drive/DocLinkStatusChip.tsx'
import { retryDocLink } from '../drive/linkedDocuments.ts'
import { waysToStart } from './waysToStart.ts'

const get = useEditorStore.getState

async function closeTab(id: string, name: string): Promise<void> {
  const isDraft = documentCloseDropsDraft(id, null, get().files)
  const question = {
    title: `Discard "${name}"?`,
    body: 'It was never saved.',
    confirmLabel: 'Discard',
    confirmColor: 'error',
  } as const
  if (isDraft && !(await confirmService.confirm(question))) return
  if ((await closeDocument(id)) && isDraft) get().deleteFile(id)
}

function DocumentTab({ document }: { document: EditorDocument }) {
  const { id, type, linkId, linkUnavailable } = document
  const isActive = useEditorStore((state) => state.activeDocumentId === id)
  const name = useEditorStore((state) => state.files.find((file) => file.id === id)?.name) ?? document.name
  const Icon = type === 'song' ? MusicNote : ArticleOutlined
  const onTabClick = () => void setActiveDocument(id)
  const onTabClose = () => void closeTab(id, name)
  return (
    <Box
      sx={{
        flex: 'none',
        display: 'flex',
        alignItems: 'center',
        maxWidth: 240,
        pr: 0.5,
        ...(isActive && { bgcolor: 'action.selected', boxShadow: 'inset 0 -2px 0 var(--accent-main)' }),
        '&:not(:hover, :focus-within) > [data-closes]': { opacity: isActive ? 1 : 0 },
      }}
    >
      <ButtonBase
        role="tab"
        aria-selected={isActive}
        onClick={onTabClick}
        sx={{ minWidth: 0, height: '100%', gap: 0.75, pl: 1.5, pr: 0.75 }}
      >
        <Icon sx={{ fontSize: 16, color: 'text.secondary' }} />
        <Typography noWrap>{name}</Typography>
      </ButtonBase>
      {linkId && (
        <DocLinkStatusChip
          linkId={linkId}
          transientOffline={linkUnavailable}
          onRetry={() => void retryDocLink(id, linkId)}
        />
      )}
      <IconButton data-closes size="small" aria-label={`Close ${name}`} onClick={onTabClose}>
        <Close sx={{ fontSize: 14 }} />
      </IconButton>
    </Box>
  )
}

export function DocumentTabs() {
  const documents = useEditorStore((state) => state.documents)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  if (!documents.length) return null

  return (
    <Box sx={{ flex: 'none', display: 'flex', height: 34, borderBottom: '1px solid var(--border-default)' }}>
      <Box
        role="tablist"
        aria-label="Open documents"
        sx={{ display: 'flex', overflowX: 'auto', scrollbarWidth: 'none' }}
      >
        {documents.map((document) => (
          <DocumentTab key={document.id} document={document} />
        ))}
      </Box>
      <IconButton
        size="small"
        aria-label="Open another document"
        aria-haspopup="menu"
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
        sx={{ alignSelf: 'center', mx: 0.5 }}
      >
        <Add sx={{ fontSize: 18 }} />
      </IconButton>
      <OptionsMenu entries={waysToStart} anchor={anchor} close={() => setAnchor(null)} />
    </Box>
  )
}
