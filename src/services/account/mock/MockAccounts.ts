import { toBase64Url } from '../../app/signInWindow.ts'
import { readClaims } from '../jsonAnswers.ts'
import {
  failed,
  normalizeEmail,
  succeeded,
  type AccountResult,
  type AuthTokens,
  type HostedSignIn,
  type SignedIn,
} from '../orgBackend.ts'
import { placeholderId, redeemInvite } from './memberRules.ts'
import { MemoryOrgStore, type Membership, type OrgRecord } from './MemoryOrgStore.ts'

interface MockUser {
  sub: string
  email: string
  name: string
  /** A hash: people type passwords here that they use elsewhere. Null for those who never chose one. */
  password: string | null
  verified: boolean
}
interface StoredState {
  users: MockUser[]
  orgs: OrgRecord[]
  memberships: Membership[]
  seq: number
}
export interface MockOptions {
  now?: () => number
  storage?: Pick<Storage, 'getItem' | 'setItem'>
  storageKey?: string
}

export const mockRules = { minPasswordLength: 10, confirmationCode: '123456', tokenLifetimeMs: 3_600_000 }
const utf8 = (text: string) => new TextEncoder().encode(text)
const listOf = <T>(value: T[] | undefined): T[] => (Array.isArray(value) ? value.filter(Boolean) : [])
const done = succeeded(undefined)

async function hashPassword(password: string, sub: string): Promise<string> {
  const key = await crypto.subtle.importKey('raw', utf8(password), 'PBKDF2', false, ['deriveBits'])
  const derivation = { name: 'PBKDF2', hash: 'SHA-256', salt: utf8(sub), iterations: 100_000 }
  return toBase64Url(new Uint8Array(await crypto.subtle.deriveBits(derivation, key, 256)))
}

/** Plays the user pool inside the page, for trying organisations without a service. */
export class MockAccounts {
  readonly store: MemoryOrgStore
  protected readonly users: MockUser[]
  protected readonly now: () => number
  private readonly storage: MockOptions['storage']
  private readonly storageKey: string
  private readonly emailsByRefreshToken = new Map<string, string>()
  private seq: number

  constructor({ now = Date.now, storage, storageKey = 'hesk_orgs_mock_backend' }: MockOptions = {}) {
    this.now = now
    this.storage = storage
    this.storageKey = storageKey
    const { users, orgs, memberships, seq } = this.restore()
    this.users = listOf(users)
    this.store = new MemoryOrgStore(listOf(orgs), listOf(memberships))
    this.seq = Number(seq) || 0
  }
  private restore(): Partial<StoredState> {
    try {
      return { ...(JSON.parse(this.storage?.getItem(this.storageKey) ?? '{}') as object) }
    } catch {
      return {}
    }
  }
  protected persist(): void {
    const state: StoredState = { users: this.users, ...this.store.contents(), seq: this.seq }
    this.storage?.setItem(this.storageKey, JSON.stringify(state))
  }

  private id = (prefix: string) => `${prefix}${this.now().toString(36)}${(++this.seq).toString(36)}`
  private findUser = (email: string) => this.users.find((user) => user.email === normalizeEmail(email))
  protected ensureUser(email: string, { name, verified }: Pick<MockUser, 'name' | 'verified'>): MockUser {
    const known = this.findUser(email)
    if (known) return known
    const user = { sub: this.id('sub_'), email: normalizeEmail(email), name, password: null, verified }
    this.users.push(user)
    return user
  }
  protected callerOf(accessToken: string): MockUser | undefined {
    const { sub, email, exp } = readClaims(accessToken)
    const user = this.findUser(String(email))
    return user?.sub === sub && Number(exp) >= this.now() ? user : undefined
  }

  private issueTokens({ sub, email }: MockUser): AuthTokens {
    const expiresAt = this.now() + mockRules.tokenLifetimeMs
    const accessToken = `mock.${toBase64Url(utf8(JSON.stringify({ sub, email, exp: expiresAt })))}.sig`
    const refreshToken = this.id('rt_')
    this.emailsByRefreshToken.set(refreshToken, email)
    return { accessToken, idToken: '', refreshToken, expiresAt }
  }

  /** Invitations become memberships the moment the invited person signs in. */
  private signIn(user: MockUser): SignedIn {
    const { sub, email, name } = user
    for (const { orgId } of this.store.listMembershipsForUser(placeholderId(email)))
      redeemInvite(this.store, { orgId, userId: sub, verifiedEmail: email, now: this.now() })
    const tokens = this.issueTokens(user)
    this.persist()
    return { tokens, identity: { sub, email, name } }
  }

  async signInWithPassword(email: string, password: string): Promise<AccountResult<SignedIn>> {
    const user = this.findUser(email)
    if (!user || user.password !== (await hashPassword(password, user.sub))) return failed('wrong-credentials')
    return user.verified ? succeeded(this.signIn(user)) : failed('not-confirmed')
  }
  async signUp(email: string, password: string, name: string): Promise<AccountResult> {
    if (!email.includes('@')) return failed('wrong-credentials')
    if (password.length < mockRules.minPasswordLength) return failed('weak-password')
    const user = this.ensureUser(email, { name, verified: false })
    if (user.verified) return failed('email-taken')
    Object.assign(user, { name, password: await hashPassword(password, user.sub) })
    this.persist()
    return done
  }
  confirmSignUp = (email: string, code: string): Promise<AccountResult> => this.confirm(email, code)
  forgotPassword = (): Promise<AccountResult> => Promise.resolve(done)
  confirmForgotPassword = (email: string, code: string, newPassword: string): Promise<AccountResult> =>
    this.confirm(email, code, newPassword)

  private async confirm(email: string, code: string, newPassword?: string): Promise<AccountResult> {
    const user = this.findUser(email)
    if (!user || code.trim() !== mockRules.confirmationCode) return failed('bad-code')
    if (newPassword !== undefined) {
      if (newPassword.length < mockRules.minPasswordLength) return failed('weak-password')
      user.password = await hashPassword(newPassword, user.sub)
    }
    user.verified = true
    this.persist()
    return done
  }

  beginHostedSignIn = (provider: string): Promise<HostedSignIn> =>
    Promise.resolve({ url: null, state: provider, codeVerifier: `mock-${provider}` })

  /** The demo user owns an organisation: nothing else here could found one. */
  async completeHostedSignIn(provider: string): Promise<AccountResult<SignedIn>> {
    const user = this.ensureUser(`${provider}@demo.example`, { name: 'Demo User', verified: true })
    const { sub: userId, email } = user
    const [orgId, now] = [`org_${userId}`, this.now()]
    const names = { name: 'Demo Church', slug: 'demo-church', joinCode: userId.slice(-8).toUpperCase() }
    this.store.provisionOrg(
      { orgId, ...names, ownerUserId: userId, ownerEmail: email, createdAt: now, updatedAt: now },
      { orgId, userId, email, role: 'owner', status: 'active', source: 'signup' },
    )
    return succeeded(this.signIn(user))
  }

  async refresh({ refreshToken, accessToken }: AuthTokens): Promise<AccountResult<AuthTokens>> {
    const user = this.findUser(this.emailsByRefreshToken.get(refreshToken) ?? '') ?? this.callerOf(accessToken)
    return user ? succeeded(this.signIn(user).tokens) : failed('wrong-credentials')
  }
  async signOut({ refreshToken }: AuthTokens): Promise<void> {
    this.emailsByRefreshToken.delete(refreshToken)
  }
}
