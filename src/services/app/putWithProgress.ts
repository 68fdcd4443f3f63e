/** An upload that moves on may take as long as it needs. */
const stallMs = 60_000

interface PutOptions {
  headers: Record<string, string>
  onProgress?: ((sent: number, total: number) => void) | undefined
  signal?: AbortSignal | null
}

/** Answers the status; 0 when nobody answered, the upload stalled or it was ended. `fetch` tells no progress. */
export function putWithProgress(url: string, blob: Blob, { headers, onProgress, signal }: PutOptions): Promise<number> {
  const upload = new XMLHttpRequest()
  const end = () => upload.abort()
  let stall: ReturnType<typeof setTimeout> | undefined
  const watch = () => {
    clearTimeout(stall)
    stall = setTimeout(end, stallMs)
  }
  signal?.addEventListener('abort', end)
  return new Promise<number>((resolve) => {
    upload.open('PUT', url)
    for (const [name, value] of Object.entries(headers)) upload.setRequestHeader(name, value)
    upload.upload.addEventListener('progress', ({ loaded, total, lengthComputable }) => {
      watch()
      onProgress?.(loaded, lengthComputable ? total : blob.size)
    })
    // The host passes the upload on, and answers by itself when nobody is there.
    upload.addEventListener('loadend', () =>
      resolve(upload.getResponseHeader('x-hesk-unreachable') === null ? upload.status : 0),
    )
    watch()
    upload.send(blob)
  }).finally(() => {
    clearTimeout(stall)
    signal?.removeEventListener('abort', end)
  })
}
