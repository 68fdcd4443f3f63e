import { backendBase, makerSettings } from '../app/makerServices.ts'

export interface AuthTokens {
  accessToken: string
  idToken: string
  /** Empty when the service gave none. */
  refreshToken: string
  expiresAt: number
}
export interface AuthIdentity {
  sub: string
  email: string
  name: string
}
export interface SignedIn {
  tokens: AuthTokens
  identity: AuthIdentity
}
export type AccountErrorCode =
  | 'wrong-credentials'
  | 'unavailable'
  | 'not-confirmed'
  | 'weak-password'
  | 'email-taken'
  | 'bad-code'
export interface AccountFailure {
  ok: false
  code: AccountErrorCode
  message?: string
}
/** The form tells this failure by the start of its message: the pool answers so to a name that is no e-mail. */
export const invalidParameter = 'InvalidParameterException'
export type AccountResult<Value = undefined> = { ok: true; value: Value } | AccountFailure
export const succeeded = <Value>(value: Value) => ({ ok: true as const, value })
export const failed = (code: AccountErrorCode, message?: string): AccountFailure => ({
  ok: false,
  code,
  ...(message && { message }),
})

export const invitableRoles = ['admin', 'member'] as const
export type OrgRole = 'owner' | (typeof invitableRoles)[number]
export interface AccountOrg {
  orgId: string
  orgRole: OrgRole
}
export interface OrgMember {
  userId: string
  email: string
  name?: string
  role: OrgRole
  status: 'pending' | 'active' | 'removed'
  source: 'invite' | 'join-request' | 'signup'
  invitedAt?: number
  inviteExpiresAt?: number
}
export interface PendingTransfer {
  toUserId: string
  toEmail: string
  requestedAt: number
}
export interface OrgSnapshot {
  org: { orgId: string; name: string; joinCode: string; pendingTransfer: PendingTransfer | null }
  members: OrgMember[]
}
export const memberErrorCodes = [
  'forbidden',
  'not-found',
  'conflict',
  'invite-expired',
  'bad-request',
  'unavailable',
] as const
export type MemberErrorCode = (typeof memberErrorCodes)[number]
export type MemberResult = { ok: true } | { ok: false; error: { code: MemberErrorCode } }

export interface HostedSignIn {
  /** Null where no browser is needed. */
  url: string | null
  state: string
  codeVerifier: string
}

/** Accounts and organisations. Failures are answers: nothing here throws. */
export interface OrgBackend {
  readonly kind: 'http' | 'mock'
  signInWithPassword(email: string, password: string): Promise<AccountResult<SignedIn>>
  signUp(email: string, password: string, name: string): Promise<AccountResult>
  confirmSignUp(email: string, code: string): Promise<AccountResult>
  forgotPassword(email: string): Promise<AccountResult>
  confirmForgotPassword(email: string, code: string, newPassword: string): Promise<AccountResult>
  beginHostedSignIn(provider: string): Promise<HostedSignIn>
  completeHostedSignIn(code: string, codeVerifier: string): Promise<AccountResult<SignedIn>>
  refresh(tokens: AuthTokens): Promise<AccountResult<AuthTokens>>
  signOut(tokens: AuthTokens): Promise<void>

  /** The value is null for somebody outside every organisation. */
  getMyOrg(token: string): Promise<AccountResult<AccountOrg | null>>
  getOrg(token: string, orgId: string): Promise<AccountResult<OrgSnapshot>>
  invite(token: string, orgId: string, email: string, role: OrgRole): Promise<MemberResult>
  approve(token: string, orgId: string, userId: string): Promise<MemberResult>
  remove(token: string, orgId: string, userId: string): Promise<MemberResult>
  changeRole(token: string, orgId: string, userId: string, role: OrgRole): Promise<MemberResult>
  requestTransfer(token: string, orgId: string, userId: string): Promise<MemberResult>
  cancelTransfer(token: string, orgId: string): Promise<MemberResult>
  acceptTransfer(token: string, orgId: string): Promise<{ ok: true; url?: string } | AccountFailure>
}

export const normalizeEmail = (email: string): string => email.trim().toLowerCase()

export interface OrgBackendConfig {
  region: string
  userPoolId: string
  clientId: string
  hostedDomain: string
  redirectUri: string
  apiBase: string
}
function readOrgBackendConfig(): OrgBackendConfig | null {
  const {
    ORGS_COGNITO_USER_POOL_ID: userPoolId,
    ORGS_COGNITO_CLIENT_ID: clientId,
    ORGS_COGNITO_DOMAIN: hostedDomain,
  } = makerSettings
  if (!userPoolId || !clientId || !hostedDomain) return null
  const region = makerSettings.ORGS_COGNITO_REGION || userPoolId.split('_')[0] || 'us-east-1'
  const redirectUri = makerSettings.ORGS_REDIRECT_URI || 'zavivuvido://auth'
  return { region, userPoolId, clientId, hostedDomain, redirectUri, apiBase: backendBase() }
}

/** The played service only on request: nobody must take its accounts for real ones. */
const wantsMock = () => makerSettings.ORGS_MOCK === '1'
export const hasOrgAccounts = (): boolean => readOrgBackendConfig() !== null || wantsMock()

let mock: Promise<OrgBackend> | undefined
/** Null in an edition without organisation accounts. */
export async function getOrgBackend(): Promise<OrgBackend | null> {
  const config = readOrgBackendConfig()
  if (config) return new (await import('./HttpOrgBackend.ts')).HttpOrgBackend(config)
  if (!wantsMock()) return null
  mock ??= import('./mock/MockOrgBackend.ts').then(
    ({ MockOrgBackend }) => new MockOrgBackend({ storage: globalThis.localStorage }),
  )
  return mock
}
