import { toBase64 } from '../projectFolder/storage/dataUrl.ts'

const size = { width: 600, height: 700 }
export const toBase64Url = (bytes: Uint8Array): string =>
  toBase64(bytes).replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '')
export const randomSignInText = (): string => toBase64Url(crypto.getRandomValues(new Uint8Array(32)))

/** Proves to a service that whoever brings the code is who asked for it. */
export async function createCodeVerifier(): Promise<{ verifier: string; challenge: string }> {
  const verifier = randomSignInText()
  const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(verifier))
  return { verifier, challenge: toBase64Url(new Uint8Array(hash)) }
}

/** Over the middle of this window; null when the browser refuses it. */
export function openSignInWindow(address: string, name: string): Window | null {
  const left = Math.round(screenX + (outerWidth - size.width) / 2)
  const top = Math.round(screenY + (outerHeight - size.height) / 2)
  const place = `width=${size.width},height=${size.height},left=${left},top=${top},toolbar=no,menubar=no`
  return open(address, name, place)
}

/** The page to which a service sends the person back tells the window that waits. */
export function reportSignIn(channelName: string, result: { success: boolean; error?: string }): void {
  const channel = new BroadcastChannel(channelName)
  channel.postMessage(result)
  channel.close()
}
