import Avatar from '@mui/material/Avatar'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { invitableRoles, type OrgMember, type OrgRole } from '../services/account/orgBackend.ts'
import { confirmService } from '../services/app/confirmService.ts'
import type { OrgMembers } from './useOrgMembers.ts'

const roleLabels: Record<OrgRole, string> = { owner: 'Owner', admin: 'Admin', member: 'Member' }
export const mayManage = (role: OrgRole | undefined): boolean => role === 'owner' || role === 'admin'
/** Runs an action and shows its failure; answers whether it was done. */
export type RunAction = (action: () => Promise<string | null>) => Promise<boolean>

export const RoleChoice = ({
  name,
  role,
  choose,
}: {
  name: string
  role: OrgRole
  choose: (role: OrgRole) => void
}) => (
  <TextField
    select
    value={role}
    onChange={(event) => choose(event.target.value as OrgRole)}
    slotProps={{ select: { SelectDisplayProps: { 'aria-label': name } } }}
    sx={{ width: 112, flexShrink: 0 }}
  >
    {invitableRoles.map((value) => (
      <MenuItem key={value} value={value}>
        {roleLabels[value]}
      </MenuItem>
    ))}
  </TextField>
)

function statusOf({ status, source, inviteExpiresAt, name, email }: OrgMember): string {
  if (status === 'active') return name ? email : ''
  if (source !== 'invite') return name ? `${email} · Asked to join` : 'Asked to join'
  return inviteExpiresAt ? `Invited · until ${new Date(inviteExpiresAt).toLocaleDateString()}` : 'Invited'
}

interface Props {
  member: OrgMember
  org: OrgMembers
  run: RunAction
}
function MemberActions({ member, org, run }: Props) {
  const { userId, role, status, source } = member
  const who = member.name || member.email
  const confirmThen = async (
    title: string,
    body: string,
    confirmLabel: string,
    action: () => Promise<string | null>,
  ) => {
    if (await confirmService.confirm({ title, body, confirmLabel, confirmColor: 'warning' })) await run(action)
  }
  const remove = () => org.remove(userId)
  if (status === 'pending')
    return (
      <>
        {source === 'join-request' && <Button onClick={() => void run(() => org.approve(userId))}>Approve</Button>}
        <Button color="inherit" onClick={() => void run(remove)}>
          {source === 'invite' ? 'Cancel invite' : 'Decline'}
        </Button>
      </>
    )
  const handOver = () =>
    confirmThen(`Make ${who} the Owner?`, 'Once they accept, you become an Admin.', 'Ask them', () =>
      org.requestTransfer(userId),
    )
  const askToRemove = () => confirmThen(`Remove ${who}?`, 'They can be invited again later.', 'Remove', remove)
  return (
    <>
      {org.myRole === 'owner' && <Button onClick={() => void handOver()}>Make Owner</Button>}
      <RoleChoice name={`Role of ${who}`} role={role} choose={(next) => void run(() => org.changeRole(userId, next))} />
      <Button color="inherit" aria-label={`Remove ${who}`} onClick={() => void askToRemove()}>
        Remove
      </Button>
    </>
  )
}

export function MemberRow({ member, org, run }: Props) {
  const who = member.name || member.email
  const isMe = member.userId === org.myUserId
  return (
    <Box
      component="li"
      sx={{ display: 'flex', alignItems: 'center', gap: 1, minHeight: 56, borderTop: 1, borderColor: 'divider' }}
    >
      <Avatar
        aria-hidden
        sx={{ width: 30, height: 30, mr: 0.5, fontSize: 14, bgcolor: 'var(--bg-surface)', color: 'text.secondary' }}
      >
        {who[0]?.toUpperCase()}
      </Avatar>
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Typography noWrap>{isMe ? `${who} (you)` : who}</Typography>
        <Typography variant="body2" noWrap sx={{ color: 'text.secondary' }}>
          {statusOf(member)}
        </Typography>
      </Box>
      {mayManage(org.myRole) && member.role !== 'owner' && !isMe ? (
        <MemberActions member={member} org={org} run={run} />
      ) : (
        <Typography sx={{ px: 1, color: 'text.secondary' }}>{roleLabels[member.role]}</Typography>
      )}
    </Box>
  )
}
