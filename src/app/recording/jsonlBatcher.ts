interface BatchLimits {
  maxLines?: number
  maxBytes?: number
  intervalMs?: number
}
export interface JsonlBatcher {
  push: (value: unknown) => void
  /** Resolves when everything was written. */
  drain: () => Promise<void>
}

/** Gathers events, so that a busy recording doesn't call the host for every line. */
export function createJsonlBatcher(
  write: (text: string) => Promise<unknown>,
  { maxLines = 100, maxBytes = 512 * 1024, intervalMs = 1000 }: BatchLimits = {},
): JsonlBatcher {
  let lines: string[] = []
  let size = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  let written: Promise<unknown> = Promise.resolve()
  const flush = () => {
    clearTimeout(timer)
    timer = undefined
    if (!lines.length) return
    const text = `${lines.join('\n')}\n`
    lines = []
    size = 0
    written = written
      .then(() => write(text))
      .catch((error: unknown) => console.error('[recording] spool append failed', error))
  }
  return {
    push(value) {
      const line = JSON.stringify(value)
      lines.push(line)
      size += line.length
      if (lines.length >= maxLines || size >= maxBytes) flush()
      else timer ??= setTimeout(flush, intervalMs)
    },
    async drain() {
      flush()
      await written
    },
  }
}
