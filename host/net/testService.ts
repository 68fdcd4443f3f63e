import { createServer, request, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { onTestFinished } from 'vitest'
import type { FetchAddress } from './readBody.ts'
import type { SendRequest } from './putFile.ts'

/**
 * For tests: an outside service on this machine that is reached under its real addresses, so that no check has to
 * let local ones pass. The host asked for comes in the header "x-asked".
 */
export async function startTestService(answer: RequestListener) {
  const server = createServer(answer)
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  const local = (address: string | URL) => {
    const { pathname, search } = new URL(address)
    return new URL(pathname + search, `http://127.0.0.1:${(server.address() as AddressInfo).port}`)
  }
  const asked = (address: string | URL) => ({ 'x-asked': new URL(address).origin })
  const fetchLocally: FetchAddress = (address, init) =>
    fetch(local(address), { ...init, headers: { ...(init?.headers as object), ...asked(address) } })
  const send: SendRequest = (address, options) =>
    request(local(address), { ...options, headers: { ...(options.headers as object), ...asked(address) } })
  return { fetch: fetchLocally, send }
}
