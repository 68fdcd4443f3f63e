import type { TraceEvent } from '../../services/app/SessionRecordingTrace.ts'

const longestText = 10_000

/** Cycles, functions and page elements would stop the recording from being written. */
function safeForJson(value: unknown): unknown {
  const parents: unknown[] = []
  const text = JSON.stringify(value, function (this: unknown, _key, item: unknown) {
    if (item instanceof Error) return { name: item.name, message: item.message, stack: item.stack }
    if (typeof item === 'bigint' || typeof item === 'function' || typeof item === 'symbol') return String(item)
    if (typeof item !== 'object' || item === null) return item
    if (globalThis.Node && item instanceof Node) return `<${item.nodeName.toLowerCase()}>`
    while (parents.length && parents.at(-1) !== this) parents.pop()
    if (parents.includes(item)) return '<cycle>'
    parents.push(item)
    return item
  })
  if (text === undefined) return null
  return text.length > longestText ? `${text.slice(0, longestText)}…` : JSON.parse(text)
}

const levels = ['log', 'info', 'warn', 'error'] as const

/** Answers the function that ends it. */
export function captureConsoleToTrace(trace: { push(event: TraceEvent): void }): () => void {
  const own = levels.map((level) => [level, console[level]] as const)
  for (const [level, print] of own) {
    console[level] = (...values: unknown[]) => {
      try {
        trace.push({ type: 'console', level, args: values.map(safeForJson) })
      } catch {
        // The console must go on whatever happens to the recording.
      }
      print.apply(console, values)
    }
  }
  const onError = ({ message, error }: ErrorEvent) =>
    trace.push({ type: 'error', message, stack: (error as Error | null)?.stack })
  const onRejection = ({ reason }: PromiseRejectionEvent) => {
    const { message, stack } = (reason ?? {}) as Partial<Error>
    trace.push({ type: 'error', message: message ?? String(reason), stack })
  }
  globalThis.addEventListener?.('error', onError)
  globalThis.addEventListener?.('unhandledrejection', onRejection)
  return () => {
    for (const [level, print] of own) console[level] = print
    globalThis.removeEventListener?.('error', onError)
    globalThis.removeEventListener?.('unhandledrejection', onRejection)
  }
}
