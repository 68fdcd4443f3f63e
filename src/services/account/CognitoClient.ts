import { errorText } from '../app/errorText.ts'
import { createCodeVerifier, randomSignInText } from '../app/signInWindow.ts'
import { accountTimeLimit, firstText, readClaims, readRecord } from './jsonAnswers.ts'
import {
  failed,
  invalidParameter,
  normalizeEmail,
  succeeded,
  type AccountErrorCode,
  type AccountFailure,
  type AccountResult,
  type AuthTokens,
  type HostedSignIn,
  type OrgBackendConfig,
  type SignedIn,
} from './orgBackend.ts'
import { beginSrp, srpTimestamp, type SrpChallenge } from './srp.ts'

interface CognitoTokens {
  AccessToken?: unknown
  IdToken?: unknown
  RefreshToken?: unknown
  ExpiresIn?: unknown
}
interface CognitoBody {
  ChallengeName?: string
  ChallengeParameters?: SrpChallenge
  Session?: string
  AuthenticationResult?: CognitoTokens
}
interface CognitoFailure {
  ok: false
  type: string
  message: string | undefined
}
export type SendRequest = (address: string, init: RequestInit) => Promise<Response>

const codes: Record<string, AccountErrorCode> = {
  NotAuthorizedException: 'wrong-credentials',
  UserNotFoundException: 'wrong-credentials',
  PasswordResetRequiredException: 'wrong-credentials',
  UserNotConfirmedException: 'not-confirmed',
  InvalidPasswordException: 'weak-password',
  UsernameExistsException: 'email-taken',
  AliasExistsException: 'email-taken',
  CodeMismatchException: 'bad-code',
  ExpiredCodeException: 'bad-code',
}
const failureOf = ({ type, message }: CognitoFailure): AccountFailure =>
  failed(codes[type] ?? 'unavailable', type === invalidParameter ? `${type}: ${message ?? ''}` : message)
const unexpected = ({ ChallengeName }: CognitoBody) =>
  failed('unavailable', `unexpected challenge ${ChallengeName ?? 'none'}`)

function tokensFrom(result: CognitoTokens, previousRefreshToken?: string): AuthTokens {
  return {
    accessToken: firstText(result.AccessToken) ?? '',
    idToken: firstText(result.IdToken) ?? '',
    refreshToken: firstText(result.RefreshToken, previousRefreshToken) ?? '',
    expiresAt: Date.now() + (Number(result.ExpiresIn) || 0) * 1000,
  }
}
function signedInWith(result: CognitoTokens): AccountResult<SignedIn> {
  const tokens = tokensFrom(result)
  if (!tokens.accessToken) return failed('unavailable')
  const { sub, email, name } = readClaims(tokens.idToken)
  const identity = { sub: firstText(sub) ?? '', email: firstText(email) ?? '', name: firstText(name) ?? '' }
  return succeeded({ tokens, identity })
}

/** Accounts in a Cognito user pool. It keeps no session: it answers tokens. */
export class CognitoClient {
  protected readonly config: OrgBackendConfig
  protected readonly send: SendRequest
  readonly poolName: string

  constructor(config: OrgBackendConfig, send: SendRequest = (address, init) => fetch(address, init)) {
    this.config = config
    this.send = (address, init) => send(address, { ...init, signal: accountTimeLimit() })
    this.poolName = config.userPoolId.split('_').slice(1).join('_')
  }

  private async cognito(operation: string, request: object): Promise<{ ok: true; body: CognitoBody } | CognitoFailure> {
    const response = await this.send(`https://cognito-idp.${this.config.region}.amazonaws.com/`, {
      method: 'POST',
      headers: {
        'Content-Type': 'application/x-amz-json-1.1',
        'X-Amz-Target': `AWSCognitoIdentityProviderService.${operation}`,
      },
      body: JSON.stringify({ ClientId: this.config.clientId, ...request }),
    }).catch(() => null)
    if (!response) return { ok: false, type: 'Unavailable', message: undefined }
    const body = await readRecord(response)
    if (response.ok) return { ok: true, body }
    const named = firstText(body['__type'], response.headers.get('x-amzn-errortype')) ?? 'Unavailable'
    return { ok: false, type: named.split(':')[0]!.split('#').at(-1)!, message: firstText(body['message']) }
  }

