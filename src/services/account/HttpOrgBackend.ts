import { isRecord } from '../../model/equality.ts'
import { CognitoClient } from './CognitoClient.ts'
import { bearerHeader, firstText, postJson, readRecord } from './jsonAnswers.ts'
import {
  failed,
  memberErrorCodes,
  succeeded,
  type AccountOrg,
  type AccountResult,
  type MemberResult,
  type OrgBackend,
  type OrgRole,
  type OrgSnapshot,
} from './orgBackend.ts'

const refusal = (status: number) => failed(status === 401 || status === 403 ? 'wrong-credentials' : 'unavailable')

/** Organisations on the maker's backend, for the accounts of its user pool. */
export class HttpOrgBackend extends CognitoClient implements OrgBackend {
  readonly kind = 'http'

  /** With a body it posts. Status 0: no answer came. */
  private async api(path: string, token: string, body?: object) {
    const init = body ? postJson(body, token) : { headers: bearerHeader(token) }
    const response = await this.send(`${this.config.apiBase}${path}`, init).catch(() => null)
    return { status: response?.status ?? 0, json: response ? await readRecord(response) : {} }
  }

  async getMyOrg(token: string): Promise<AccountResult<AccountOrg | null>> {
    const { status, json } = await this.api('/api/orgs/me', token)
    if (status !== 200) return refusal(status)
    const orgId = firstText(json['orgId'])
    return succeeded(orgId ? { orgId, orgRole: (firstText(json['orgRole']) ?? 'member') as OrgRole } : null)
  }
  async getOrg(token: string, orgId: string): Promise<AccountResult<OrgSnapshot>> {
    const { status, json } = await this.api(`/api/orgs/members?orgId=${encodeURIComponent(orgId)}`, token)
    const isSnapshot = status === 200 && isRecord(json['org']) && Array.isArray(json['members'])
    return isSnapshot ? succeeded(json as unknown as OrgSnapshot) : refusal(status)
  }

  private async act(token: string, body: object): Promise<MemberResult> {
    const { status, json } = await this.api('/api/orgs/members', token, body)
    if (status === 200) return { ok: true }
    const named = firstText(json['code']) ?? (status === 0 ? 'unavailable' : 'bad-request')
    return { ok: false, error: { code: memberErrorCodes.find((code) => code === named) ?? 'unavailable' } }
  }
  invite = (token: string, orgId: string, email: string, role: OrgRole) =>
    this.act(token, { action: 'invite', orgId, email, role })
  approve = (token: string, orgId: string, userId: string) => this.act(token, { action: 'approve', orgId, userId })
  remove = (token: string, orgId: string, userId: string) => this.act(token, { action: 'remove', orgId, userId })
  changeRole = (token: string, orgId: string, userId: string, role: OrgRole) =>
    this.act(token, { action: 'role', orgId, userId, role })
  requestTransfer = (token: string, orgId: string, userId: string) =>
    this.act(token, { action: 'transfer', orgId, userId })
  cancelTransfer = (token: string, orgId: string) => this.act(token, { action: 'cancel-transfer', orgId })

  async acceptTransfer(token: string, orgId: string) {
    const { status, json } = await this.api('/api/orgs/transfer', token, { orgId })
    const url = firstText(json['url'])
    if (status === 200 && url) return { ok: true as const, url }
    return failed(status === 403 ? 'wrong-credentials' : 'unavailable')
  }
}
