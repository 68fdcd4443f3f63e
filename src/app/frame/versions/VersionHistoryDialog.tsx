import ErrorOutline from '@mui/icons-material/ErrorOutlineOutlined'
import History from '@mui/icons-material/History'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import List from '@mui/material/List'
import ListItem from '@mui/material/ListItem'
import ListItemText from '@mui/material/ListItemText'
import Typography from '@mui/material/Typography'
import { useState, type ReactNode } from 'react'
import { restoreVersionAndReload } from '../../../hooks/saving/restoreVersion.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { MAX_VERSIONS_PER_FILE } from '../../../services/projectFolder/versionedFileWriter.ts'
import { DialogFrame } from '../../../ui/dialogs/DialogFrame.tsx'
import { QuietButton } from '../../../ui/dialogs/buttons.tsx'
import { useVersions, type VersionRow } from './useVersions.ts'
import { formatSize } from '../../../services/app/amountTexts.ts'
import { formatVersionTime } from './versionTexts.ts'

const Message = ({ icon, children }: { icon: ReactNode; children: ReactNode }) => (
  <Box role="status" sx={{ display: 'flex', alignItems: 'center', gap: 1.5, py: 2 }}>
    {icon}
    <Typography>{children}</Typography>
  </Box>
)

interface RowProps {
  row: VersionRow
  summary: string | undefined
  restoringId: string | null
  restore: () => void
}
function Row({ row, summary, restoringId, restore }: RowProps) {
  const time = formatVersionTime(row.timestamp)
  return (
    <ListItem
      disableGutters
      divider
      secondaryAction={
        <Button
          size="small"
          variant="outlined"
          aria-label={`Restore version from ${time}`}
          disabled={restoringId !== null}
          onClick={restore}
          sx={{ minWidth: 78 }}
        >
          {restoringId === row.id ? <CircularProgress size={16} /> : 'Restore'}
        </Button>
      }
    >
      <ListItemText primary={time} secondary={`${formatSize(row.size)} · ${summary ?? '…'}`} />
    </ListItem>
  )
}

interface Props {
  onClose: () => void
  filePath: string
  fileId: string
  fileName: string
}
export function VersionHistoryDialog({ onClose, filePath, fileId, fileName }: Props) {
  const { status, error, current, rows, summaries, reload } = useVersions(filePath)
  const [restoringId, setRestoringId] = useState<string | null>(null)
  const close = () => restoringId === null && onClose()
  const restore = async (row: VersionRow) => {
    setRestoringId(row.id)
    try {
      await restoreVersionAndReload(filePath, row.id, fileId)
      toastService.success(`Restored version from ${formatVersionTime(row.timestamp)}`)
      reload()
    } catch (thrown) {
      toastService.error((thrown instanceof Error && thrown.message) || 'Restore failed — the file was not changed.')
    }
    setRestoringId(null)
  }
  const currentSummary = current && summaries[current.id]
  return (
    <DialogFrame
      Icon={History}
      title={`Version History — ${fileName}`}
      onClose={close}
      maxWidth="sm"
      actions={
        <QuietButton disabled={restoringId !== null} onClick={onClose}>
          Close
        </QuietButton>
      }
    >
      {status === 'loading' && <Message icon={<CircularProgress size={20} />}>Reading saved versions…</Message>}
      {status === 'error' && <Message icon={<ErrorOutline color="error" />}>{error}</Message>}
      {status === 'ready' && (
        <>
          <List dense disablePadding>
            <ListItem disableGutters divider>
              <ListItemText
                primary={currentSummary ? `Current — ${currentSummary}` : 'Current'}
                secondary={formatSize(current!.size)}
              />
            </ListItem>
            {rows.map((row) => (
              <Row
                key={row.id}
                row={row}
                summary={summaries[row.id]}
                restoringId={restoringId}
                restore={() => void restore(row)}
              />
            ))}
          </List>
          {rows.length === 0 && (
            <Typography sx={{ py: 2 }}>
              No earlier versions saved yet — versions build up as you edit this file.
            </Typography>
          )}
          <Typography variant="caption" component="p" sx={{ mt: 2, color: 'text.secondary' }}>
            {`Keeps the last ${MAX_VERSIONS_PER_FILE} versions. Restoring saves the current state as a new version first, so a restore is always undoable.`}
          </Typography>
        </>
      )}
    </DialogFrame>
  )
}
