import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ListItemButton from '@mui/material/ListItemButton'
import ListItemText from '@mui/material/ListItemText'
import { useState } from 'react'
import { runningPlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { IconAction, oneLine } from '../../presenting/console/forAudience/index.ts'
import { counted, formatElapsed } from '../../services/app/amountTexts.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import {
  revokeSessionRecordShare,
  sessionRecordShareUrl,
  shareSessionRecord,
  type RunOfShowEntry,
  type SessionRecord,
  type ShareGrant,
} from '../../services/orvane/client/index.ts'
import { QuietButton } from '../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { Section } from '../../ui/dialogs/Section.tsx'
import { CopyLine, inRow, Problem, Quiet, stacked, useCall, useReading } from '../panels/parts.tsx'
import { baseUrl, ovEnsureToken, sessionAccess } from '../session/access.ts'
import { listSessionRecords, summarizeSessionRecord } from './savedRecords.ts'

export const dateAndTime = (ms: number): string =>
  new Date(ms).toLocaleString([], { dateStyle: 'medium', timeStyle: 'short' })
export const lengthOf = ({ startedAt, endedAt }: { startedAt?: number; endedAt?: number }): string =>
  startedAt && endedAt ? formatElapsed(endedAt - startedAt) : ''
export const dotted = (...parts: (string | false | undefined)[]): string => parts.filter(Boolean).join(' · ')

const actionLabels: Record<string, string> = {
  slide: 'Slide',
  'overlay-show': 'Overlay on',
  'overlay-hide': 'Overlay off',
  'overlay-clear': 'Overlays cleared',
}
const actorLabels: Record<string, string> = { host: 'Host', operator: 'Presenter link', 'co-operator': 'Co-operator' }

export const RunOfShow = ({ entries }: { entries: RunOfShowEntry[] }) =>
  entries.map(({ presentationItemId, name, durationMs }) => (
    <Box key={presentationItemId} sx={{ ...inRow, fontSize: 13 }}>
      <Box sx={{ ...oneLine, flex: 1 }}>{name}</Box>
      <Quiet>{formatElapsed(durationMs)}</Quiet>
    </Box>
  ))

function Timeline({ timeline }: SessionRecord) {
  const timeOf = ({ showAt, at }: (typeof timeline)[number]) => showAt ?? at
  if (!timeline.length) return <Quiet>Nothing was put on the screens during this session.</Quiet>
  return (
    <Box sx={{ maxHeight: 180, overflowY: 'auto' }}>
      {[...timeline.entries()].map(([place, entry]) => {
        const { action, slideId, receivers, actor } = entry
        const counts = Object.entries(receivers?.counts ?? {}).map(([kind, count]) => count > 0 && counted(count, kind))
        const confirmed = receivers?.ackCount !== undefined && `${receivers.ackCount} confirmed`
        return (
          <Box key={place} sx={{ ...inRow, fontSize: 13 }}>
            <Box sx={{ ...oneLine, flex: 1, color: action === 'slide' ? undefined : 'warning.main' }}>
              {dotted(actionLabels[action] ?? action, slideId)}
            </Box>
            <Quiet>
              {dotted(
                ...counts,
                confirmed,
                actorLabels[actor] ?? actor,
                formatElapsed(Math.max(0, timeOf(entry) - timeOf(timeline[0]!))),
              )}
            </Quiet>
          </Box>
        )
      })}
    </Box>
  )
}

function Share({ sessionId }: { sessionId: string }) {
  const [shared, setShared] = useState<{ share: ShareGrant; token: string } | null>(null)
  const { isBusy, error, run } = useCall()
  const day = (ms: number) => new Date(ms).toLocaleDateString()
  const share = async () => {
    if (!(await ovEnsureToken({ isQuiet: true }))) throw new Error('Sign in to Orvane to share totals.')
    setShared(await shareSessionRecord(sessionAccess(sessionId)))
  }
  const revoke = () => revokeSessionRecordShare(sessionAccess(sessionId), shared!.share.id).then(() => setShared(null))
  return (
    <Section title="Share">
      <Quiet>
        A share sends the totals above — counts and timings, nothing about anyone who was there. You can revoke it at
        any time.
      </Quiet>
      <Problem>{error}</Problem>
      {shared ? (
        <Box sx={{ minWidth: 0 }}>
          <CopyLine label="Copy share link" text={sessionRecordShareUrl(shared.token, baseUrl())}>
            <IconAction label="Revoke this link" Icon={Close} disabled={isBusy} onClick={() => void run(revoke)} />
          </CopyLine>
          <Quiet>{`Shared ${day(shared.share.createdAt)} · expires ${day(shared.share.expiresAt)}`}</Quiet>
        </Box>
      ) : (
        <Button variant="outlined" disabled={isBusy} onClick={() => void run(share)} sx={{ justifySelf: 'start' }}>
          Share totals…
        </Button>
      )}
    </Section>
  )
}

