import { errorText } from '../../services/app/errorText.ts'
import Close from '@mui/icons-material/Close'
import Update from '@mui/icons-material/Update'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import { useEffect, useState } from 'react'
import { closeDocument } from '../../hooks/documents/openDocuments.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { toastService } from '../../services/app/toastService.ts'
import { googleDrive, removeDocLink, type DocLink } from '../../services/document/drive/docLinks.ts'
import { checkDriveDocUpToDate } from '../../services/document/drive/driveFiles.ts'
import { DocumentList, DocumentRow } from '../workspace/DocumentRows.tsx'
import { DocLinkStatusChip } from './DocLinkStatusChip.tsx'
import { useDocLinks } from './useDocLinks.ts'
import { openDocLink, reachAccountOf } from './linkedDocuments.ts'

type Findings = Record<string, 'changed' | 'offline' | 'same'>
async function findingOf({ externalId, revision }: DocLink): Promise<Findings[string]> {
  const answer = await checkDriveDocUpToDate(externalId, revision).catch(() => null)
  return !answer ? 'offline' : revision && !answer.upToDate ? 'changed' : 'same'
}

/** Asks Google about one link after the other. */
function useFindings(links: readonly DocLink[]): Findings {
  const [findings, setFindings] = useState<Findings>({})
  useEffect(() => {
    const waiting = links.filter(({ provider, status = 'ok' }) => provider === googleDrive && status === 'ok')
    const checkNext = () => {
      const link = waiting.shift()
      if (link)
        void findingOf(link)
          .then((finding) => setFindings((known) => ({ ...known, [link.id]: finding })))
          .then(checkNext)
    }
    checkNext()
    return () => void waiting.splice(0)
  }, [links])
  return findings
}

async function open(link: DocLink): Promise<void> {
  try {
    if (await reachAccountOf(link)) await openDocLink(link)
  } catch (error) {
    toastService.error(`Failed to open document: ${errorText(error)}`)
  }
}
async function remove({ id, title }: DocLink): Promise<void> {
  const body = `Remove the link to "${title}"? Presentations already made from it keep working — only the link itself goes away.`
  if (!(await confirmService.confirm({ title: 'Remove link', body, confirmLabel: 'Remove', confirmColor: 'error' })))
    return
  const shown = useEditorStore.getState().documents.find(({ linkId }) => linkId === id)
  if (shown) await closeDocument(shown.id)
  await removeDocLink(id).catch((error: unknown) =>
    toastService.error(`The link could not be removed: ${errorText(error)}`),
  )
}

export function LinkedDocumentsList({ search = '' }: { search?: string }) {
  const all = useDocLinks()
  const findings = useFindings(all)
  const links = all.filter(({ title }) => title.toLowerCase().includes(search.trim().toLowerCase()))
  if (!links.length) return null
  return (
    <DocumentList title={`Linked documents (${links.length})`}>
      {links
        .toSorted((a, b) => b.lastOpenedAt - a.lastOpenedAt)
        .map((link) => (
          <DocumentRow key={link.id} name={link.title} time={link.lastOpenedAt} onOpen={() => open(link)}>
            {findings[link.id] === 'changed' && (
              <Tooltip title="The source doc has changed since you made these slides">
                <Update color="warning" sx={{ fontSize: 18 }} />
              </Tooltip>
            )}
            <DocLinkStatusChip
              linkId={link.id}
              transientOffline={findings[link.id] === 'offline'}
              onRetry={() => void open(link)}
            />
            <IconButton
              size="small"
              title="Remove link"
              aria-label={`Remove the link to ${link.title}`}
              onClick={() => void remove(link)}
            >
              <Close sx={{ fontSize: 16 }} />
            </IconButton>
          </DocumentRow>
        ))}
    </DocumentList>
  )
}
