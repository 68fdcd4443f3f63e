import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import List from '@mui/material/List'
import ListItem from '@mui/material/ListItem'
import ListItemText from '@mui/material/ListItemText'
import { useEffect } from 'react'
import { sitePreviewAddress } from '../../services/app/makerServices.ts'
import { openWebAddress } from '../../services/app/openWebAddress.ts'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { describeCurationDiff, diffCuration } from '../curation/curationDiff.ts'
import type { SiteBuild } from '../curation/siteApi.ts'
import { publish, refreshBuilds, rollback, useWebsiteStore } from '../curation/useWebsiteStore.ts'
import { buildDetails, buildHeadline, buildTimeText } from './buildTexts.ts'
import { column, Note } from './paneParts.tsx'

interface Closable {
  onClose: () => void
}
const confirming = (label: string, act: () => Promise<void>, onClose: () => void) => (
  <>
    <QuietButton onClick={onClose}>Cancel</QuietButton>
    <MainButton autoFocus onClick={() => (onClose(), void act())}>
      {label}
    </MainButton>
  </>
)

export const PreviewLink = ({ buildId }: { buildId: string }) => (
  <Button size="small" onClick={() => openWebAddress(sitePreviewAddress(buildId))}>
    Open preview
  </Button>
)

export function PublishConfirmDialog({ onClose }: Closable) {
  const { published, draft } = useWebsiteStore()
  const lines = published && draft ? describeCurationDiff(diffCuration(published, draft)) : []
  return (
    <DialogFrame
      title="Publish the website?"
      onClose={onClose}
      contentSx={column}
      actions={confirming('Publish', () => publish(false), onClose)}
    >
      This goes live for everyone in about a minute.
      <Box component="ul" hidden={!lines.length} sx={{ m: 0, pl: 2.5 }}>
        {lines.map((text) => (
          <li key={text}>{text}</li>
        ))}
      </Box>
      {!lines.length && <Note>No changes from what is published.</Note>}
    </DialogFrame>
  )
}

export function HistoryDialog({ onClose, onRollback }: Closable & { onRollback: (build: SiteBuild) => void }) {
  const { builds, historyError } = useWebsiteStore()
  useEffect(() => void refreshBuilds(), [])
  return (
    <DialogFrame
      title="History"
      maxWidth="sm"
      onClose={onClose}
      actions={<QuietButton onClick={onClose}>Close</QuietButton>}
    >
      {historyError ? (
        <Alert severity="error">{historyError}</Alert>
      ) : (
        !builds.length && <Note>Nothing has been published from here yet.</Note>
      )}
      <List dense disablePadding>
        {builds.map((build) => (
          <ListItem key={build.buildId} disableGutters divider>
            <ListItemText primary={buildHeadline(build)} secondary={buildDetails(build)} />
            {build.status === 'preview' && <PreviewLink buildId={build.buildId} />}
            {['live', 'superseded'].includes(build.status) && (
              <Button size="small" onClick={() => onRollback(build)}>
                Roll back to this
              </Button>
            )}
          </ListItem>
        ))}
      </List>
    </DialogFrame>
  )
}

export const RollbackConfirmDialog = ({
  build,
  isEdited,
  onClose,
}: Closable & { build: SiteBuild; isEdited: boolean }) => (
  <DialogFrame
    title="Roll back the website?"
    onClose={onClose}
    contentSx={column}
    actions={confirming('Roll back', () => rollback(build.buildId), onClose)}
  >
    {`The site goes back to the version ${build.by} published on ${buildTimeText(build.at)}. It switches in about 15 seconds.`}
    {isEdited && <Alert severity="warning">Your unpublished edits will be replaced.</Alert>}
  </DialogFrame>
)
