import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState, type SubmitEvent } from 'react'
import type { OrgRole, OrgSnapshot, PendingTransfer } from '../services/account/orgBackend.ts'
import { mayManage, MemberRow, RoleChoice, type RunAction } from './MemberRow.tsx'
import { useOrgMembers, type OrgMembers } from './useOrgMembers.ts'
import { hasOrgAccounts } from '../services/account/orgBackend.ts'

interface Props {
  org: OrgMembers
  run: RunAction
}

function InviteForm({ org, run }: Props) {
  const [email, setEmail] = useState('')
  const [role, setRole] = useState<OrgRole>('member')
  const invite = async (event: SubmitEvent) => {
    event.preventDefault()
    if (await run(() => org.invite(email, role))) setEmail('')
  }
  return (
    <Box component="form" onSubmit={(event) => void invite(event)} sx={{ display: 'flex', gap: 1 }}>
      <TextField
        fullWidth
        type="email"
        label="Email to invite"
        value={email}
        onChange={(event) => setEmail(event.target.value)}
      />
      <RoleChoice name="Role of the invited person" role={role} choose={setRole} />
      <Button type="submit" variant="contained" disabled={!email.trim()} sx={{ flexShrink: 0 }}>
        Invite
      </Button>
    </Box>
  )
}

function TransferNote({ org, run, transfer }: Props & { transfer: PendingTransfer }) {
  const isMine = transfer.toUserId === org.myUserId
  const [label, action] = isMine ? ['Accept ownership', org.acceptTransfer] : ['Cancel hand-over', org.cancelTransfer]
  const button = (
    <Button color="inherit" size="small" onClick={() => void run(action)}>
      {label}
    </Button>
  )
  return (
    <Alert severity="info" action={(isMine || org.myRole === 'owner') && button}>
      {isMine
        ? 'The Owner asks you to take this organization over.'
        : `Waiting for ${transfer.toEmail} to become the Owner.`}
    </Alert>
  )
}

function Organization({ org, snapshot }: { org: OrgMembers; snapshot: OrgSnapshot }) {
  const [failure, setFailure] = useState<string | null>(null)
  const [isBusy, setBusy] = useState(false)
  const run: RunAction = async (action) => {
    if (isBusy) return false
    setBusy(true)
    const text = await action().finally(() => setBusy(false))
    setFailure(text)
    return text === null
  }
  const { name, joinCode, pendingTransfer } = snapshot.org
  return (
    <Box aria-busy={isBusy} sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 2 }}>
      <div>
        <Typography variant="subtitle1" component="h4">
          {name}
        </Typography>
        <Typography sx={{ color: 'text.secondary' }}>
          People ask to join with the code <b style={{ userSelect: 'all' }}>{joinCode}</b>.
        </Typography>
      </div>
      {pendingTransfer && <TransferNote org={org} run={run} transfer={pendingTransfer} />}
      {mayManage(org.myRole) && <InviteForm org={org} run={run} />}
      {failure && <Alert severity="error">{failure}</Alert>}
      <Box component="ul" aria-label="Members" sx={{ m: 0, p: 0 }}>
        {snapshot.members.map((member) => (
          <MemberRow key={member.userId} member={member} org={org} run={run} />
        ))}
      </Box>
    </Box>
  )
}

export function OrganizationPanel() {
  const org = useOrgMembers()
  if (!org.available)
    return (
      <Typography sx={{ color: 'text.secondary' }}>
        {!hasOrgAccounts()
          ? 'This installation has no organization accounts.'
          : org.myUserId
            ? "This account doesn't belong to an organization. Ask your church's Owner or an Admin for an invite."
            : "Sign in with your organization's account to see its members."}
      </Typography>
    )
  if (org.snapshot) return <Organization org={org} snapshot={org.snapshot} />
  if (org.loading) return <CircularProgress size={24} aria-label="Loading the organization" />
  const retry = (
    <Button color="inherit" size="small" onClick={() => void org.reload()}>
      Retry
    </Button>
  )
  return (
    <Alert severity="error" action={retry}>
      {org.error}
    </Alert>
  )
}
