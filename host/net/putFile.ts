import { createReadStream } from 'node:fs'
import type { ClientRequest, IncomingMessage, RequestOptions } from 'node:http'
import { request as requestSecurely } from 'node:https'
import { pipeline } from 'node:stream/promises'

export type SendRequest = (address: URL, options: RequestOptions) => ClientRequest

export interface PutFileOptions {
  filePath: string
  address: URL
  /** What the service is told; a file of another length fails instead of leaving it waiting. */
  size: number
  contentType: string
  /** How long the connection may stand still. Without it a transfer takes as long as it takes. */
  idleMs?: number
  /** So much of the answer is read. */
  answerLimit?: number
  onSent?: (bytes: number) => void
  send?: SendRequest
}

async function readText(answer: IncomingMessage, limit: number): Promise<string> {
  let text = ''
  for await (const piece of answer.setEncoding('utf8')) {
    text += piece as string
    if (text.length >= limit) break
  }
  return text.slice(0, limit)
}

/** Sends a file from the disk in one PUT, however large it is. */
export async function putFile(options: PutFileOptions): Promise<{ status: number; body: string }> {
  const { filePath, address, size, contentType, idleMs, answerLimit = 4000, onSent, send = requestSecurely } = options
  const headers = { 'Content-Type': contentType, 'Content-Length': size }
  const outgoing = send(address, { method: 'PUT', headers })
  if (idleMs) outgoing.setTimeout(idleMs, () => outgoing.destroy(new Error('Upload timed out')))
  const answer = new Promise<IncomingMessage>((resolve, reject) =>
    outgoing.once('response', resolve).on('error', reject),
  )
  const contents = async function* () {
    let sent = 0
    for await (const piece of createReadStream(filePath) as AsyncIterable<Buffer>) {
      sent += piece.length
      if (sent > size) break
      yield piece
      onSent?.(sent)
    }
    if (sent !== size) throw new Error('The file changed while it was sent')
  }
  // A service may refuse before it has read everything; its answer then says more than the broken transfer.
  pipeline(contents, outgoing).catch((error: Error) => outgoing.destroy(error))
  try {
    const incoming = await answer
    return { status: incoming.statusCode ?? 0, body: await readText(incoming, answerLimit) }
  } finally {
    outgoing.destroy()
  }
}
