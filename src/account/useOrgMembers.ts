import { useCallback, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import {
  getAccountOrg,
  getAuthState,
  getValidAccessToken,
  refreshAccountOrg,
} from '../services/account/accountSession.ts'
import { onAccountSessionChange } from '../services/account/index.ts'
import {
  getOrgBackend,
  type MemberResult,
  type OrgBackend,
  type OrgRole,
  type OrgSnapshot,
} from '../services/account/orgBackend.ts'
import { describeMemberActionError, unreachableText } from '../services/account/signInFlows.ts'
import { openWebAddress } from '../services/app/openWebAddress.ts'

type Operation<Answer> = (backend: OrgBackend, token: string, orgId: string) => Promise<Answer>

/** Null when there is no way to ask. */
async function ask<Answer>(orgId: string | undefined, operation: Operation<Answer>): Promise<Answer | null> {
  const backend = await getOrgBackend()
  const token = backend && (await getValidAccessToken(backend))
  return backend && token && orgId ? operation(backend, token, orgId) : null
}
const acceptTransfer: Operation<MemberResult> = async (backend, token, orgId) => {
  const result = await backend.acceptTransfer(token, orgId)
  if (!result.ok) return { ok: false, error: { code: 'unavailable' } }
  if (result.url) openWebAddress(result.url)
  await refreshAccountOrg(backend)
  return { ok: true }
}

function useSnapshot(orgId: string | undefined, session: unknown) {
  const [loaded, setLoaded] = useState<{ orgId: string | undefined; snapshot: OrgSnapshot | null } | null>(null)
  const latest = useRef(0)
  const reload = useCallback(async () => {
    const turn = ++latest.current
    const answer = await ask(orgId, (backend, token, id) => backend.getOrg(token, id))
    if (turn === latest.current) setLoaded({ orgId, snapshot: answer?.ok ? answer.value : null })
  }, [orgId])
  useEffect(() => void reload(), [reload, session])
  const loading = !loaded || loaded.orgId !== orgId
  const snapshot = loading ? null : loaded.snapshot
  return { loading, snapshot, error: loading || snapshot ? null : unreachableText, reload }
}

/** The organisation of the signed-in account. Each action answers null, or the text of its failure. */
export function useOrgMembers() {
  const session = useSyncExternalStore(onAccountSessionChange, getAuthState)
  const { orgId, orgRole } = getAccountOrg() ?? {}
  const myUserId = session?.identity.sub
  const state = useSnapshot(orgId, session)
  const act = async (operation: Operation<MemberResult>) => {
    const result = await ask(orgId, operation)
    if (!result) return unreachableText
    await state.reload()
    return result.ok ? null : describeMemberActionError(result.error)
  }
  return {
    ...state,
    available: orgId !== undefined,
    myUserId,
    myRole: state.snapshot?.members.find(({ userId }) => userId === myUserId)?.role ?? orgRole,
    invite: (email: string, role: OrgRole) => act((backend, token, id) => backend.invite(token, id, email, role)),
    approve: (userId: string) => act((backend, token, id) => backend.approve(token, id, userId)),
    remove: (userId: string) => act((backend, token, id) => backend.remove(token, id, userId)),
    changeRole: (userId: string, role: OrgRole) =>
      act((backend, token, id) => backend.changeRole(token, id, userId, role)),
    requestTransfer: (userId: string) => act((backend, token, id) => backend.requestTransfer(token, id, userId)),
    cancelTransfer: () => act((backend, token, id) => backend.cancelTransfer(token, id)),
    acceptTransfer: () => act(acceptTransfer),
  }
}
export type OrgMembers = ReturnType<typeof useOrgMembers>
