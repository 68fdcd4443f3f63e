import Button from '@mui/material/Button'
import Stack from '@mui/material/Stack'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState, useSyncExternalStore, type ReactNode, type SubmitEvent } from 'react'
import { redeemSupportCode } from '../../services/collab/codeRedemption.ts'
import { controlCollab } from '../../services/collab/controlCollab.ts'
import type { SupportCodeRecord } from '../../services/collab/controlRecords.ts'
import { controlAccessLabels, shortPeerId } from './collabLabels.ts'

const codeMinutes = 15
const useGrants = () => useSyncExternalStore(controlCollab.onGrantsChanged, controlCollab.getControlGrantSnapshot)

function Row({ text, children }: { text: string; children: ReactNode }) {
  return (
    <Stack direction="row" spacing={1} sx={{ alignItems: 'center' }}>
      <Typography variant="body2" sx={{ flex: 1 }}>
        {text}
      </Typography>
      {children}
    </Stack>
  )
}

function SupportCodes() {
  const codes = useSyncExternalStore(controlCollab.onSupportCodesChanged, controlCollab.getSupportCodesSnapshot)
  const [newest, setNewest] = useState<{ code: string; info: SupportCodeRecord } | null>(null)
  const isShown =
    newest && codes.some(({ codeId, revoked, usedCount }) => codeId === newest.info.codeId && !revoked && !usedCount)
  const create = async () =>
    setNewest(await controlCollab.generateSupportCode({ durationMs: codeMinutes * 60_000, singleUse: true }))
  if (!isShown)
    return (
      <Button size="small" sx={{ alignSelf: 'start' }} onClick={() => void create().catch(() => setNewest(null))}>
        New Support Code
      </Button>
    )
  return (
    <>
      <Typography variant="body2" color="text.secondary">
        Whoever types this code gets Control once, within {codeMinutes} minutes:
      </Typography>
      <Row text="">
        <Typography
          component="output"
          aria-label="Support code"
          sx={{ fontFamily: 'monospace', userSelect: 'text', flex: 1 }}
        >
          {newest.code}
        </Typography>
        <Button size="small" color="error" onClick={() => controlCollab.revokeSupportCode(newest.info.codeId)}>
          Revoke
        </Button>
      </Row>
    </>
  )
}

/** On the host: who may drive the show from another window. */
export function HostControl() {
  const { pendingRequests, grantedPeers } = useGrants()
  return (
    <Stack spacing={1}>
      <Typography variant="subtitle2">Control</Typography>
      {pendingRequests.map(({ peerId }) => (
        <Row key={peerId} text={`Peer ${shortPeerId(String(peerId))} asks for Control`}>
          <Button size="small" disabled={grantedPeers.length > 0} onClick={() => controlCollab.grantControl(peerId)}>
            Grant
          </Button>
          <Button size="small" color="error" onClick={() => controlCollab.denyControl(peerId)}>
            Deny
          </Button>
        </Row>
      ))}
      {grantedPeers.map(({ peerId }) => (
        <Row key={peerId} text={`Peer ${shortPeerId(String(peerId))} has Control`}>
          <Button size="small" color="error" onClick={() => controlCollab.revokeControl(peerId)}>
            Revoke
          </Button>
        </Row>
      ))}
      <SupportCodes />
    </Stack>
  )
}

function CodeForm() {
  const [code, setCode] = useState('')
  const [error, setError] = useState<string | null>(null)
  const [isWaiting, setIsWaiting] = useState(false)
  const redeem = async (event: SubmitEvent) => {
    event.preventDefault()
    setIsWaiting(true)
    const answer = await redeemSupportCode(code)
    setIsWaiting(false)
    setError(answer.status === 'ok' ? null : (answer.error ?? 'Invalid support code.'))
    if (answer.status === 'ok') setCode('')
  }
  return (
    <Stack component="form" direction="row" spacing={1} onSubmit={(event) => void redeem(event)}>
      <TextField
        size="small"
        fullWidth
        label="Support code"
        value={code}
        error={error !== null}
        helperText={error}
        onChange={(event) => setCode(event.target.value)}
      />
      <Button type="submit" disabled={isWaiting || !code.trim()}>
        Use
      </Button>
    </Stack>
  )
}

/** On a guest: asks for Control, or shows a code that stands for it. */
export function GuestControl() {
  const { myStatus } = useGrants()
  const mayAsk = myStatus !== 'granted' && myStatus !== 'pending'
  return (
    <Stack spacing={1}>
      <Row text={controlAccessLabels[myStatus]}>
        {mayAsk && (
          <Button size="small" onClick={() => controlCollab.requestControl()}>
            Request
          </Button>
        )}
      </Row>
      {myStatus !== 'granted' && <CodeForm />}
    </Stack>
  )
}
