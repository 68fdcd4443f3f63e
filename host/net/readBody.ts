/** The part of `fetch` that services here use; tests bring their own. */
export type FetchAddress = (address: string, init?: RequestInit) => Promise<Response>

/** Null as soon as the body is larger than allowed. */
export async function readBodyCapped(response: Response, maxBytes: number): Promise<Buffer | null> {
  const pieces: Uint8Array[] = []
  let length = 0
  // Leaving the loop cancels the transfer.
  for await (const piece of response.body ?? []) {
    length += piece.length
    if (length > maxBytes) return null
    pieces.push(piece)
  }
  return Buffer.concat(pieces)
}
