import { createHash, randomBytes } from 'node:crypto'
import { pause } from '../pause.ts'
import type { Shell, Win } from '../shell/shell.ts'
import type { ProviderConfig } from './providers.ts'

const showAfterMs = 2000

export const generateCodeVerifier = (): string => randomBytes(48).toString('base64url')
export const generateCodeChallenge = (verifier: string): string =>
  createHash('sha256').update(verifier).digest('base64url')

function signInAddress(config: ProviderConfig, verifier: string): string {
  const address = new URL(config.authUrl)
  const parameters = {
    client_id: config.clientId,
    redirect_uri: config.redirectUri,
    response_type: 'code',
    ...(config.scopes.length && { scope: config.scopes.join(' ') }),
    code_challenge: generateCodeChallenge(verifier),
    code_challenge_method: 'S256',
    ...config.extraParameters,
  }
  for (const [name, value] of Object.entries(parameters)) address.searchParams.set(name, value)
  return address.href
}

function readCode(address: string): string | null {
  const { searchParams } = new URL(address)
  const problem = searchParams.get('error')
  if (problem) console.warn(`[OAuth] Provider error: ${problem}`)
  return problem ? null : searchParams.get('code')
}

/** Lets the person sign in at the service itself. Null when they closed the window or the service refused. */
export async function openAuthPopup(
  shell: Shell,
  parent: Win,
  config: ProviderConfig,
  verifier: string,
): Promise<string | null> {
  const popup = await shell.open({
    url: 'about:blank',
    title: 'Sign In',
    trust: 'outside',
    bounds: { width: 600, height: 700 },
    parent,
    show: false,
  })
  const code = new Promise<string | null>((finish) => {
    popup.on('closed', () => finish(null))
    popup.on('navigate', ({ url }) => {
      if (!url.startsWith(config.redirectUri)) return
      // The page behind this address is never loaded: the code is all that is wanted.
      finish(readCode(url))
      return false
    })
  })
  const loaded = popup.load(signInAddress(config, verifier)).catch(() => {})
  // A slow service must not look as if nothing happened.
  await Promise.race([loaded, code, pause(showAfterMs)])
  if (!popup.destroyed) await popup.show().catch(() => {})
  try {
    return await code
  } finally {
    await popup.close(true)
  }
}