function SessionRecordView({ record }: { record: SessionRecord }) {
  const { meta, totals, runOfShow } = record
  const { slideChanges, overlayActions, attendees, chatMessages, questionsAsked, polls } = totals
  return (
    <Box sx={{ ...stacked, gap: 2, fontSize: 13 }}>
      <Section title="The service">
        {dotted(dateAndTime(meta.startedAt), lengthOf(meta) && `${lengthOf(meta)} on air`)}
      </Section>
      {runOfShow.length > 0 && (
        <Section title="Run of show">
          <RunOfShow entries={runOfShow} />
        </Section>
      )}
      <Section title="What was shown">
        <Timeline {...record} />
      </Section>
      <Section title="Totals">
        {dotted(
          counted(slideChanges, 'slide change'),
          counted(overlayActions, 'overlay action'),
          `${attendees.joined} joined`,
          counted(chatMessages, 'chat message'),
          counted(questionsAsked, 'question'),
        )}
        {polls.map(({ pollId, totals: votes, responses }) => (
          <Quiet
            key={pollId}
          >{`${pollId}: ${dotted(...Object.entries(votes).map((vote) => vote.join(' ')))} (${responses})`}</Quiet>
        ))}
      </Section>
      <Share sessionId={meta.sessionId} />
    </Box>
  )
}

async function readRecords(): Promise<SessionRecord[]> {
  if (!hasHost()) throw new Error('Records are saved to your workspace, which this window cannot reach.')
  return listSessionRecords(runningPlaylist(useEditorStore.getState())?.id ?? '')
}

function RecordRow({ record, onClick }: { record: SessionRecord; onClick: () => void }) {
  const summary = summarizeSessionRecord(record)
  const { startedAt, slideChanges, peakReceivers, firstItemName } = summary
  const details = dotted(
    dateAndTime(startedAt),
    lengthOf(summary),
    counted(slideChanges, 'slide'),
    peakReceivers > 0 && `peak ${peakReceivers} screens`,
  )
  return (
    <ListItemButton data-testid="session-record" onClick={onClick}>
      <ListItemText primary={firstItemName || new Date(startedAt).toLocaleDateString()} secondary={details} />
    </ListItemButton>
  )
}

function SessionRecordsList({
  records,
  onOpen,
}: {
  records: SessionRecord[]
  onOpen: (record: SessionRecord) => void
}) {
  if (records.length)
    return records.map((record) => (
      <RecordRow key={record.meta.sessionId} record={record} onClick={() => onOpen(record)} />
    ))
  return (
    <>
      <div>No records yet.</div>
      <Quiet>A record is saved to your workspace each time you end a live session.</Quiet>
    </>
  )
}

/** What was saved of the running playlist's sessions. */
export function SessionRecordsDialog({ onClose }: { onClose: () => void }) {
  const { value: records, error } = useReading(readRecords)
  const playlistName = useEditorStore((state) => runningPlaylist(state)?.name)
  const [open, setOpen] = useState<SessionRecord | null>(null)
  return (
    <DialogFrame
      title={open ? 'Session Record' : 'Records'}
      subtitle={playlistName}
      maxWidth="sm"
      onClose={onClose}
      actions={open && <QuietButton onClick={() => setOpen(null)}>Back to records</QuietButton>}
    >
      <Problem>{error}</Problem>
      {open ? (
        <SessionRecordView record={open} />
      ) : (
        records && <SessionRecordsList records={records} onOpen={setOpen} />
      )}
    </DialogFrame>
  )
}
