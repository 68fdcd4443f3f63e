import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'

const CHUNK_BYTES = 4 * 1024 * 1024

async function digest(path: string) {
  const hash = createHash('sha256')
  let size = 0
  for await (const chunk of createReadStream(path, { highWaterMark: CHUNK_BYTES }) as AsyncIterable<Buffer>) {
    hash.update(chunk)
    size += chunk.byteLength
  }
  return { hex: hash.digest('hex'), size }
}

process.on('message', ({ id, path }: { id: number; path: string }) => {
  digest(path).then(
    (answer) => process.send?.({ id, digest: answer }),
    (error: unknown) => process.send?.({ id, error: String(error) }),
  )
})
process.on('disconnect', () => process.exit())
