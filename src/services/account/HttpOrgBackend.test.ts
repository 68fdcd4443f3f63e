import { createDiffieHellman, createHash, createHmac, getDiffieHellman, hkdfSync } from 'node:crypto'
import { expect, it } from 'vitest'
import { Refusal, startMakerService, type Call } from '../../../tests/services/makerService.ts'
import { HttpOrgBackend } from './HttpOrgBackend.ts'
import { srpTimestamp } from './srp.ts'

const config = { region: 'eu-west-1', userPoolId: 'eu-west-1_Pool', clientId: 'app', hostedDomain: 'login.example' }
const idToken = `x.${Buffer.from(JSON.stringify({ sub: 'u1', email: 'zoë@x.example', name: 'Zoë' })).toString('base64url')}.y`
const tokens = { accessToken: 'a', idToken, refreshToken: 'r', expiresAt: 0 }

async function backendWith(answers: Parameters<typeof startMakerService>[0]) {
  const service = await startMakerService(answers)
  const send = (address: string, init: RequestInit) => fetch(address.replace(/^https:\/\/[^/]+/, service.address), init)
  const whole = { ...config, redirectUri: 'zavivuvido://auth', apiBase: service.address }
  return { service, backend: new HttpOrgBackend(whole, send) }
}

/** The pool's side of the proof, which knows only a verifier of the password. */
function poolKnowing(password: string) {
  const prime = getDiffieHellman('modp15').getPrime()
  const number = (bytes: Buffer) => BigInt(`0x${bytes.toString('hex')}`)
  const bytesOf = (value: bigint) =>
    Buffer.from(value.toString(16).padStart((value.toString(2).length >> 3) * 2 + 2, '0'), 'hex')
  const hash = (...parts: (Buffer | string)[]) =>
    parts.reduce((sum, part) => sum.update(part), createHash('sha256')).digest()
  const group = createDiffieHellman(prime)
  const power = (base: bigint, exponent: bigint) => {
    group.setPrivateKey(bytesOf(exponent))
    return number(group.computeSecret(bytesOf(base)))
  }
  const [N, b, salt, block] = [number(prime), 0x1234_5678_9abc_def1n ** 5n, 0xf00dn, Buffer.from('block')]
  const verifier = power(2n, number(hash(bytesOf(salt), hash(`Poolu1:${password}`))))
  const B = (number(hash(bytesOf(N), bytesOf(2n))) * verifier + power(2n, b)) % N
  let A = 0n
  return ({ json }: Call) => {
    const { AuthParameters, ChallengeResponses: claim } = json as Record<string, Record<string, string>>
    if (AuthParameters) {
      A = BigInt(`0x${AuthParameters.SRP_A}`)
      const challenge = {
        SRP_B: B.toString(16),
        SALT: 'f00d',
        SECRET_BLOCK: block.toString('base64'),
        USER_ID_FOR_SRP: 'u1',
      }
      return { ChallengeName: 'PASSWORD_VERIFIER', ChallengeParameters: challenge }
    }
    const u = number(hash(bytesOf(A), bytesOf(B)))
    const secret = power((A * power(verifier, u)) % N, b)
    const key = Buffer.from(hkdfSync('sha256', bytesOf(secret), bytesOf(u), 'Caldera Derived Key', 16))
    const signature = createHmac('sha256', key)
      .update('Poolu1')
      .update(block)
      .update(claim!.TIMESTAMP!)
      .digest('base64')
    return signature === claim!.PASSWORD_CLAIM_SIGNATURE
      ? { AuthenticationResult: { AccessToken: 'a', IdToken: idToken, RefreshToken: 'r', ExpiresIn: 3600 } }
      : new Refusal(400, { __type: 'NotAuthorizedException' })
  }
}

it('proves a password without sending it', async () => {
  const { backend, service } = await backendWith({ '/': poolKnowing('a short sentence') })
  expect(await backend.signInWithPassword(' Zoe@X.example ', 'a short sentence')).toMatchObject({
    value: { tokens: { accessToken: 'a', refreshToken: 'r' }, identity: { sub: 'u1', name: 'Zoë' } },
  })
  expect(await backend.signInWithPassword('zoe@x.example', 'another')).toEqual({ ok: false, code: 'wrong-credentials' })
  expect(service.calls[0]!.json).toMatchObject({ ClientId: 'app', AuthParameters: { USERNAME: 'zoe@x.example' } })
  expect(service.calls.map(({ bytes }) => bytes.toString()).join()).not.toContain('sentence')
  expect(srpTimestamp(new Date('2024-03-05T09:04:07Z'))).toBe('Tue Mar 5 09:04:07 UTC 2024')
})

it.each([
  [new Refusal(400, { __type: 'com.pool#UserNotConfirmedException:http://x' }), { code: 'not-confirmed' }],
  [
    new Refusal(400, { __type: 'InvalidParameterException', message: 'no' }),
    { message: 'InvalidParameterException: no' },
  ],
  [new Refusal(503, Buffer.from('<html>')), { code: 'unavailable' }],
  [{ ChallengeName: 'SMS_MFA' }, { code: 'unavailable', message: 'unexpected challenge SMS_MFA' }],
  [
    { ChallengeName: 'PASSWORD_VERIFIER', ChallengeParameters: { SRP_B: '0' } },
    { message: 'SRP: server B is zero mod N' },
  ],
])('answers the failure of a sign-in %#', async (answer, failure) => {
  const { backend } = await backendWith({ '/': answer })
  expect(await backend.signInWithPassword('a@b', 'p')).toMatchObject({ ok: false, ...failure })
})

it('keeps the refresh token that the pool does not replace', async () => {
  const { backend } = await backendWith({ '/': { AuthenticationResult: { AccessToken: 'b', ExpiresIn: 60 } } })
  expect(await backend.refresh(tokens)).toMatchObject({ value: { accessToken: 'b', refreshToken: 'r' } })
})

it('redeems the code of a hosted sign-in only with its verifier', async () => {
  const { backend, service } = await backendWith({})
  const { url, codeVerifier } = await backend.beginHostedSignIn('Google')
  service.answers['/oauth2/token'] = ({ bytes }: Call) => {
    const shown = createHash('sha256').update(new URLSearchParams(bytes.toString()).get('code_verifier')!)
    const fits = shown.digest('base64url') === new URL(url!).searchParams.get('code_challenge')
    return fits ? { access_token: 'a', id_token: idToken, expires_in: 60 } : new Refusal(400)
  }
  expect(await backend.completeHostedSignIn('c', codeVerifier)).toMatchObject({ value: { identity: { sub: 'u1' } } })
  expect(await backend.completeHostedSignIn('c', 'other')).toMatchObject({ code: 'wrong-credentials' })
})

it.each([
  [new Refusal(409, { code: 'conflict' }), 'conflict'],
  [new Refusal(418, { code: 'teapot' }), 'unavailable'],
  [new Refusal(400), 'bad-request'],
])('names the failure of a member action %#', async (answer, code) => {
  const { backend, service } = await backendWith({ '/api/orgs/members': answer })
  expect(await backend.changeRole('t', 'o', 'u', 'admin')).toEqual({ ok: false, error: { code } })
  expect(service.calls[0]).toMatchObject({
    json: { action: 'role', orgId: 'o' },
    headers: { authorization: 'Bearer t' },
  })
})
