import { expect, it } from 'vitest'
import type { AccountResult } from '../orgBackend.ts'
import { INVITE_LIFETIME_MS } from './memberRules.ts'
import { mockRules } from './MockAccounts.ts'
import { MockOrgBackend } from './MockOrgBackend.ts'

function valueOf<Value>(result: AccountResult<Value>): Value {
  if (!result.ok) throw new Error(result.code)
  return result.value
}
async function church() {
  const clock = { now: 1_000_000, stored: null as string | null }
  const storage = { getItem: () => clock.stored, setItem: (_key: string, text: string) => void (clock.stored = text) }
  const open = () => new MockOrgBackend({ now: () => clock.now, storage })
  const backend = open()
  const asOwner = async () => valueOf(await backend.completeHostedSignIn('Google')).tokens.accessToken
  const { orgId } = valueOf(await backend.getMyOrg(await asOwner()))!
  const join = async (email: string) => {
    await backend.signUp(email, 'a short sentence', 'Ann')
    await backend.confirmSignUp(email, mockRules.confirmationCode)
    const { tokens, identity } = valueOf(await backend.signInWithPassword(email, 'a short sentence'))
    return { token: tokens.accessToken, sub: identity.sub }
  }
  const roles = async (of = backend) =>
    valueOf(await of.getOrg(await asOwner(), orgId)).members.map(({ role, status }) => `${role} ${status}`)
  return { clock, open, backend, asOwner, orgId, join, roles }
}
const refusal = (code: string) => ({ ok: false, error: { code } })

it('makes an invited person a member, who may change nothing until they are handed the ownership', async () => {
  const { clock, open, backend, asOwner, orgId, join, roles } = await church()
  const owner = await asOwner()
  await backend.invite(owner, orgId, ' Ann@X.example', 'member')
  expect(await backend.invite(owner, orgId, 'ann@x.example', 'admin')).toEqual(refusal('conflict'))
  const ann = await join('ann@x.example')
  expect(await backend.invite(owner, orgId, 'ann@x.example', 'admin')).toEqual(refusal('conflict'))
  expect(await backend.invite(ann.token, orgId, 'bo@x.example', 'member')).toEqual(refusal('forbidden'))
  expect(await backend.changeRole(owner, orgId, ann.sub, 'owner')).toEqual(refusal('bad-request'))
  expect(await backend.acceptTransfer(ann.token, orgId)).toMatchObject({ ok: false })

  await backend.requestTransfer(owner, orgId, ann.sub)
  await backend.acceptTransfer(ann.token, orgId)
  expect(await backend.remove(owner, orgId, ann.sub)).toEqual(refusal('forbidden'))
  expect(await roles(open())).toEqual(['admin active', 'owner active'])
  expect(clock.stored).not.toContain('sentence')
})

it('lets an invitation expire, and lets a new one be sent', async () => {
  const { clock, backend, asOwner, orgId, join, roles } = await church()
  const old = await asOwner()
  for (const email of ['ann@x.example', 'bo@x.example']) await backend.invite(old, orgId, email, 'member')
  clock.now += INVITE_LIFETIME_MS + 1
  expect(await backend.getOrg(old, orgId)).toMatchObject({ code: 'wrong-credentials' })
  expect(valueOf(await backend.getMyOrg((await join('ann@x.example')).token))).toBeNull()
  expect(await roles()).toEqual(['owner active'])
  expect(await backend.invite(await asOwner(), orgId, 'bo@x.example', 'member')).toEqual({ ok: true })
})

it('approves a request to join, and forgets a hand-over to somebody who is removed', async () => {
  const { backend, asOwner, orgId } = await church()
  const [owner, bo] = [await asOwner(), backend.addJoinRequest(orgId, 'bo@x.example', 'Bo')]
  expect(await backend.requestTransfer(owner, orgId, bo)).toEqual(refusal('bad-request'))
  expect(await backend.approve('forged', orgId, bo)).toEqual(refusal('forbidden'))
  await backend.approve(owner, orgId, bo)
  expect(await backend.requestTransfer(owner, orgId, bo)).toEqual({ ok: true })
  await backend.remove(owner, orgId, bo)
  expect(valueOf(await backend.getOrg(owner, orgId)).org.pendingTransfer).toBeNull()
})