  async signInWithPassword(email: string, password: string): Promise<AccountResult<SignedIn>> {
    const srp = beginSrp()
    const AuthParameters = { USERNAME: normalizeEmail(email), SRP_A: srp.publicValue }
    const begun = await this.cognito('InitiateAuth', { AuthFlow: 'USER_SRP_AUTH', AuthParameters })
    if (!begun.ok) return failureOf(begun)
    const { ChallengeName, ChallengeParameters: challenge, Session } = begun.body
    if (ChallengeName !== 'PASSWORD_VERIFIER' || !challenge) return unexpected(begun.body)
    const timestamp = srpTimestamp(new Date())
    let signature: string
    try {
      signature = await srp.sign(challenge, { poolName: this.poolName, password, timestamp })
    } catch (error) {
      return failed('unavailable', errorText(error))
    }
    const ChallengeResponses = {
      USERNAME: challenge.USER_ID_FOR_SRP,
      PASSWORD_CLAIM_SECRET_BLOCK: challenge.SECRET_BLOCK,
      PASSWORD_CLAIM_SIGNATURE: signature,
      TIMESTAMP: timestamp,
    }
    const ended = await this.cognito('RespondToAuthChallenge', { ChallengeName, Session, ChallengeResponses })
    if (!ended.ok) return failureOf(ended)
    return ended.body.AuthenticationResult ? signedInWith(ended.body.AuthenticationResult) : unexpected(ended.body)
  }

  private async request(operation: string, email: string, fields: object = {}): Promise<AccountResult> {
    const answer = await this.cognito(operation, { Username: normalizeEmail(email), ...fields })
    return answer.ok ? succeeded(undefined) : failureOf(answer)
  }
  signUp(email: string, password: string, name: string): Promise<AccountResult> {
    const named = name.trim() ? [{ Name: 'name', Value: name.trim() }] : []
    const UserAttributes = [{ Name: 'email', Value: normalizeEmail(email) }, ...named]
    return this.request('SignUp', email, { Password: password, UserAttributes })
  }
  confirmSignUp(email: string, code: string): Promise<AccountResult> {
    return this.request('ConfirmSignUp', email, { ConfirmationCode: code.trim() })
  }
  forgotPassword(email: string): Promise<AccountResult> {
    return this.request('ForgotPassword', email)
  }
  confirmForgotPassword(email: string, code: string, newPassword: string): Promise<AccountResult> {
    return this.request('ConfirmForgotPassword', email, { ConfirmationCode: code.trim(), Password: newPassword })
  }

  async beginHostedSignIn(provider: string): Promise<HostedSignIn> {
    const state = randomSignInText()
    const { verifier, challenge } = await createCodeVerifier()
    const query = new URLSearchParams({
      response_type: 'code',
      client_id: this.config.clientId,
      redirect_uri: this.config.redirectUri,
      identity_provider: provider,
      scope: 'openid email profile',
      state,
      code_challenge: challenge,
      code_challenge_method: 'S256',
    })
    return { url: `https://${this.config.hostedDomain}/oauth2/authorize?${query}`, state, codeVerifier: verifier }
  }
  async completeHostedSignIn(code: string, codeVerifier: string): Promise<AccountResult<SignedIn>> {
    const fields = new URLSearchParams({
      grant_type: 'authorization_code',
      client_id: this.config.clientId,
      code,
      redirect_uri: this.config.redirectUri,
      code_verifier: codeVerifier,
    })
    const response = await this.send(`https://${this.config.hostedDomain}/oauth2/token`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
      body: fields.toString(),
    }).catch(() => null)
    if (!response?.ok) return failed(response?.status === 400 ? 'wrong-credentials' : 'unavailable')
    const { access_token, id_token, refresh_token, expires_in } = await readRecord(response)
    return signedInWith({
      AccessToken: access_token,
      IdToken: id_token,
      RefreshToken: refresh_token,
      ExpiresIn: expires_in,
    })
  }

  async refresh({ refreshToken }: AuthTokens): Promise<AccountResult<AuthTokens>> {
    const request = { AuthFlow: 'REFRESH_TOKEN_AUTH', AuthParameters: { REFRESH_TOKEN: refreshToken } }
    const answer = await this.cognito('InitiateAuth', request)
    if (!answer.ok) return failureOf(answer)
    const tokens = tokensFrom(answer.body.AuthenticationResult ?? {}, refreshToken)
    return tokens.accessToken ? succeeded(tokens) : failed('unavailable')
  }
  async signOut({ refreshToken }: AuthTokens): Promise<void> {
    await this.cognito('RevokeToken', { Token: refreshToken })
  }
}
