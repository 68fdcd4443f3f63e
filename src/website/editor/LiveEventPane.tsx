import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Chip from '@mui/material/Chip'
import TextField from '@mui/material/TextField'
import { useEffect, useState } from 'react'
import { errorText } from '../../services/app/errorText.ts'
import { siteEnvironment } from '../../services/app/makerServices.ts'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { readLiveState, validateLiveState, type LiveState, type LiveTextField } from '../curation/liveState.ts'
import { siteApi, SiteApiError, type LiveAnswer } from '../curation/siteApi.ts'
import { buildTimeText } from './buildTexts.ts'
import { column, Heading, line, Note, scrolling } from './paneParts.tsx'

const labels: Record<LiveTextField, string> = {
  streamTitle: 'Stream title',
  description: 'Description',
  channelId: 'YouTube channel id',
  videoId: 'YouTube video id',
  sessionCode: 'Session code',
  slackInviteUrl: 'Slack invite link',
}

const LiveConfirmDialog = (props: {
  goingLive: boolean
  busy: boolean
  onCancel: () => void
  onConfirm: () => void
}) => (
  <DialogFrame
    title={props.goingLive ? 'Go live now?' : 'End the live event?'}
    onClose={props.onCancel}
    actions={
      <>
        <QuietButton onClick={props.onCancel}>Cancel</QuietButton>
        <MainButton autoFocus disabled={props.busy} onClick={props.onConfirm}>
          {props.goingLive ? 'Go live' : 'End live'}
        </MainButton>
      </>
    }
  >
    {props.goingLive
      ? 'The live page switches to the stream for everyone within seconds.'
      : 'The live page goes back to "next stream" for everyone within seconds.'}
  </DialogFrame>
)

function useLiveEvent(stored: LiveAnswer) {
  const [form, setForm] = useState(() => readLiveState(stored.live ?? {}).live)
  const [lastChange, setLastChange] = useState(stored.lastChange)
  const [serverErrors, setServerErrors] = useState<Record<string, string>>({})
  const [showsErrors, setShowsErrors] = useState(false)
  const [isBusy, setBusy] = useState(false)
  const [notice, setNotice] = useState<{ kind: 'ok' | 'error'; text: string } | null>(null)
  const refuse = (text: string) => (setNotice({ kind: 'error', text }), false)
  const holds = (candidate: LiveState) => {
    const { live } = validateLiveState(candidate)
    setShowsErrors(!live)
    if (!live) refuse('Fix the highlighted fields first.')
    return live
  }
  async function saveLiveState(candidate: LiveState): Promise<boolean> {
    const live = holds(candidate)
    if (!live) return false
    setBusy(true)
    setNotice(null)
    try {
      const answer = await siteApi.saveLive({ env: siteEnvironment(), live })
      setForm(answer.live ? readLiveState(answer.live).live : live)
      setLastChange(answer.lastChange)
      setServerErrors({})
      setNotice({ kind: 'ok', text: 'Saved. The live page updates within seconds.' })
      return true
    } catch (error) {
      setServerErrors(error instanceof SiteApiError ? error.fields : {})
      return refuse(errorText(error, 'Could not save. Try again.'))
    } finally {
      setBusy(false)
    }
  }
  const errors = { ...serverErrors, ...(showsErrors && validateLiveState(form).errors) }
  return { form, setForm, lastChange, errors, isBusy, notice, holds, saveLiveState }
}

/** The field shows the time of this computer; stored is the moment, which every visitor reads in their own. */
function localTime(startsAt: string): string {
  const moment = new Date(startsAt)
  return Number.isNaN(moment.getTime())
    ? ''
    : new Date(moment.getTime() - moment.getTimezoneOffset() * 60_000).toISOString().slice(0, 16)
}

function LiveFields({ form, setForm, errors }: Pick<ReturnType<typeof useLiveEvent>, 'form' | 'setForm' | 'errors'>) {
  const told = (key: string) => ({ error: key in errors, helperText: errors[key] })
  const setNext = (changes: Partial<LiveState['nextStream']>) =>
    setForm({ ...form, nextStream: { ...form.nextStream, ...changes } })
  return (
    <>
      {(Object.keys(labels) as LiveTextField[]).map((key) => (
        <TextField
          key={key}
          label={labels[key]}
          multiline={key === 'description'}
          value={form[key]}
          {...told(key)}
          onChange={({ target }) => setForm({ ...form, [key]: target.value })}
        />
      ))}
      <Heading>Next stream</Heading>
      <TextField
        label="Next stream title"
        value={form.nextStream.title}
        {...told('nextStreamTitle')}
        onChange={({ target }) => setNext({ title: target.value })}
      />
      <TextField
        type="datetime-local"
        label="Starts at"
        defaultValue={localTime(form.nextStream.startsAt)}
        {...told('nextStreamStartsAt')}
        onChange={({ target }) => setNext({ startsAt: new Date(target.value).toJSON() ?? target.value })}
        slotProps={{ inputLabel: { shrink: true } }}
      />
    </>
  )
}

function LiveEventForm({ stored }: { stored: LiveAnswer }) {
  const event = useLiveEvent(stored)
  const { form, lastChange, isBusy, notice, holds, saveLiveState } = event
  const [isAsking, setAsking] = useState(false)
  const switchOver = () => void saveLiveState({ ...form, isLive: !form.isLive }).then(() => setAsking(false))
  return (
    <Box sx={{ ...column, gap: 1.75, maxWidth: 520 }}>
      <Box sx={line}>
        <Chip
          size="small"
          color={form.isLive ? 'error' : 'default'}
          label={form.isLive ? 'Live now' : 'Not live'}
          sx={{ mr: 'auto' }}
        />
        <Button variant="outlined" disabled={isBusy} onClick={() => void saveLiveState(form)}>
          Save
        </Button>
        <Button variant="contained" disabled={isBusy} onClick={() => setAsking(holds(form) !== null)}>
          {form.isLive ? 'End live…' : 'Go live…'}
        </Button>
      </Box>
      {notice && <Alert severity={notice.kind === 'ok' ? 'success' : 'error'}>{notice.text}</Alert>}
      <LiveFields {...event} />
      {lastChange?.at && (
        <Note>{`Last changed${lastChange.by ? ` by ${lastChange.by}` : ''} on ${buildTimeText(lastChange.at)}.`}</Note>
      )}
      {isAsking && (
        <LiveConfirmDialog
          goingLive={!form.isLive}
          busy={isBusy}
          onCancel={() => setAsking(false)}
          onConfirm={switchOver}
        />
      )}
    </Box>
  )
}

/** No form before the stored state is known: saving an empty one would end a running stream. */
export function LiveEventPane() {
  const [stored, setStored] = useState<LiveAnswer | string>()
  useEffect(() => {
    if (!stored)
      siteApi.currentLive({ env: siteEnvironment() }).then(setStored, (error: unknown) => setStored(errorText(error)))
  }, [stored])
  const retry = (
    <Button color="inherit" size="small" onClick={() => setStored(undefined)}>
      Try again
    </Button>
  )
  return (
    <Box sx={scrolling}>
      {!stored && <Note>Loading the live event…</Note>}
      {typeof stored === 'string' ? (
        <Alert severity="error" action={retry}>
          {stored}
        </Alert>
      ) : (
        stored && <LiveEventForm stored={stored} />
      )}
    </Box>
  )
}
