import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Chip from '@mui/material/Chip'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { openCollabSharedFile } from '../../hooks/collabSession/sharedFile.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { EmptyNote, focusRing } from '../parts.tsx'
import { FileIcon } from './FileCard.tsx'

const row = (isActive: boolean) => ({
  ...focusRing,
  justifyContent: 'flex-start',
  gap: 1.5,
  px: 2,
  py: 1.25,
  textAlign: 'left',
  bgcolor: 'var(--bg-elevated)',
  border: `1px solid var(${isActive ? '--accent-main' : '--border-default'})`,
  borderRadius: 'var(--radius-lg)',
})

/** For a guest of a live session: the host's files, each opened on request. */
export function MountedWorkspaceView({ onOpened }: { onOpened?: () => void }) {
  const files = useEditorStore((state) => state.files)
  const projectName = useEditorStore((state) => state.currentProjectName)
  const activeFileId = useEditorStore((state) => state.activeFileId)
  const [openingId, setOpeningId] = useState<string | null>(null)
  const [failure, setFailure] = useState<{ id: string; text: string } | null>(null)
  const open = async (id: string) => {
    setOpeningId(id)
    setFailure(null)
    const answer = await openCollabSharedFile(id).finally(() => setOpeningId(null))
    if (answer.ok) onOpened?.()
    else setFailure({ id, text: answer.error })
  }
  return (
    <Box
      data-mounted-workspace-view
      sx={{ height: '100%', overflowY: 'auto', display: 'grid', alignContent: 'start', gap: 1, p: 3 }}
    >
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1.5 }}>
        <Typography variant="h2" data-mounted-workspace-name>
          {projectName || 'Shared Workspace'}
        </Typography>
        <Chip size="small" color="primary" variant="outlined" label="Shared workspace — live session" />
      </Box>
      <Typography color="text.secondary" sx={{ mb: 1 }}>
        You are viewing the host's project. Your own projects return when you leave the session.
      </Typography>
      {!files.length && <EmptyNote title="The host's project has no files yet." />}
      {files.map(({ id, name, fileType }) => (
        <ButtonBase
          key={id}
          data-mounted-workspace-file={id}
          data-mounted-workspace-file-active={id === activeFileId}
          disabled={openingId !== null}
          onClick={() => void open(id)}
          sx={row(id === activeFileId)}
        >
          <FileIcon kind={fileType} />
          <Typography sx={{ flex: 1, fontWeight: 600 }}>{name}</Typography>
          {failure?.id === id && (
            <Typography data-mounted-workspace-unavailable variant="body2" sx={{ color: 'warning.main' }}>
              {failure.text}
            </Typography>
          )}
          <Typography variant="caption" color="text.secondary">
            {openingId === id ? 'Opening…' : fileType}
          </Typography>
        </ButtonBase>
      ))}
    </Box>
  )
}
